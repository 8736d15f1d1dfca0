/*
 * Builds the quays, crossings, works and landmarks around the harbour as lists of drawings, each
 * made of a chart class, a shape and its attributes. Only chartPort touches the atlas: it gathers
 * the lists and hands them to draw with a chart level. Positions are local metres, east then
 * north, and many are worked out with ahead from a few anchor points, so moving an anchor carries
 * its neighbours along. The quay frame serves both the terminal and the free port in shoreWorks,
 * and the roads and rails stop where bridges takes over. The constants further down are read at
 * call time, so chartPort must not run before the module has finished loading.
 */
import { type Atlas, along, at, codes, type Properties, within } from './atlas.ts';
import { type Drawing, draw } from './draw.ts';
import { ahead, bearing, distance, type Point } from './frame.ts';
import { chance } from './noise.ts';
import { ISLANDS } from './plan.ts';
import { band, blob, box, circle } from './shapes.ts';
import { afloat, ashore, bankFrom, isDry } from './siting.ts';

/** Quays, bridges, buildings and landmarks. */
export function chartPort(atlas: Atlas): void {
  // The number is the chart level from which the drawings appear: 4 for approach charts, 5 for
  // harbour charts and 6 for the closest. Piers, cranes and berths stand so near each other that
  // they would run together at a lower level.
  draw(atlas, 6, [...cityFront(), ...containerTerminal()]);
  draw(atlas, 5, [
    ...bridges(),
    ...shipyard(),
    ...tankerJetty(),
    ...marina(),
    ...fort(),
    ...airfield(),
    ...shoreWorks(),
    ...stations(),
    ...roadsAndRails(),
  ]);
  // Both lists go through the same builder, so a landmark's list alone decides whether it appears
  // from level 4 or only from level 5.
  draw(atlas, 4, landmarks(FAR_SEEN));
  draw(atlas, 5, landmarks(NEAR_SEEN));
}

/** The terminal's quay, from its northern corner. */
const QUAY_START: Point = [-1_030, -380];
/**
 * The quay is about 1,407 m long on a course near 128°. Distances passed to onQuay should stay
 * within that length; the furthest in use is the light at 1,390.
 */
const QUAY_COURSE = bearing(QUAY_START, [80, -1_245]);
/**
 * Quay coordinates: metres along the quay from its northern corner, then metres to the right of
 * that course, which here is inland. onQuay(0, 100) lies 100 m south-west of the corner, and a
 * negative second number would fall on the water side.
 */
const onQuay = (metres: number, inland: number) =>
  ahead(ahead(QUAY_START, QUAY_COURSE, metres), QUAY_COURSE + 90, inland);

function containerTerminal(): Drawing[] {
  // Each berth takes 330 m of a 340 m step, which leaves 10 m between neighbours: 20 to 350, 360
  // to 690, 700 to 1,030 and 1,040 to 1,370. A fifth would run past the end of the quay.
  const berths = [0, 1, 2, 3].map((i): Drawing => {
    const ends = [onQuay(20 + i * 340, 0), onQuay(350 + i * 340, 0)];
    return ['BERTHS', along(ends), { OBJNAM: `Berth ${i + 1}`, DRVAL1: 10.7 }];
  });
  const cranes = [150, 560, 1_060].map((metres): Drawing => {
    return ['CRANES', at(onQuay(metres, 18)), { CATCRN: 2, CONVIS: 1, HEIGHT: 62 }];
  });
  // Two rows of five: indexes 0 to 4 stand 150 m inland and 5 to 9 stand 260 m inland. Shed 7 has
  // 7 % 5 = 2, so its middle is 170 + 2 * 235 = 640 m along. At 170 m long, the sheds in a row
  // keep 65 m between them.
  const sheds = Array.from({ length: 10 }, (_, i): Drawing => {
    const middle = onQuay(170 + (i % 5) * 235, i < 5 ? 150 : 260);
    return ['BUISGL', within(box(middle, QUAY_COURSE, 170, 48)), { FUNCTN: codes(12) }];
  });
  return [
    ...berths,
    ...cranes,
    ...sheds,
    ['HRBFAC', at(onQuay(690, 90)), { CATHAF: codes(10), OBJNAM: 'Southside Container Terminal' }],
    ['SILTNK', at(onQuay(1_240, 90)), { CATSIL: 1, CONVIS: 1, OBJNAM: 'Grain Silo' }],
    [
      'LIGHTS',
      at(onQuay(40, 12)),
      { CATLIT: codes(8), COLOUR: codes(1), LITCHR: 1, HEIGHT: 30, EXCLIT: 4 },
    ],
    ['LIGHTS', at(onQuay(1_390, 12)), { CATLIT: codes(9), COLOUR: codes(1), LITCHR: 1, EXCLIT: 4 }],
  ];
}

/**
 * The two points are exactly 1,000 m apart (600 east, 800 north), so a fraction of the front times
 * 1,000 gives metres along it.
 */
const FRONT_COURSE = bearing([-1_300, 560], [-700, 1_360]);
/**
 * The same scheme as onQuay, but here the right-hand side is the water: a positive second number
 * goes out over the harbour and a negative one into the city. City Hall at -420 stands 420 m
 * inland.
 */
const onFront = (metres: number, seaward: number) =>
  ahead(ahead([-1_300, 560], FRONT_COURSE, metres), FRONT_COURSE + 90, seaward);

function cityFront(): Drawing[] {
  // The fractions put a pier every 150 m, from 120 to 870 m along the front. Their order sets the
  // numbers in the names, so a new pier belongs in its place along the front and renumbers those
  // after it.
  const piers = [0.12, 0.27, 0.42, 0.57, 0.72, 0.87].flatMap((t, i): Drawing[] => {
    const middle = onFront(t * 1_000, 100);
    // The box is turned 90° to the front, so its 150 m point out to sea: with the middle 100 m
    // out, a pier reaches from 25 to 175 m. The berth mark stands 24 m along from the middle,
    // clear of the pier's half width of 8 m.
    return [
      ['BUISGL', within(box(middle, FRONT_COURSE + 90, 150, 16)), { FUNCTN: codes(12) }],
      ['BERTHS', at(ahead(middle, FRONT_COURSE, 24)), { OBJNAM: `Pier ${i + 1} North` }],
    ];
  });
  // Name, function code, metres along the front, metres seaward. The last is negative for all
  // three because they stand on land.
  const offices: readonly (readonly [string, number, number, number])[] = [
    ['Harbor Master', 2, 300, -60],
    ['Custom House', 3, 480, -75],
    ['City Hall', 33, 620, -420],
  ];
  return [
    ...piers,
    ...offices.map(([OBJNAM, use, metres, seaward]): Drawing => {
      return ['BUISGL', at(onFront(metres, seaward)), { FUNCTN: codes(use), OBJNAM, CONVIS: 1 }];
    }),
    ['HRBFAC', at(onFront(430, -30)), { CATHAF: codes(3), OBJNAM: 'City Ferry Terminal' }],
    ['HRBFAC', at(onFront(880, -45)), { CATHAF: codes(4), OBJNAM: 'Fish Pier' }],
    ['HRBFAC', at(onFront(760, -40)), { CATHAF: codes(8), OBJNAM: 'Cruise Terminal' }],
    ['SISTAT', at(onFront(330, -45)), { CATSIT: codes(1), OBJNAM: 'Port Control' }],
    ['RADRFL', at(onFront(150, 225)), {}],
    [
      'SLCONS',
      within(box(onFront(1_090, 20), FRONT_COURSE + 75, 90, 18)),
      { CATSLC: 13, CONDTN: 2, OBJNAM: 'Old Slipway' },
    ],
  ];
}

/** The span in parts: a bridge deck of even width from one bank to the other. */
function bridges(): Drawing[] {
  // Each of these points marks a crossing. The banks are looked for from it in two opposite
  // directions, so it has to stay in the stream between them.
  const street: Point = [-2_250, 375];
  const north = bankFrom(street, 7);
  const south = bankFrom(street, 187);
  // Pier and fender stand 48 m either side of the middle, 96 m apart. The fixed span ends at the
  // pier and the opening span starts there, so the two decks meet without a gap.
  const pier = ahead(street, 7, 48);
  const fender = ahead(street, 187, 48);
  const rail: Point = [-3_950, 415];
  const cable: Point = [-3_080, 305];
  const phone: Point = [-3_420, 215];
  const pipe: Point = [-2_780, 380];
  // Finds the bank both ways along a course and goes on inland by the given metres, so that wires,
  // pipes and rails end on land and not at the water's edge. The cable calls it twice with equal
  // arguments, once for the line and once for its pylons; change both together or the pylons leave
  // the ends of the line.
  const across = (middle: Point, course: number, inland: number): Point[] => [
    ahead(bankFrom(middle, course), course, inland),
    ahead(bankFrom(middle, course + 180), course + 180, inland),
  ];
  const name = 'Mill Street Bridge';
  // A fixed span has one clearance, VERCLR. An opening span has two, VERCCL when closed and VERCOP
  // when open: 6.1 and 41 m here. The piers are turned to 97°, square to the deck, and at 34 m
  // long they show 7 m on each side of its 20 m width.
  return [
    [
      'BRIDGE',
      within(band([north, pier], 20)),
      { CATBRG: codes(1), OBJNAM: name, VERCLR: 6.4, HORCLR: 30.5 },
    ],
    [
      'BRIDGE',
      within(band([pier, south], 20)),
      { CATBRG: codes(5), OBJNAM: name, VERCCL: 6.1, VERCOP: 41, HORCLR: 42.7 },
    ],
    ['PYLONS', within(box(pier, 97, 34, 9)), { CATPYL: 4, WATLEV: 2 }],
    ['PYLONS', within(box(fender, 97, 34, 9)), { CATPYL: 4, WATLEV: 2 }],
    ['RADRFL', at(pier), {}],
    ['RETRFL', at(fender), { COLOUR: codes(3) }],
    [
      'BRIDGE',
      along(across(rail, 25, 30)),
      { CATBRG: codes(3), OBJNAM: 'Tarrant Rail Bridge', VERCCL: 3.4, HORCLR: 24.4 },
    ],
    ['CBLOHD', along(across(cable, 12, 90)), { CATCBL: 1, VERCLR: 21.3 }],
    ['CBLOHD', along(across(phone, 10, 40)), { CATCBL: 4, VERCLR: 12.5 }],
    ...across(cable, 12, 90).map((end): Drawing => ['PYLONS', at(end), { CATPYL: 1, HEIGHT: 38 }]),
    ['PIPOHD', along(across(pipe, 5, 25)), { CATPIP: codes(6), VERCLR: 7.6 }],
  ];
}

function shipyard(): Drawing[] {
  // The order of the corners matters: the gate line below joins the first and the last, the short
  // side about 35 m wide. Starting the ring at another corner would move the gate to another side.
  const dock: Point[] = [
    [2_420, 1_190],
    [2_290, 1_350],
    [2_318, 1_373],
    [2_447, 1_212],
  ];
  const hall = box([2_520, 1_470], 35, 210, 75);
  return [
    ['DRYDOC', within(dock), { OBJNAM: 'Graving Dock', HORLEN: 205, HORWID: 36 }],
    ['GATCON', along([dock[0]!, dock[3]!]), { CATGAT: 3 }],
    ['GATCON', within(box([2_433, 1_201], 129, 36, 7)), { CATGAT: 3 }],
    ['FLODOC', within(box([2_165, 1_125], 140, 165, 42)), { OBJNAM: 'Floating Dock Marigold' }],
    ['BUISGL', within(hall), { FUNCTN: codes(12), CONVIS: 1 }],
    ['CRANES', at([2_262, 1_310]), { CATCRN: 4, CONVIS: 1, HEIGHT: 48 }],
    ['HRBFAC', at([2_600, 1_560]), { CATHAF: codes(9), OBJNAM: 'Wexcombe Shipyard' }],
    ['HRBFAC', within(box([2_550, 1_500], 35, 520, 380)), { CATHAF: codes(9) }],
    ['MORFAC', at([2_060, 1_250]), { CATMOR: 1, WATLEV: 2 }],
  ];
}

function tankerJetty(): Drawing[] {
  const farm: Point = [2_900, 1_300];
  // Two rows of four, 62 m apart along 20° and 66 m apart across. Tank 5 is in the second row, one
  // step along: 62 m on 20°, then 66 m on 110°. The result goes through ashore, so the grid may
  // give way to the shoreline.
  const tanks = Array.from({ length: 8 }, (_, i): Drawing => {
    const place = ashore(ahead(ahead(farm, 20, (i % 4) * 62), 110, i < 4 ? 0 : 66), 22);
    // Indexes 0, 3 and 6 are marked conspicuous (1), the other five not (2).
    return ['SILTNK', at(place), { CATSIL: 2, CONVIS: i % 3 ? 2 : 1, PRODCT: codes(1) }];
  });
  const boom: Point[] = [
    [2_280, 640],
    [2_270, 520],
    [2_400, 430],
    [2_520, 440],
  ];
  // Dolphin B and the light it carries repeat the same coordinates, so they must be moved
  // together.
  return [
    ...tanks,
    ['SILTNK', within(circle(ashore([3_060, 1_500], 25), 19, 20)), { CATSIL: 2, CONVIS: 1 }],
    ['MORFAC', at([2_300, 605]), { CATMOR: 1, WATLEV: 2, OBJNAM: 'Dolphin A' }],
    ['MORFAC', at([2_478, 435]), { CATMOR: 1, WATLEV: 2, OBJNAM: 'Dolphin B' }],
    [
      'LIGHTS',
      at([2_478, 435]),
      { CATLIT: codes(20), MLTYLT: 2, COLOUR: codes(3), LITCHR: 1, VALNMR: 2, EXCLIT: 4 },
    ],
    ['OILBAR', along(boom), { CATOLB: 2 }],
    [
      'HRBFAC',
      at(ashore([2_870, 1_060], 20)),
      { CATHAF: codes(7), OBJNAM: 'Narrows Oil Terminal' },
    ],
    ['LNDMRK', at(ashore([3_180, 1_420], 20)), { CATLMK: codes(6), CONVIS: 1, HEIGHT: 44 }],
  ];
}

function marina(): Drawing[] {
  // The root is found due south of the point and the head has the same easting, so the pontoon
  // runs straight north. The fingers depend on this: they measure along course 0 from the root,
  // and a head moved east or west would leave them beside the pontoon.
  const root = bankFrom([560, -1_600], 180);
  const head: Point = [560, -1_545];
  // Three places, a quarter, a half and three quarters of the way out, each with one finger to the
  // east and one to the west: six fingers of 62 m.
  const fingers = [0.25, 0.5, 0.75].flatMap((t): Drawing[] => {
    const start = ahead(root, 0, distance(root, head) * t);
    return [90, 270].map((way): Drawing => {
      return ['PONTON', along([start, ahead(start, way, 62)]), {}];
    });
  });
  // The number sets both name and place: posts 1, 2 and 3 are sought near eastings 1,150, 1,280
  // and 1,410.
  const posts = [1, 2, 3].map((post): Drawing => {
    return ['PILPNT', at(afloat([1_020 + post * 130, -1_560], 0.3, 3)), { OBJNAM: `Post ${post}` }];
  });
  return [
    ['PONTON', within(band([root, head], 9)), { OBJNAM: 'Saltbox Marina' }],
    ...fingers,
    ...posts,
    ['SMCFAC', at(ahead(root, 180, 35)), { CATSCF: codes(1, 13, 16), OBJNAM: 'Saltbox Marina' }],
    ['HRBFAC', at(ahead(root, 200, 85)), { CATHAF: codes(5), OBJNAM: 'Saltbox Marina' }],
    ['SMCFAC', at(ashore([1_250, -2_250], 10)), { CATSCF: codes(28, 22) }],
    ['SLCONS', at(ashore([1_080, -2_080], 2)), { CATSLC: 12, WATLEV: 4 }],
    ['HULKES', within(box(afloat([1_950, -1_380], 1, 30), 35, 62, 13)), { CATHLK: codes(5) }],
    ['LOGPON', within(box(afloat([760, 2_620], 0.5, 60), 8, 190, 105)), {}],
    ['MORFAC', at(afloat([1_150, 1_320], 3)), { CATMOR: 7, OBJNAM: 'Visitor Mooring 1' }],
    ['MORFAC', at(afloat([930, 1_520], 3)), { CATMOR: 7, OBJNAM: 'Visitor Mooring 3' }],
    ['MORFAC', at([-1_160, -300]), { CATMOR: 3, WATLEV: 2 }],
  ];
}

function fort(): Drawing[] {
  const fort = ahead(ISLANDS.garrison.at, 60, 130);
  // A star with five points. Tips 88 m from the middle alternate with notches 58 m from it, 36°
  // further round: 0, 36, 72, 108 and so on. The pairs must stay interleaved, because listing all
  // tips before all notches would give a ring that crosses itself.
  const walls = [0, 72, 144, 216, 288].flatMap((angle) => [
    ahead(fort, angle, 88),
    ahead(fort, angle + 36, 58),
  ]);
  const battery = ashore(ahead(ISLANDS.halyard.at, 30, 520), 15);
  return [
    ['FORSTC', within(walls), { CATFOR: 1, CONVIS: 1, OBJNAM: 'Fort Gannet' }],
    ['FORSTC', along([battery, ahead(battery, 300, 75)]), { CATFOR: 5 }],
    ['LNDMRK', at(fort), { CATLMK: codes(5), CONVIS: 1, OBJNAM: 'Fort Gannet Flagstaff' }],
  ];
}

function airfield(): Drawing[] {
  const middle: Point = [3_360, -1_720];
  // The field is 130 m longer than the main runway at either end. The second runway, the tower and
  // the light are all placed from the same middle and lie inside the fence.
  const field = box(middle, 168, 1_560, 420);
  return [
    ['AIRARE', within(field), { CATAIR: codes(2), OBJNAM: 'Narrows Airfield', CONVIS: 1 }],
    ['RUNWAY', within(box(middle, 168, 1_300, 42)), { CATRUN: 1 }],
    ['RUNWAY', along([ahead(middle, 300, 190), ahead(middle, 120, 190)]), { CATRUN: 1 }],
    ['FNCLNE', along([...field, field[0]!]), { CATFNC: 1 }],
    ['LNDMRK', at(ahead(middle, 80, 170)), { CATLMK: codes(16), CONVIS: 2 }],
    [
      'LIGHTS',
      at(ahead(middle, 80, 150)),
      {
        CATLIT: codes(5),
        COLOUR: codes(1, 4),
        LITCHR: 19,
        SIGPER: 10,
        HEIGHT: 28,
        VALNMR: 9,
        STATUS: codes(2),
      },
    ],
  ];
}

function shoreWorks(): Drawing[] {
  // Both ends of the bar are sought from one point in the passage, west for the mainland and
  // roughly east for the island.
  const mainland = bankFrom([4_950, -1_430], 270);
  const nut = bankFrom([4_950, -1_430], 92);
  const head: Point = [8_750, 6_450];
  // One set of points serves the cliff line and the 70 m band around it, which keeps the two
  // together when the cliff moves.
  const cliff = [ashore(head, 60), ashore([9_050, 6_950], 60), ashore([9_300, 7_500], 60)];
  // Only the first point is tied to the shore, so the canal opens at the bank; the others are
  // fixed places inland.
  const canal: Point[] = [
    bankFrom([-4_400, 620], 205),
    [-4_600, 60],
    [-4_350, -700],
    [-3_700, -1_250],
    [-3_300, -2_150],
  ];
  const basin = box([-3_300, -2_260], 100, 260, 90);
  const weir = bankFrom([1_050, 3_180], 90);
  // The rapids begin at a corner of Tanner Brook, [2050, 4350], and have to follow if that corner
  // moves. The free port uses the terminal's own frame: 320 m deep around 170 m inland, it covers
  // 10 to 330 m and so takes in both rows of sheds.
  return [
    ['CAUSWY', along([mainland, nut]), { CATSLC: 4, WATLEV: 4, OBJNAM: 'Pippin Island Bar' }],
    ['SLOTOP', along(cliff), { CATSLO: 6 }],
    ['SLOGRD', within(band(cliff, 70)), { CATSLO: 6, CONVIS: 1 }],
    ['SLOGRD', at(ashore([7_000, 4_950], 20)), { CATSLO: 6 }],
    ['CANALS', along(canal), { OBJNAM: 'Southside Canal', HORWID: 14 }],
    ['CANALS', within(basin), { OBJNAM: 'Canal Basin' }],
    ['DAMCON', along([weir, bankFrom([1_050, 3_180], 270)]), { CATDAM: 1, OBJNAM: 'Tanner Weir' }],
    ['DAMCON', within(box([-910, -3_285], 75, 190, 16)), { CATDAM: 2 }],
    ['LAKARE', within(blob([-980, -3_020], 300, 51)), { OBJNAM: 'Reservoir Pond', CATLAK: 2 }],
    ['LAKARE', within(blob([2_350, 3_120], 210, 52)), { OBJNAM: 'Heron Pond', CATLAK: 1 }],
    [
      'RIVERS',
      along([
        [1_090, 3_300],
        [1_480, 3_480],
        [1_620, 3_820],
        [2_050, 4_350],
        [2_080, 5_000],
      ]),
      { OBJNAM: 'Tanner Brook' },
    ],
    [
      'RIVERS',
      along([
        [1_560, -3_700],
        [1_300, -4_120],
        [1_420, -4_700],
        [1_050, -5_300],
      ]),
      { OBJNAM: 'Saltbox Creek' },
    ],
    [
      'RIVERS',
      within(
        band(
          [
            [1_500, -3_560],
            [1_560, -3_760],
            [1_500, -3_900],
          ],
          42,
        ),
      ),
      {},
    ],
    [
      'RAPIDS',
      along([
        [2_050, 4_350],
        [2_090, 4_520],
      ]),
      {},
    ],
    [
      'DYKCON',
      along([
        [1_890, -2_880],
        [1_930, -3_200],
        [1_800, -3_560],
      ]),
      { CATDYK: 1 },
    ],
    ['VEGATN', within(blob([2_060, -2_660], 190, 53)), { CATVEG: 7 }],
    ['VEGATN', within(blob([-350, -2_900], 330, 54)), { CATVEG: 3 }],
    ['VEGATN', within(blob([3_150, 2_650], 380, 55)), { CATVEG: 6 }],
    ['LNDARE', at(afloat([8_250, 5_330], 0.5, 4)), { OBJNAM: 'Gull Rock' }],
    ['LNDARE', at(afloat([10_420, 2_900], 0.5, 4)), {}],
    [
      'LNDARE',
      along([
        [5_020, -2_130],
        [5_120, -2_080],
      ]),
      {},
    ],
    [
      'TUNNEL',
      within(
        band(
          [
            [-560, 1_270],
            [400, 1_060],
            [1_500, 1_330],
            [2_330, 1_760],
          ],
          30,
        ),
      ),
      { BURDEP: 9, VERCLR: 4.6, HORCLR: 16 },
    ],
    ['TUNNEL', along([bankFrom([3_650, 100], 3), bankFrom([3_650, 100], 183)]), { BURDEP: 4 }],
    ['ADMARE', within(box(onQuay(690, 170), QUAY_COURSE, 1_330, 320)), { OBJNAM: 'Free Port' }],
  ];
}

function stations(): Drawing[] {
  const mile: Point = ashore([6_450, 4_150], 25);
  // The radar beacon asks for the bank with the same point and course as the southern end of the
  // tunnel line in shoreWorks, so it stands right there.
  return [
    ['CGUSTA', at(ashore([3_900, 1_180], 25)), { OBJNAM: 'Coast Guard Station Narrows' }],
    ['RDOSTA', at(ashore([4_550, 3_000], 60)), { CATROS: codes(10), CALSGN: 'ZVWX' }],
    ['DISMAR', at(mile), { CATDIS: 1, INFORM: 'Measured mile, west end' }],
    ['DISMAR', at(ashore([7_750, 5_850], 25)), { CATDIS: 1, INFORM: 'Measured mile, east end' }],
    ['RTPBCN', at(bankFrom([3_650, 100], 183)), { CATRTB: 2, SIGGRP: '(N)', RADWAL: '0.03-X' }],
  ];
}

/**
 * The position is only approximate, since landmarks passes it through ashore. The name may be
 * undefined but must still be written, because the fields are told apart by their order.
 */
type Landmark = readonly [name: string | undefined, category: number, near: Point, Properties?];

/** Shown from approach charts on. */
const FAR_SEEN: readonly Landmark[] = [
  ['Gas Works Chimney', 3, [-1_330, -1_050], { CONVIS: 1, HEIGHT: 71 }],
  ['Signal Hill Mast', 7, [-2_350, 3_050], { CONVIS: 1, HEIGHT: 118 }],
  ['Penhallow Mill', 18, [5_100, 3_900], { CONVIS: 1 }],
  [undefined, 19, [7_650, 7_700], { CONVIS: 1, HEIGHT: 92 }],
];

const NEAR_SEEN: readonly Landmark[] = [
  ['St Brannock Church', 20, [-1_020, 1_560], { CONVIS: 1 }],
  ['Old North Spire', 20, [-420, 1_930], { CONVIS: 2 }],
  ['Shipyard Water Tower', 17, [3_050, 1_780], { CONVIS: 1, HEIGHT: 39 }],
  ['Mariners Monument', 9, [90, 2_020], { CONVIS: 2 }],
  ['State House Dome', 15, [-1_380, 1_240], { CONVIS: 1 }],
  ['Ferrier Island Cairn', 1, ISLANDS.ferrier.at],
  [undefined, 2, [2_350, -2_650]],
  [undefined, 17, [9_300, -6_650], { CONVIS: 2 }],
];

function landmarks(marks: readonly Landmark[]): Drawing[] {
  return marks.map(([OBJNAM, kind, near, more]) => {
    // The extra attributes come last, so they would win over the category or name set here.
    // Spreading them is harmless when a landmark has none.
    return ['LNDMRK', at(ashore(near, 10)), { CATLMK: codes(kind), OBJNAM, ...more }];
  });
}

/** Main roads and the railway, as far as they can be seen from the water. */
function roadsAndRails(): Drawing[] {
  // Sixty is the number of tries, not of houses. Places fall 2,150 to 3,250 m from the centre, and
  // one is kept only if it and the points 25 m north and south of it are dry, so that no house
  // sits at the water's edge in those directions.
  const houses = Array.from({ length: 60 }, (_, i): Point => {
    // chance is given the index and fixed numbers, so a house gets the same place in each run.
    // Math.random would break the test that compares the bytes of two runs.
    const angle = chance(i, 1, 71) * 360;
    return ahead([900, 200], angle, 2_150 + chance(i, 2, 71) * 1_100);
  }).filter((place) => isDry(place) && isDry(ahead(place, 0, 25)) && isDry(ahead(place, 180, 25)));
  // The road and the railway each come in two pieces. Mill Street stops at [-2205, 620] and goes
  // on at [-2295, 130], on either side of the crossing point [-2250, 375] in bridges, which draws
  // the part over the water. The railway does the same around [-3950, 415].
  return [
    ...houses.map((place): Drawing => ['BUISGL', at(place), {}]),
    [
      'ROADWY',
      along([
        [-1_650, 1_800],
        [-2_020, 1_150],
        [-2_205, 620],
      ]),
      { CATROD: 1, OBJNAM: 'Mill Street' },
    ],
    [
      'ROADWY',
      along([
        [-2_295, 130],
        [-2_240, -450],
        [-1_500, -1_450],
        [-300, -2_050],
      ]),
      { CATROD: 1 },
    ],
    [
      'RAILWY',
      along([
        [-3_250, 2_350],
        [-3_680, 1_250],
        [-3_850, 640],
      ]),
      {},
    ],
    [
      'RAILWY',
      along([
        [-4_040, 210],
        [-3_600, -620],
        [-2_350, -1_320],
        [-1_050, -1_630],
        [-150, -1_700],
      ]),
      {},
    ],
  ];
}

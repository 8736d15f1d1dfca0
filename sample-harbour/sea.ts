/*
 * Lays out the routes, limits and areas off the coast and in the bay. chartSea gathers lists of
 * drawings from the functions below and passes them to draw at three chart levels, from coastal to
 * harbour scale. The traffic scheme hangs on a chain of places worked out from the first point of
 * the channel, so a change to the channel or the leading course moves lanes, pilots and deep water
 * route together. Most other areas have fixed places, apart from the ends that are looked for on
 * the shore.
 */
import { type Atlas, along, at, codes, within } from './atlas.ts';
import { type Drawing, draw } from './draw.ts';
import { ahead, type Point } from './frame.ts';
import { CHANNEL, CHANNEL_WIDTH, ISLANDS, LEADING_COURSE, LEDGES } from './plan.ts';
import { band, blob, box, circle } from './shapes.ts';
import { afloat, bankFrom } from './siting.ts';

/** Routes, limits and areas at sea. */
export function chartSea(atlas: Atlas): void {
  // A lower number means that the drawings already appear on smaller scales: 3 for coastal charts,
  // 4 for approach charts and 5 for harbour charts.
  draw(atlas, 3, [...trafficScheme(), ...windFarm()]);
  draw(atlas, 4, [...approachAreas(), ...bayAreas(), ...pipesAndCables(), ...ferries()]);
  draw(atlas, 5, smallAreas());
}

/**
 * This is also written out as ORIENT for the outbound lane, so the leading course has to be at
 * least 180 for the result to be a proper bearing.
 */
const SEAWARD = LEADING_COURSE - 180;
/** The pilots' meeting place, where the traffic lanes end. */
const LANDFALL = ahead(CHANNEL[0]!, SEAWARD, 2_600);

/** Ships keep to the right: the northern lane leads in, the southern out. */
function trafficScheme(): Drawing[] {
  // The centre line of a strip beside the axis of the scheme. Looking out to sea, a positive aside
  // lies to the right, which is the southern, outbound side. Lines start 3,100 m from the
  // landfall, 200 m outside the precautionary circle of 2,900 m.
  const lane = (aside: number): Point[] => {
    const start = ahead(ahead(LANDFALL, SEAWARD, 3_100), SEAWARD + 90, aside);
    return [start, ahead(start, SEAWARD, 26_000)];
  };
  // The distances fit together: a lane ends 3,100 + 26,000 = 29,100 m out, and the circle of 3,300
  // m around this point begins at 32,400 - 3,300 = 29,100. Changing one of them opens a gap or
  // makes an overlap.
  const end = ahead(LANDFALL, SEAWARD, 32_400);
  // Both further routes start 3,400 m from the middle of the roundabout, 100 m outside its edge.
  const deep = [ahead(end, 55, 3_400), ahead(end, 55, 31_000)];
  const southward = [ahead(end, 165, 3_400), ahead(end, 165, 24_000)];
  const name = 'Approaches to Wexcombe';
  // The widths add up across the axis. The separation zone takes 600 m on either side, each lane
  // is centred at 1,700 with a half width of 1,100 and so runs from 600 to 2,800, and the boundary
  // lines lie at 2,800. The inshore zone covers 3,000 to 7,000 on the northern side.
  return [
    ['PRCARE', within(circle(LANDFALL, 2_900)), { OBJNAM: `${name} Precautionary Area` }],
    ['TSSLPT', within(band(lane(-1_700), 2_200)), { CATTSS: 1, ORIENT: LEADING_COURSE }],
    ['TSSLPT', within(band(lane(1_700), 2_200)), { CATTSS: 1, ORIENT: SEAWARD }],
    ['TSEZNE', within(band(lane(0), 1_200)), { CATTSS: 1 }],
    ['TSSBND', along(lane(-2_800)), { CATTSS: 1 }],
    ['TSSBND', along(lane(2_800)), { CATTSS: 1 }],
    ['TSSRON', within(circle(end, 3_300)), { CATTSS: 1 }],
    ['ISTZNE', within(band(lane(-5_000), 4_000)), { CATTSS: 1 }],
    ['DWRTPT', within(band(deep, 1_800)), { ORIENT: 55, DRVAL1: 31, TRAFIC: 4 }],
    ['DWRTCL', along(deep), { CATTRK: 2, DRVAL1: 31, ORIENT: 55, TRAFIC: 4 }],
    ['TWRTPT', within(band(southward, 2_200)), { CATTRK: 2, ORIENT: 165, TRAFIC: 4 }],
  ];
}

/** Smaller scales show the farm's limits alone: its turbines would lie one on the other. */
const ONE_BY_ONE = 179_999;

function windFarm(): Drawing[] {
  const corner: Point = [39_000, 22_000];
  // Four rows of four, 1,500 m apart: the remainder steps along 70° and the quotient along 160°.
  const places = Array.from({ length: 16 }, (_, i) =>
    ahead(ahead(corner, 70, (i % 4) * 1_500), 160, Math.floor(i / 4) * 1_500),
  );
  // The turbines span 4,500 m each way, so their middle is 2,250 m from the corner in both
  // directions. The 6,000 m field leaves 750 m around the outermost ones.
  const field = box(ahead(ahead(corner, 70, 2_250), 160, 2_250), 70, 6_000, 6_000);
  return [
    ['OSPARE', within(field), { CATPRA: 9, OBJNAM: 'Corrie Bank Wind Farm' }],
    ['RESARE', within(field), { CATREA: codes(1), RESTRN: codes(1, 5) }],
    ...places.map(
      (place, i): Drawing => [
        'OFSPLF',
        at(place),
        {
          CATOFP: codes(10),
          OBJNAM: `Corrie Bank Turbine ${'ABCD'[i >> 2]}${(i % 4) + 1}`,
          SCAMIN: ONE_BY_ONE,
        },
      ],
    ),
  ];
}

function approachAreas(): Drawing[] {
  const anchorage: Point[] = [
    [13_000, 5_400],
    [17_600, 7_000],
    [16_700, 9_900],
    [12_900, 8_500],
  ];
  // Names follow the order of the list, A1 to A4. A5 is written by hand as a circle further down,
  // so a fifth entry in the list would give that name twice.
  const berth = (place: Point, i: number): Drawing => [
    'ACHBRT',
    at(place),
    { CATACH: codes(2), OBJNAM: `A${i + 1}`, RADIUS: 370 },
  ];
  const berths: Point[] = [
    [14_200, 6_700],
    [15_300, 7_150],
    [16_350, 7_600],
    [14_500, 8_050],
  ];
  const firing: Point[] = [
    [34_500, -15_000],
    [41_500, -17_500],
    [40_000, -24_500],
    [33_500, -22_000],
  ];
  // The boarding place appears twice, as a named point and as a circle of 700 m around it, both
  // from this one position.
  const pilots = ahead(LANDFALL, 20, 1_500);
  return [
    [
      'ACHARE',
      within(anchorage),
      { CATACH: codes(1), OBJNAM: 'Outer Anchorage', INFORM: 'Good holding in mud and sand' },
    ],
    ...berths.map(berth),
    ['ACHBRT', within(circle([15_500, 8_450], 330)), { CATACH: codes(3), OBJNAM: 'A5' }],
    ['SWPARE', within(box([15_250, 7_250], 68, 2_700, 1_100)), { DRVAL1: 20.5 }],
    ['PILBOP', at(pilots), { CATPIL: 1, OBJNAM: 'Wexcombe Pilots', COMCHA: '[VHF0016]' }],
    ['PILBOP', within(circle(pilots, 700)), { CATPIL: 1 }],
    ['DMPGRD', within(box([18_600, -5_600], 60, 2_300, 1_500)), { CATDPG: codes(5) }],
    ['DMPGRD', at([21_900, -7_600]), { CATDPG: codes(4) }],
    [
      'MIPARE',
      within(firing),
      { CATMPA: codes(4), OBJNAM: 'Tern Point Firing Range', RESTRN: codes(8) },
    ],
    [
      'CTNARE',
      within(blob(LEDGES.middleGround.at, 1_250, 41)),
      { INFORM: 'Depths over the Middle Ground change after easterly gales.' },
    ],
    [
      'COSARE',
      within(box([36_000, 46_000], 20, 9_000, 6_000)),
      { OBJNAM: 'Merrow Coastal Reserve' },
    ],
    ['PRDARE', at([1_200, 5_200]), { CATPRA: 1, OBJNAM: 'Penhallow Quarry' }],
    ['PRDARE', within(blob([1_200, 5_650], 420, 42)), { CATPRA: 1, OBJNAM: 'Penhallow Quarry' }],
  ];
}

function bayAreas(): Drawing[] {
  // The cast only satisfies the compiler: CHANNEL must really have three points, and any after
  // those would be left out of the fairway. The fairway is 160 m wider than the channel, 80 m on
  // each side.
  const [outer, bend, inner] = CHANNEL as [Point, Point, Point];
  const sisters: Point = [10_050, 2_520];
  return [
    [
      'FAIRWY',
      within(band([outer, bend, inner], CHANNEL_WIDTH + 160)),
      { OBJNAM: 'Wexcombe Channel', TRAFIC: 4 },
    ],
    [
      'ACHARE',
      within([
        [6_100, 2_250],
        [7_500, 2_150],
        [8_100, 3_000],
        [7_000, 3_600],
        [6_550, 3_050],
      ]),
      { CATACH: codes(7), OBJNAM: 'Cutter Roads' },
    ],
    [
      'ACHARE',
      within(box([1_050, 1_430], 118, 620, 330)),
      { CATACH: codes(8), OBJNAM: 'Visitors Anchorage' },
    ],
    [
      'ACHARE',
      within(circle([9_300, -1_700], 420)),
      { CATACH: codes(4), OBJNAM: 'Explosives Anchorage' },
    ],
    [
      'RESARE',
      within(circle(sisters, 760)),
      {
        CATREA: codes(5),
        RESTRN: codes(8, 3),
        OBJNAM: 'Three Sisters Bird Sanctuary',
        INFORM: 'Landing prohibited from April to August.',
      },
    ],
  ];
}

/** What only harbour charts have room for. */
function smallAreas(): Drawing[] {
  // Places that pass through afloat are starting points for a search for water, so the mark may
  // end up somewhat away from the numbers given.
  return [
    [
      'RESARE',
      within(band([ahead([2_250, 1_030], 310, 40), [2_560, 1_000]], 240)),
      { CATREA: codes(9), RESTRN: codes(7), OBJNAM: 'Shipyard Security Zone' },
    ],
    [
      'RESARE',
      within(
        band(
          [
            [900, -1_880],
            [1_060, -2_350],
            [1_300, -2_650],
          ],
          240,
        ),
      ),
      { CATREA: codes(24), RESTRN: codes(13), INFORM: 'No wake' },
    ],
    [
      'MARCUL',
      within(box([5_150, -2_640], 140, 330, 190)),
      { CATMFA: 2, WATLEV: 3, OBJNAM: 'Pippin Island Oysters' },
    ],
    ['MARCUL', at(afloat([4_880, -3_050], 0.5, 10)), { CATMFA: 2, WATLEV: 4 }],
    [
      'MARCUL',
      along([
        [5_650, -2_420],
        [5_980, -2_650],
      ]),
      { CATMFA: 4, WATLEV: 7 },
    ],
    ['FSHFAC', within(blob([7_950, 4_650], 210, 43)), { CATFIF: 2 }],
    ['FSHFAC', at(afloat([5_950, 3_000], 1, 10)), { CATFIF: 1 }],
    ['FSHFAC', at(afloat([4_850, 2_230], 1, 10)), { CATFIF: 1 }],
    [
      'RECTRC',
      within(
        band(
          [
            [5_250, 1_900],
            [6_400, 2_000],
            [7_900, 1_950],
          ],
          130,
        ),
      ),
      { CATTRK: 2, TRAFIC: 4, INFORM: 'Small craft passage north of Garrison Island' },
    ],
    ['CTNARE', at(afloat([3_950, 420], 5)), { INFORM: 'Strong cross currents in the Narrows.' }],
    ['NEWOBJ', at(afloat([5_350, 250], 6)), { CLSNAM: 'Wave Power Buoy', SYMINS: 'SY(NEWOBJ01)' }],
  ];
}

function ferries(): Drawing[] {
  const cityPier: Point = [-560, 900];
  // Both routes end at this same point, so they join on the island without a gap.
  const fortPier = bankFrom([5_700, 900], 60);
  const halyardPier = bankFrom([6_900, -1_900], 130);
  return [
    [
      'FERYRT',
      along([cityPier, [700, 520], [3_500, 330], [5_000, 420], fortPier]),
      { CATFRY: 1, OBJNAM: 'Garrison Island Ferry' },
    ],
    ['FERYRT', along([fortPier, [6_050, 300], [6_450, -1_100], halyardPier]), { CATFRY: 1 }],
  ];
}

function pipesAndCables(): Drawing[] {
  const landing = bankFrom([4_500, 1_250], 300);
  const island = bankFrom([5_500, 1_200], 85);
  const farShore = bankFrom([4_500, -850], 245);
  const outfallStart = bankFrom([7_900, -4_100], 200);
  // The pipe itself starts at the bank, but its area is drawn from the second point on, which
  // keeps the 420 m strip off the shore end.
  const outfall: Point[] = [outfallStart, [8_400, -4_250], [9_900, -4_700], [12_100, -5_000]];
  const terminal = afloat([13_900, 8_800], 15);
  const oilLanding = bankFrom([11_500, 9_300], 305);
  // Shared by the two cables across the Narrows. The long one out to sea has a category of its own
  // and so does not use it.
  const cable = { CATCBL: 1, STATUS: codes(1) };
  // The cable area repeats the four points of the second cable as the middle of a 330 m band, 165
  // m to each side. The points are written out in both places and must be changed together.
  return [
    ['CBLSUB', along([landing, [5_000, 1_330], island]), cable],
    ['CBLSUB', along([landing, [4_380, 600], [4_420, -300], farShore]), cable],
    [
      'CBLSUB',
      along([ISLANDS.beaconRock.at, [13_400, 2_500], [20_000, 6_500], [41_000, 21_000]]),
      { CATCBL: 4, STATUS: codes(1) },
    ],
    [
      'CBLARE',
      within(band([landing, [4_380, 600], [4_420, -300], farShore], 330)),
      { CATCBL: 1, RESTRN: codes(1, 9) },
    ],
    ['PIPSOL', along(outfall), { CATPIP: codes(2), PRODCT: codes(3), OBJNAM: 'Southside Outfall' }],
    ['PIPARE', within(band(outfall.slice(1), 420)), { CATPIP: codes(2), RESTRN: codes(1, 5) }],
    ['PIPSOL', along([terminal, oilLanding]), { CATPIP: codes(6), PRODCT: codes(1) }],
    ['PIPARE', within(band([terminal, oilLanding], 380)), { CATPIP: codes(6), RESTRN: codes(1) }],
  ];
}

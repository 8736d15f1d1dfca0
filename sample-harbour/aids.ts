import { type Atlas, along, codes, type Properties } from './atlas.ts';
import { draw } from './draw.ts';
import { ahead, bearing, distance, type Point, toX, toY } from './frame.ts';
import { COLOUR, chartMark, type Light, type Mark } from './marks.ts';
import {
  CHANNEL,
  CHANNEL_WIDTH,
  ISLANDS,
  LEADING_COURSE,
  LEADING_FRONT,
  LEADING_REAR,
  LEDGES,
  SECTOR_COURSE,
  SECTOR_LIGHT,
} from './plan.ts';
import { afloat, ashore } from './siting.ts';

/**
 * Marks and lights by the rules of buoyage region B: entering from sea, red and even to starboard,
 * green and odd to port, counted from seaward.
 */
export function chartAids(atlas: Atlas): void {
  const marks = [
    ...channelMarks(),
    ...riverMarks(),
    ...creekMarks(),
    ...dangerMarks(),
    ...lighthouses(),
    ...leadingLights(),
    sectorLight(),
    ...otherMarks(),
  ];
  for (const mark of marks) chartMark(atlas, mark);
  chartLeadingLine(atlas);
}

type Hand = 'port' | 'starboard';

const GREEN = { CATLAM: 1, COLOUR: codes(COLOUR.green) };
const RED = { CATLAM: 2, COLOUR: codes(COLOUR.red) };

function lateral(hand: Hand): Properties {
  return hand === 'port' ? GREEN : RED;
}

/** An unlit can or nun, or a lighted pillar with its topmark. */
function lateralBuoy(
  hand: Hand,
  name: string,
  place: Point,
  purpose: number,
  light?: Omit<Light, 'colour'>,
): Mark {
  const colour = hand === 'port' ? 'green' : 'red';
  const shape = light ? 4 : hand === 'port' ? 2 : 1;
  return {
    objectClass: 'BOYLAT',
    name,
    place: afloat(place, 2),
    purpose,
    attributes: { BOYSHP: shape, ...lateral(hand), STATUS: codes(1) },
    ...(light && {
      lights: [{ ...light, colour }],
      topmark: { shape: hand === 'port' ? 5 : 1, colours: [COLOUR[colour]] },
    }),
  };
}

/** A pile with a board: green squares to port, red triangles to starboard. */
function lateralBeacon(
  hand: Hand,
  name: string,
  place: Point,
  purpose: number,
  light?: Omit<Light, 'colour'>,
): Mark {
  const colour = hand === 'port' ? 'green' : 'red';
  return {
    objectClass: 'BCNLAT',
    name,
    place: afloat(place, 0.3, 8),
    purpose,
    attributes: { BCNSHP: light ? 5 : 1, ...lateral(hand), STATUS: codes(1) },
    daymark: { shape: hand === 'port' ? 19 : 24, colours: [COLOUR[colour]] },
    ...(light && { lights: [{ ...light, colour }] }),
  };
}

interface Gate {
  /** From the channel's seaward end. */
  metres: number;
  /** Port, then starboard. */
  lights: readonly (Omit<Light, 'colour'> | undefined)[];
  /** Where the shores stand close, beacons take the place of buoys, so far from the middle. */
  beaconsAside?: number;
}

const GATES: readonly Gate[] = [
  { metres: 60, lights: both({ character: 'Fl', seconds: 2.5, miles: 4, isTimed: true }) },
  { metres: 1_750, lights: [] },
  { metres: 3_500, lights: both({ character: 'Fl', seconds: 4, miles: 4, isTimed: true }) },
  { metres: 5_200, lights: [] },
  { metres: 6_950, lights: both({ character: 'Q', seconds: 1, miles: 4 }) },
  { metres: 8_300, lights: [undefined, { character: 'Fl', seconds: 4, miles: 3 }] },
  { metres: 9_650, lights: [{ character: 'Fl', group: '(2)', seconds: 5, miles: 3 }] },
  {
    metres: 10_550,
    lights: both({ character: 'Fl', seconds: 2.5, height: 6, miles: 4 }),
    beaconsAside: 255,
  },
  { metres: 12_200, lights: [] },
];

function both(light: Omit<Light, 'colour'>): Gate['lights'] {
  return [light, light];
}

function channelMarks(): Mark[] {
  const gates = GATES.flatMap(({ metres, lights, beaconsAside }, gate) => {
    const { place, course } = downChannel(metres);
    const aside = beaconsAside ?? CHANNEL_WIDTH / 2 + 22;
    return (['port', 'starboard'] as const).map((hand, i) => {
      const light = lights[i];
      const spot = ahead(place, course + (hand === 'port' ? -90 : 90), aside);
      const kind = beaconsAside ? 'Light' : light ? 'Lighted Buoy' : 'Buoy';
      const mark = beaconsAside ? lateralBeacon : lateralBuoy;
      return mark(hand, `Wexcombe Channel ${kind} ${gate * 2 + 1 + i}`, spot, 5, light);
    });
  });
  const junction: Mark = {
    objectClass: 'BOYLAT',
    name: 'Saltbox Creek Junction Lighted Buoy SC',
    place: afloat([640, -800], 4),
    purpose: 5,
    attributes: {
      BOYSHP: 4,
      CATLAM: 3,
      COLOUR: codes(COLOUR.green, COLOUR.red, COLOUR.green),
      COLPAT: codes(1),
      _navAidLabel: 'GR "SC"',
    },
    lights: [{ character: 'Fl', group: '(2+1)', seconds: 6, colour: 'green', miles: 3 }],
  };
  return [
    {
      objectClass: 'BOYSAW',
      name: 'Wexcombe Approach Lighted Whistle Buoy WX',
      place: ahead(CHANNEL[0]!, LEADING_COURSE + 180, 2_600),
      purpose: 3,
      attributes: {
        BOYSHP: 3,
        COLOUR: codes(COLOUR.red, COLOUR.white),
        COLPAT: codes(2),
        _navAidLabel: 'RW "WX"',
      },
      topmark: { shape: 3, colours: [COLOUR.red] },
      lights: [
        { character: 'Mo', group: '(A)', seconds: 6, colour: 'white', miles: 7, isTimed: true },
      ],
      fog: { category: 8 },
      racon: 'W',
    },
    ...gates,
    junction,
  ];
}

/** The middle of the ship channel so many metres from its seaward end. */
function downChannel(metres: number): { place: Point; course: number } {
  const [outer, bend, inner] = CHANNEL as [Point, Point, Point];
  const first = distance(outer, bend);
  return metres <= first
    ? { place: ahead(outer, LEADING_COURSE, metres), course: LEADING_COURSE }
    : { place: ahead(bend, bearing(bend, inner), metres - first), course: SECTOR_COURSE };
}

function alternating(
  name: string,
  places: readonly Point[],
  purpose: number,
  lit: readonly number[],
): Mark[] {
  return places.map((place, i) => {
    const light = { character: 'Fl' as const, seconds: 4, height: 4, miles: 3 };
    const kind = lit.includes(i + 1) ? 'Light' : 'Daybeacon';
    const hand = i % 2 === 0 ? 'port' : 'starboard';
    const carried = lit.includes(i + 1) ? light : undefined;
    return lateralBeacon(hand, `${name} ${kind} ${i + 1}`, place, purpose, carried);
  });
}

/** Going up the river the green side is the south bank, then the west. */
function riverMarks(): Mark[] {
  const places: Point[] = [
    [-1_250, 150],
    [-2_650, 480],
    [-3_480, 120],
    [-4_330, 655],
  ];
  return alternating('Tarrant River', places, 5, [1, 4]);
}

function creekMarks(): Mark[] {
  const places: Point[] = [
    [760, -1_290],
    [965, -2_180],
  ];
  return alternating('Saltbox Creek', places, 5, [1]);
}

/** Of cardinal marks: the side of safe water, colours and light. */
const CARDINALS = {
  north: { code: 1, degrees: 0, colours: [2, 6], topmark: 13, group: undefined, seconds: 1 },
  east: { code: 2, degrees: 90, colours: [2, 6, 2], topmark: 11, group: '(3)', seconds: 10 },
  south: { code: 3, degrees: 180, colours: [6, 2], topmark: 14, group: '(6)(1)', seconds: 15 },
  west: { code: 4, degrees: 270, colours: [6, 2, 6], topmark: 10, group: '(9)', seconds: 15 },
} as const;

function cardinal(
  side: keyof typeof CARDINALS,
  danger: { at: Point; radius: number },
  name: string,
  letters: string,
  purpose: number,
): Mark {
  const { code, degrees, colours, topmark, group, seconds } = CARDINALS[side];
  const character = side === 'south' ? 'Q+LFl' : 'Q';
  return {
    objectClass: 'BOYCAR',
    name: `${name} Lighted Buoy ${letters}`,
    place: afloat(ahead(danger.at, degrees, danger.radius * 1.9), 5, 40),
    purpose,
    attributes: {
      BOYSHP: 4,
      CATCAM: code,
      COLOUR: codes(...colours),
      COLPAT: codes(1),
      _navAidLabel: `${'NESW'[code - 1]} "${letters}"`,
    },
    topmark: { shape: topmark, colours: [COLOUR.black] },
    lights: [{ character, group, seconds, colour: 'white', miles: 5, isTimed: side === 'east' }],
  };
}

function dangerMarks(): Mark[] {
  const isolated = { COLOUR: codes(2, 3, 2), COLPAT: codes(1) };
  const twoBalls = { shape: 4, colours: [COLOUR.black] };
  return [
    cardinal('south', LEDGES.sawtooth, 'Sawtooth Ledge', 'SL', 4),
    cardinal('east', LEDGES.harrows, 'The Harrows', 'TH', 4),
    cardinal('north', LEDGES.middleGround, 'Middle Ground', 'MG', 4),
    cardinal('west', LEDGES.widow, 'Widow Shoal', 'WS', 4),
    {
      objectClass: 'BOYISD',
      name: 'Hen Rock Lighted Buoy HR',
      place: afloat(LEDGES.hen.at, 2, 10),
      purpose: 4,
      attributes: { BOYSHP: 4, ...isolated, _navAidLabel: 'BR "HR"' },
      topmark: twoBalls,
      lights: [{ character: 'Fl', group: '(2)', seconds: 5, colour: 'white', miles: 4 }],
    },
    {
      objectClass: 'BCNISD',
      name: 'Cobbler Rock Beacon CR',
      place: afloat(LEDGES.cobbler.at, 0.3, 4),
      purpose: 5,
      attributes: { BCNSHP: 3, ...isolated, _navAidLabel: 'BR "CR"' },
      topmark: twoBalls,
    },
    {
      objectClass: 'BCNCAR',
      name: 'Anvil Ledge Beacon AL',
      place: afloat(ahead(LEDGES.anvil.at, 180, 60), 1, 6),
      purpose: 5,
      attributes: {
        BCNSHP: 3,
        CATCAM: 3,
        COLOUR: codes(6, 2),
        COLPAT: codes(1),
        _navAidLabel: 'S "AL"',
      },
      topmark: { shape: 14, colours: [COLOUR.black] },
    },
    {
      objectClass: 'BCNSAW',
      name: 'Tanner Cove Fairway Beacon TC',
      place: afloat([800, 2_150], 1.5, 15),
      purpose: 5,
      attributes: {
        BCNSHP: 1,
        COLOUR: codes(3, 1),
        COLPAT: codes(2),
        _navAidLabel: 'RW "TC"',
      },
      topmark: { shape: 3, colours: [COLOUR.red] },
    },
  ];
}

const TOWER = { CATLMK: codes(17), FUNCTN: codes(33), CONVIS: 1 };

function lighthouses(): Mark[] {
  const rock = ISLANDS.beaconRock.at;
  const widowFrom = bearing(LEDGES.widow.at, rock);
  const ferrierFrom = Math.round(bearing(ISLANDS.ferrier.at, rock));
  const main: Light = {
    character: 'Fl',
    group: '(2)',
    seconds: 15,
    colour: 'white',
    height: 31,
    miles: 19,
  };
  return [
    {
      objectClass: 'LNDMRK',
      name: 'Beacon Rock Light',
      place: ashore(rock, 5),
      purpose: 3,
      attributes: { ...TOWER, COLOUR: codes(1), HEIGHT: 27 },
      lights: [
        main,
        /** Ferrier Island stands before it. */
        {
          ...main,
          attributes: {
            SECTR1: ferrierFrom - 4,
            SECTR2: ferrierFrom + 4,
            LITVIS: codes(7),
          },
        },
        {
          character: 'F',
          colour: 'red',
          height: 18,
          miles: 10,
          attributes: {
            SECTR1: Math.round(widowFrom - 11),
            SECTR2: Math.round(widowFrom + 11),
            CATLIT: codes(10),
            _sectorArcExt: true,
          },
        },
      ],
      fog: { category: 10, group: '(2)', seconds: 30 },
    },
    {
      objectClass: 'LNDMRK',
      name: 'Penhallow Head Light',
      place: ashore([10_150, 8_700], 60),
      purpose: 2,
      attributes: { ...TOWER, COLOUR: codes(1, 3, 1), COLPAT: codes(1), HEIGHT: 38 },
      lights: [{ character: 'Fl', seconds: 10, colour: 'white', height: 52, miles: 24 }],
    },
    {
      objectClass: 'LNDMRK',
      name: 'Cape Tamsin Light',
      place: ashore([toX(-70.62), toY(42.66)], 250),
      purpose: 2,
      attributes: { ...TOWER, COLOUR: codes(1), HEIGHT: 30 },
      lights: [
        { character: 'LFl', seconds: 20, colour: 'white', height: 44, miles: 23, isTimed: true },
      ],
      fog: { category: 10, group: '(1)', seconds: 60 },
    },
    {
      objectClass: 'LNDMRK',
      name: 'Hook Spit Light',
      place: ashore([toX(-70.2), toY(42.06)], 150),
      purpose: 2,
      attributes: { ...TOWER, COLOUR: codes(1), HEIGHT: 21 },
      lights: [
        { character: 'Fl', group: '(3)', seconds: 20, colour: 'white', height: 33, miles: 20 },
      ],
    },
    {
      objectClass: 'BCNSPP',
      name: 'Garrison Island Light',
      place: ashore(ahead(ISLANDS.garrison.at, 190, 180), 8),
      purpose: 4,
      attributes: { BCNSHP: 3, CATSPM: codes(27), COLOUR: codes(1), CONVIS: 1 },
      lights: [{ character: 'Iso', seconds: 6, colour: 'white', height: 14, miles: 10 }],
    },
  ];
}

/** Two lights in line lead up the outer channel, the front one below the rear one. */
function leadingLights(): Mark[] {
  const board = { shape: 21, colours: [3, 1, 3], pattern: 2 };
  const structure = { BCNSHP: 4, CATSPM: codes(16), COLOUR: codes(1), CONVIS: 1 };
  const light = (category: number, height: number): Light => ({
    character: category === 12 ? 'Q' : 'Iso',
    seconds: category === 12 ? 1 : 6,
    colour: 'red',
    height,
    miles: 12,
    attributes: { CATLIT: codes(4, category), ORIENT: LEADING_COURSE },
  });
  return [
    {
      objectClass: 'BCNSPP',
      name: 'Wexcombe Channel Range Front Light',
      place: LEADING_FRONT,
      purpose: 4,
      attributes: { ...structure, _navAidLabel: 'Front range' },
      daymark: board,
      lights: [light(12, 11)],
    },
    {
      objectClass: 'BCNSPP',
      name: 'Wexcombe Channel Range Rear Light',
      place: LEADING_REAR,
      purpose: 4,
      attributes: { ...structure, _navAidLabel: 'Rear range' },
      daymark: board,
      lights: [light(13, 26)],
    },
  ];
}

/** Half the angle in which the sector light shows white: the width of the dredged channel. */
const WHITE_HALF_ANGLE = 1.5;

/** Seen from sea the red sector lies to starboard of the white one, the green to port. */
function sectorLight(): Mark {
  const from = Math.round(10 * (SECTOR_COURSE - WHITE_HALF_ANGLE)) / 10;
  const to = Math.round(10 * (SECTOR_COURSE + WHITE_HALF_ANGLE)) / 10;
  const sector = (
    colour: 'red' | 'white' | 'green',
    SECTR1: number,
    SECTR2: number,
    miles: number,
  ): Light => ({
    character: 'Oc',
    seconds: 5,
    colour,
    height: 17,
    miles,
    attributes: { SECTR1, SECTR2 },
  });
  return {
    objectClass: 'BCNSPP',
    name: 'City Wharf Directional Light',
    place: SECTOR_LIGHT,
    purpose: 4,
    attributes: { BCNSHP: 3, CATSPM: codes(16), COLOUR: codes(1) },
    lights: [
      sector('red', 252, from, 10),
      sector('white', from, to, 13),
      sector('green', to, 299, 10),
    ],
  };
}

function special(
  category: number,
  shape: number,
  name: string,
  place: Point,
  purpose: number,
  more: Partial<Mark> = {},
): Mark {
  const look = { BOYSHP: shape, CATSPM: codes(category), COLOUR: codes(COLOUR.yellow) };
  return {
    objectClass: 'BOYSPP',
    name,
    place: afloat(place, 2),
    purpose,
    ...more,
    attributes: { ...look, ...more.attributes },
  };
}

function otherMarks(): Mark[] {
  const yellow = (seconds: number, group?: string): Light => ({
    character: 'Fl',
    group,
    seconds,
    colour: 'yellow',
    miles: 4,
  });
  const orange = { COLOUR: codes(1, 11, 1), COLPAT: codes(1), INFORM: 'white/orange' };
  const cross = { shape: 7, colours: [COLOUR.yellow] };
  return [
    special(9, 7, 'Offshore Data Buoy ODAS', [44_000, 9_000], 2, { lights: [yellow(20, '(5)')] }),
    special(7, 2, 'Spoil Ground Buoy D', [17_300, -4_900], 4, { topmark: cross }),
    special(40, 1, 'Outer Anchorage Buoy A', [13_200, 5_700], 4, { lights: [yellow(4)] }),
    special(40, 1, 'Outer Anchorage Buoy B', [14_900, 7_300], 4),
    special(6, 2, 'Cable Landing Buoy C', [4_350, 1_250], 5),
    special(12, 3, 'Regatta Course Mark R1', [6_900, 2_600], 5, {
      attributes: { STATUS: codes(5), PERSTA: '--0501', PEREND: '--1015' },
    }),
    special(54, 4, 'Separation Zone Buoy S', [27_000, -5_200], 3, {
      topmark: cross,
      lights: [yellow(6, '(2)')],
    }),
    special(14, 6, 'Visitor Mooring V2', [1_380, 1_480], 5, { attributes: { COLOUR: codes(1) } }),
    special(24, 2, 'No Wake Buoy NW', [1_010, -1_640], 5, { attributes: orange }),
    {
      objectClass: 'BCNSPP',
      name: 'Speed Limit Board',
      place: afloat([-1_700, 520], 0.3, 5),
      purpose: 5,
      attributes: { BCNSHP: 1, CATSPM: codes(25), ...orange },
      daymark: { shape: 6, colours: [1, 11], pattern: 6 },
    },
    {
      objectClass: 'BOYINB',
      name: 'Tanker Mooring TM',
      place: afloat([13_900, 8_800], 15),
      purpose: 4,
      attributes: { BOYSHP: 7, CATINB: 2, COLOUR: codes(6) },
      lights: [yellow(15, '(4)')],
    },
    {
      objectClass: 'LITFLT',
      name: 'Corrie Bank Light Float',
      place: afloat([68_000, -12_000], 20, 500),
      purpose: 2,
      attributes: { COLOUR: codes(3, 1), COLPAT: codes(1) },
      lights: [
        { character: 'Fl', group: '(4)', seconds: 20, colour: 'white', height: 12, miles: 12 },
      ],
      racon: 'C',
    },
    {
      objectClass: 'LITVES',
      name: 'Marrowbone Shelf Lightship',
      place: afloat([150_000, -60_000], 30, 900),
      purpose: 1,
      attributes: { COLOUR: codes(3) },
      lights: [{ character: 'Fl', seconds: 5, colour: 'white', height: 16, miles: 16 }],
      fog: { category: 10, group: '(1)', seconds: 30 },
      racon: 'M',
    },
  ];
}

/** The track in the dredged channel is full, the line on to the lights only leads the eye. */
function chartLeadingLine(atlas: Atlas): void {
  const [outer, bend] = CHANNEL as [Point, Point, Point];
  const ORIENT = LEADING_COURSE;
  draw(atlas, 4, [
    ['RECTRC', along([outer, bend]), { CATTRK: 1, TRAFIC: 4, ORIENT }],
    ['NAVLNE', along([bend, LEADING_FRONT, LEADING_REAR]), { CATNAV: 3, ORIENT }],
  ]);
}

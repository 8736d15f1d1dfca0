/*
 * Lays down the fixed geometry of the harbour as constants: shores, islands, ledges, lights,
 * channels, quays and built-up areas. Most are plain coordinates, but the ship channel is reckoned
 * from the leading lights and the sector light, and the main dredged area is in turn built from
 * the channel. All of it is worked out once, from top to bottom, when the module loads, so a
 * constant must stand above those that use it. Moving the front light shifts the rear light, the
 * bend, the sector course and the dredged channel together, while coordinates typed in by hand
 * stay where they are.
 */
import { ahead, bearing, type Point } from './frame.ts';
import { band, box, type Outline, outline } from './shapes.ts';

/** The plan of the harbour, in metres east and north of its centre. */

/** Outlines of the waters; noise is added to their shores. */
export const BAY = outline([
  [60_000, 40_000],
  [16_000, 14_500],
  [12_300, 11_400],
  [10_400, 8_300],
  [9_300, 6_300],
  [7_900, 5_700],
  [6_900, 4_500],
  [6_300, 3_300],
  [5_400, 2_900],
  [4_600, 2_300],
  [4_100, 1_400],
  [3_750, 620],
  [2_900, 600],
  [2_900, -260],
  [3_750, -280],
  [4_200, -900],
  [4_500, -2_000],
  [5_300, -2_900],
  [6_300, -3_200],
  [7_300, -4_300],
  [8_700, -4_800],
  [9_900, -6_300],
  [12_600, -8_400],
  [17_000, -10_000],
  [60_000, -40_000],
]);

/**
 * Overlaps BAY in the narrows: this outline reaches east to x = 4,900, while BAY reaches west to x
 * = 2,900. Keep that overlap when moving either shore, or a strip between the two belongs to
 * neither.
 */
export const INNER_HARBOUR = outline([
  [4_900, 620],
  [3_700, 620],
  [3_050, 760],
  [2_500, 1_350],
  [1_700, 1_950],
  [700, 2_150],
  [-200, 1_900],
  [-900, 1_350],
  [-1_350, 700],
  [-1_500, 150],
  [-1_250, -500],
  [-700, -1_150],
  [100, -1_650],
  [1_000, -1_950],
  [1_900, -1_700],
  [2_500, -1_050],
  [3_000, -480],
  [3_700, -280],
  [4_900, -280],
]);

/**
 * A centre line with its half width at each point, so a value of 320 means water 640 m across.
 */
type Ribbon = readonly (readonly [x: number, y: number, halfWidth: number])[];

/**
 * Runs from the mouth upstream, and its first point lies inside INNER_HARBOUR so that the two
 * waters join. The Tarrant River Channel in DREDGED repeats the bends from x = -1,900 to -4,400 by
 * hand and ends at [-5,000, 1,148], six tenths of the way along the next reach. A bend moved here
 * must be moved there too.
 */
export const RIVER: Ribbon = [
  [-1_200, 200, 320],
  [-1_900, 330, 230],
  [-2_600, 420, 190],
  [-3_500, 200, 180],
  [-4_400, 620, 165],
  [-5_400, 1_500, 160],
  [-6_600, 1_500, 180],
  [-7_600, 850, 150],
  [-8_800, 950, 130],
  [-10_200, 1_800, 100],
  [-11_600, 1_700, 70],
];

/**
 * Each creek begins at its mouth, nearer to the harbour or bay shore than its own half width, so
 * that it opens into that water. The Saltbox Creek Channel in DREDGED shares the point [1,150,
 * -2,500] with the first creek.
 */
export const CREEKS: readonly Ribbon[] = [
  [
    [900, -1_900, 190],
    [1_150, -2_500, 130],
    [1_700, -3_000, 95],
    [1_550, -3_650, 50],
  ],
  [
    [900, 2_050, 280],
    [700, 2_650, 210],
    [1_050, 3_250, 110],
  ],
  [
    [5_100, -2_700, 260],
    [4_700, -3_500, 170],
    [5_050, -4_300, 80],
  ],
];

export interface Island {
  name: string;
  at: Point;
  long: number;
  wide: number;
  degreesTrue: number;
  top: number;
}

/**
 * Every entry also gets a name on the charts, since the name table takes in all values of this
 * object. Adding or removing one shifts the rows after the islands there, and with them the seeds
 * of the ledge names' areas.
 */
export const ISLANDS = {
  garrison: {
    name: 'Garrison Island',
    at: [6_350, 1_250],
    long: 520,
    wide: 290,
    degreesTrue: 60,
    top: 24,
  },
  halyard: {
    name: 'Halyard Island',
    at: [7_500, -2_250],
    long: 900,
    wide: 250,
    degreesTrue: 30,
    top: 17,
  },
  ferrier: {
    name: 'Ferrier Island',
    at: [9_100, -3_350],
    long: 350,
    wide: 210,
    degreesTrue: 100,
    top: 12,
  },
  pippin: {
    name: 'Pippin Island',
    at: [5_450, -1_450],
    long: 210,
    wide: 150,
    degreesTrue: 20,
    top: 9,
  },
  mill: { name: 'Mill Island', at: [1_750, -900], long: 230, wide: 130, degreesTrue: 140, top: 6 },
  sisterNorth: {
    name: 'North Sister',
    at: [9_800, 2_900],
    long: 150,
    wide: 100,
    degreesTrue: 40,
    top: 8,
  },
  sisterMiddle: {
    name: 'Middle Sister',
    at: [10_150, 2_550],
    long: 110,
    wide: 85,
    degreesTrue: 80,
    top: 6,
  },
  sisterSouth: {
    name: 'South Sister',
    at: [10_050, 2_120],
    long: 95,
    wide: 70,
    degreesTrue: 10,
    top: 5,
  },
  beaconRock: {
    name: 'Beacon Rock',
    at: [12_050, 450],
    long: 130,
    wide: 90,
    degreesTrue: 70,
    top: 9,
  },
} as const satisfies Record<string, Island>;

export interface Ledge {
  at: Point;
  radius: number;
  /** Height of the top above chart datum; negative under water. */
  top: number;
}

/**
 * Unlike islands, ledges carry no name here; the name table picks each one by its key, so a new
 * ledge stays unnamed until a row is added there. A top of 0.7 stands above chart datum, one of
 * -1.4 lies below it.
 */
export const LEDGES = {
  sawtooth: { at: [10_450, 700], radius: 230, top: 0.7 },
  anvil: { at: [8_500, 1_050], radius: 190, top: -1.4 },
  porpoise: { at: [5_150, 950], radius: 120, top: 0.4 },
  middleGround: { at: [12_900, -3_350], radius: 620, top: -3.6 },
  harrows: { at: [11_500, 3_800], radius: 300, top: 1.1 },
  widow: { at: [14_900, 1_900], radius: 330, top: -4.2 },
  cobbler: { at: [2_350, -420], radius: 100, top: -0.8 },
  hen: { at: [7_900, 3_500], radius: 210, top: -2.2 },
} as const satisfies Record<string, Ledge>;

/** The leading line into the harbour: its front and rear light, and the course from seaward. */
export const LEADING_COURSE = 286;
export const LEADING_FRONT: Point = [3_560, 880];
/**
 * Lies 560 m beyond the front light on the same course, so a ship steering 286 on the line sees
 * the two lights one above the other.
 */
export const LEADING_REAR: Point = ahead(LEADING_FRONT, LEADING_COURSE, 560);

/** A light with three sectors on the city front shows the way from the bend through the narrows. */
export const SECTOR_LIGHT: Point = [-1_320, 600];

/**
 * The turning point, 3,700 m to seaward of the front light. Adding 180 reverses the course: 286 +
 * 180 = 466, the same direction as 106. CHANNEL and SECTOR_COURSE both use this point, so the
 * outer leg ends exactly where the inner one begins.
 */
const BEND = ahead(LEADING_FRONT, LEADING_COURSE + 180, 3_700);
/**
 * Derived rather than typed in, so the inner leg still points at the sector light when either end
 * moves.
 */
export const SECTOR_COURSE = bearing(BEND, SECTOR_LIGHT);

/** Bends of the ship channel from seaward. */
export const CHANNEL: readonly Point[] = [
  ahead(LEADING_FRONT, LEADING_COURSE + 180, 10_700),
  BEND,
  ahead(SECTOR_LIGHT, SECTOR_COURSE + 180, 2_830),
];
/**
 * Also sets the Main Ship Channel in DREDGED, which is a band of this width value along CHANNEL.
 */
export const CHANNEL_WIDTH = 270;

export interface DredgedArea {
  /**
   * Neighbouring shapes should overlap rather than just touch. The river channel starts at x =
   * -1,100, 30 m inside the basin's edge at -1,130, so no undredged gap is left; the basin is
   * listed first, so its 10.7 m holds there.
   */
  shape: Outline;
  /**
   * Positive downwards, the other way round from the top of a ledge.
   */
  metres: number;
  name: string;
}

/** Where two overlap, the first one counts. */
export const DREDGED: readonly DredgedArea[] = [
  {
    shape: outline([
      [1_648, 190],
      [1_648, 480],
      [900, 680],
      [560, 1_010],
      [420, 1_560],
      [150, 1_780],
      [-750, 1_500],
      [-1_330, 660],
      [-1_130, 330],
      [-1_130, 60],
      [-1_050, -420],
      [120, -1_330],
      [330, -1_110],
      [40, -560],
      [420, -80],
    ]),
    metres: 10.7,
    name: 'Inner Harbor Basin',
  },
  {
    shape: outline(band(CHANNEL, CHANNEL_WIDTH)),
    metres: 12.2,
    name: 'Main Ship Channel',
  },
  {
    shape: outline(
      band(
        [
          [-1_100, 205],
          [-1_900, 330],
          [-2_600, 420],
          [-3_500, 200],
          [-4_400, 620],
          [-5_000, 1_148],
        ],
        75,
      ),
    ),
    metres: 4.6,
    name: 'Tarrant River Channel',
  },
  {
    shape: outline(
      band(
        [
          [700, -900],
          [860, -1_500],
          [920, -1_950],
          [1_150, -2_500],
        ],
        55,
      ),
    ),
    metres: 2.4,
    name: 'Saltbox Creek Channel',
  },
];

/** Bulkheads and piers: straight edges, filled land. Each list begins at a corner. */
const CITY_FRONT: readonly Point[] = [
  [-1_300, 560],
  [-700, 1_360],
  [80, 1_800],
  [330, 2_150],
];
/**
 * t is the share of the way along the first stretch of CITY_FRONT, which runs 600 m east and 800 m
 * north from [-1,300, 560]. The shift of 72 and -54 moves the place 90 m out at right angles to
 * the quay, in the direction 126.9. The first pier gets [-1,156, 602], 240 and 52. These numbers
 * repeat the corners of CITY_FRONT, so both must change together.
 */
const CITY_PIERS = [0.12, 0.27, 0.42, 0.57, 0.72, 0.87].map((t, i) =>
  box([-1_300 + 600 * t + 72, 560 + 800 * t - 54], 126.9, 240 + (i % 3) * 30, i % 2 ? 38 : 52),
);
/**
 * The same for the second stretch, from [-700, 1,360] to [80, 1,800]: a shift of 45 and -78 is
 * again about 90 m outwards, in the direction 150. The first pier gets [-499, 1,370].
 */
const NORTH_PIERS = [0.2, 0.45, 0.7].map((t, i) =>
  box([-700 + 780 * t + 45, 1_360 + 440 * t - 78], 150, 230 + i * 25, 55),
);

/**
 * CITY_FRONT is only the open waterline; the three corners added after it lie inland and close it
 * into an area of filled land.
 */
export const QUAYS: readonly Outline[] = [
  outline([...CITY_FRONT, [-200, 2_700], [-1_500, 2_100], [-1_900, 700]]),
  ...CITY_PIERS.map(outline),
  ...NORTH_PIERS.map(outline),
  /** Container terminal. */
  outline([
    [-1_030, -380],
    [80, -1_245],
    [-60, -1_430],
    [120, -1_800],
    [-900, -1_750],
    [-1_500, -900],
  ]),
  /** Shipyard on the east side, with the slot of its dry dock. */
  outline([
    [2_150, 1_270],
    [2_300, 1_090],
    [2_420, 1_190],
    [2_290, 1_350],
    [2_318, 1_373],
    [2_447, 1_212],
    [2_900, 1_500],
    [2_500, 1_950],
  ]),
  /** Tanker jetty. */
  outline(box([2_589, 757], 40, 620, 16)),
  outline(box([2_390, 520], 310, 190, 22)),
  /** Breakwater before the marina. */
  outline(
    band(
      [
        [330, -1_700],
        [470, -1_480],
        [690, -1_440],
      ],
      16,
    ),
  ),
];

/** A lagoon that nobody has sounded. */
export const UNSURVEYED = outline([
  [13_000, -9_850],
  [15_300, -9_850],
  [15_300, -13_300],
  [13_000, -13_300],
]);

/**
 * Used as the areas of the town names. The first three corners of the city lie within 30 m behind
 * the bulkhead of CITY_FRONT, so a change to that front calls for one here.
 */
export const TOWNS = {
  city: outline([
    [-1_240, 660],
    [-700, 1_380],
    [60, 1_820],
    [420, 2_260],
    [-150, 2_850],
    [-1_150, 3_000],
    [-2_150, 2_250],
    [-2_550, 1_350],
    [-2_050, 690],
  ]),
  southside: outline([
    [-950, -420],
    [60, -1_240],
    [-90, -1_440],
    [-10, -1_780],
    [-900, -2_450],
    [-2_100, -2_200],
    [-2_350, -1_100],
    [-1_700, -320],
  ]),
  narrowsgate: outline([
    [2_550, 1_650],
    [3_050, 1_250],
    [3_900, 1_350],
    [4_050, 2_250],
    [3_100, 2_700],
    [2_450, 2_350],
  ]),
} as const;

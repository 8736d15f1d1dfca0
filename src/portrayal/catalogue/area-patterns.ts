/** One pattern of small symbols that fills a chart area. Lengths in units are 0.01 mm. */
export interface AreaPatternEntry {
  /**
   * The bare name, without the AP: prefix of image ids. It becomes the key in AREA_PATTERNS, so it
   * has to be unique.
   */
  name: string;
  /**
   * Plain prose about the meaning; the tile size does not depend on it.
   */
  description: string;
  /** A colour token, or a colour letter and a token, as the symbol's definition has it. */
  colorToken: string;
  /** The symbol's ink; 0 where it is a single stroke in the other direction. */
  inkUnits: { w: number; h: number };
  /** The side of the square artwork tile, which leaves one unit free around the ink. */
  viewBox: number;
  /** The side of a tile in pixels at which the ink has its true size. */
  tileNominalPx: number;
  /** The nearest and farthest that the symbols may stand; 0 and 0 where nothing is said. */
  distanceUnits: { min: number; max: number };
  /** Staggered or in straight rows. */
  filltype: 'S' | 'L';
}

/**
 * With units of 0.01 mm, one pixel stands for 0.32 mm. Each nominal tile size is divided by this,
 * so changing it rescales all the patterns together: ink of 790 units is 24.6875 pixels now and
 * would be twice that at 16.
 */
const UNITS_PER_PIXEL = 32;

/**
 * The definitions as written by hand, without the tile side, which the type leaves out so that it
 * can only come from the calculation below. Keep the entries sorted by name, since the map takes
 * over their order and the tests compare it with a sorted copy. One ink side may be 0, as in
 * OVERSC01 and PRTSUR01, because the larger side sets the scale; with both at 0 the tile would
 * shrink to nothing.
 */
const ENTRIES: readonly Omit<AreaPatternEntry, 'tileNominalPx'>[] = [
  {
    name: 'AIRARE02',
    description: 'pattern of symbols for an airport area',
    colorToken: 'ALANDF',
    inkUnits: { w: 618, h: 528 },
    viewBox: 28,
    distanceUnits: { min: 2000, max: 10000 },
    filltype: 'S',
  },
  {
    name: 'DIAMOND1',
    description: 'area of depth less than the safety contour',
    colorToken: 'DEPCN',
    inkUnits: { w: 2250, h: 4313 },
    viewBox: 32,
    distanceUnits: { min: 0, max: 0 },
    filltype: 'L',
  },
  {
    name: 'DQUALA11',
    description: 'pattern of symbols for a chart of 5m accuracy with full seafloor coverage',
    colorToken: 'ACHGRD',
    inkUnits: { w: 1697, h: 1184 },
    viewBox: 32,
    distanceUnits: { min: 1400, max: 10000 },
    filltype: 'S',
  },
  {
    name: 'DQUALA21',
    description: 'pattern of symbols for a chart with 20m accuracy with full seafloor coverage',
    colorToken: 'ACHGRD',
    inkUnits: { w: 1697, h: 1184 },
    viewBox: 32,
    distanceUnits: { min: 1400, max: 10000 },
    filltype: 'S',
  },
  {
    name: 'DQUALB01',
    description:
      'pattern of symbols for a chart with 50m accuracy from standard survey based on lines of continuous soundings',
    colorToken: 'ACHGRD',
    inkUnits: { w: 1697, h: 1184 },
    viewBox: 32,
    distanceUnits: { min: 1400, max: 10000 },
    filltype: 'S',
  },
  {
    name: 'DQUALC01',
    description: 'pattern of symbols for a low accuracy or incomplete chart',
    colorToken: 'ACHGRD',
    inkUnits: { w: 1604, h: 430 },
    viewBox: 32,
    distanceUnits: { min: 1600, max: 10000 },
    filltype: 'S',
  },
  {
    name: 'DQUALD01',
    description: 'pattern of symbols for an unreliable chart',
    colorToken: 'ACHGRD',
    inkUnits: { w: 1604, h: 430 },
    viewBox: 32,
    distanceUnits: { min: 1600, max: 10000 },
    filltype: 'S',
  },
  {
    name: 'DQUALU01',
    description: 'pattern of symbols for a chart with quality not assessed',
    colorToken: 'ACHGRD',
    inkUnits: { w: 1604, h: 430 },
    viewBox: 32,
    distanceUnits: { min: 1600, max: 10000 },
    filltype: 'S',
  },
  {
    name: 'FOULAR11',
    description: 'foul area, not safe for navigation',
    colorToken: 'ACHGRD',
    inkUnits: { w: 570, h: 684 },
    viewBox: 28,
    distanceUnits: { min: 150, max: 10000 },
    filltype: 'L',
  },
  {
    name: 'FSHFAC03',
    description: 'pattern of symbols for an area with fishing stakes',
    colorToken: 'ACHGRD',
    inkUnits: { w: 604, h: 151 },
    viewBox: 28,
    distanceUnits: { min: 2000, max: 10000 },
    filltype: 'S',
  },
  {
    name: 'FSHFAC04',
    description: 'pattern of symbols for an area with fish traps, fish weirs, tunny nets',
    colorToken: 'ACHGRD',
    inkUnits: { w: 511, h: 438 },
    viewBox: 24,
    distanceUnits: { min: 100, max: 200 },
    filltype: 'S',
  },
  {
    name: 'FSHHAV02',
    description: 'pattern of symbols for a fish haven',
    colorToken: 'ECHGRD',
    inkUnits: { w: 790, h: 320 },
    viewBox: 32,
    distanceUnits: { min: 100, max: 200 },
    filltype: 'S',
  },
  {
    name: 'ICEARE04',
    description: 'continuous pattern for an ice area (glacier, etc.)',
    colorToken: 'ECHGRD',
    inkUnits: { w: 1434, h: 1331 },
    viewBox: 32,
    distanceUnits: { min: 0, max: 0 },
    filltype: 'L',
  },
  {
    name: 'MARCUL02',
    description: 'pattern of symbols for a marine farm',
    colorToken: 'ACHGRD',
    inkUnits: { w: 705, h: 403 },
    viewBox: 32,
    distanceUnits: { min: 2000, max: 10000 },
    filltype: 'S',
  },
  {
    name: 'MARSHES1',
    description: 'pattern of symbols for a marsh',
    colorToken: 'ACHBRN',
    inkUnits: { w: 400, h: 393 },
    viewBox: 16,
    distanceUnits: { min: 1500, max: 15000 },
    filltype: 'S',
  },
  {
    name: 'NODATA03',
    description: 'area of no chart data',
    colorToken: 'ACHGRD',
    inkUnits: { w: 602, h: 396 },
    viewBox: 28,
    distanceUnits: { min: 100, max: 10000 },
    filltype: 'S',
  },
  {
    name: 'OVERSC01',
    description:
      'overscale part of a display containing data from more than one navigation purpose',
    colorToken: 'ACHGRD',
    inkUnits: { w: 0, h: 400 },
    viewBox: 16,
    distanceUnits: { min: 0, max: 10000 },
    filltype: 'L',
  },
  {
    name: 'PRTSUR01',
    description: 'incompletely surveyed area',
    colorToken: 'ACHGRD',
    inkUnits: { w: 201, h: 0 },
    viewBox: 16,
    distanceUnits: { min: 1000, max: 10000 },
    filltype: 'S',
  },
  {
    name: 'QUESMRK1',
    description:
      'pattern of symbols for an area which is not sufficiently described to be symbolized, or for which no symbol exists in the symbol library',
    colorToken: 'ACHMGD',
    inkUnits: { w: 220, h: 443 },
    viewBox: 20,
    distanceUnits: { min: 2000, max: 10000 },
    filltype: 'S',
  },
  {
    name: 'RCKLDG01',
    description: 'rock or coral drying ledges',
    colorToken: 'ALANDF',
    inkUnits: { w: 1541, h: 1332 },
    viewBox: 32,
    distanceUnits: { min: 0, max: 0 },
    filltype: 'L',
  },
  {
    name: 'SNDWAV01',
    description: 'pattern of symbols for sand waves',
    colorToken: 'ACHGRD',
    inkUnits: { w: 1179, h: 179 },
    viewBox: 32,
    distanceUnits: { min: 2000, max: 10000 },
    filltype: 'S',
  },
  {
    name: 'TSSJCT02',
    description: 'precautionary area or a traffic separation scheme crossing or roundabout',
    colorToken: 'UTRFCF',
    inkUnits: { w: 500, h: 500 },
    viewBox: 20,
    distanceUnits: { min: 0, max: 0 },
    filltype: 'L',
  },
  {
    name: 'VEGATN03',
    description: 'pattern of symbols for wooded areas',
    colorToken: 'ALANDF',
    inkUnits: { w: 362, h: 399 },
    viewBox: 16,
    distanceUnits: { min: 1000, max: 10000 },
    filltype: 'S',
  },
  {
    name: 'VEGATN04',
    description: 'pattern of symbols for mangroves',
    colorToken: 'ALANDF',
    inkUnits: { w: 400, h: 300 },
    viewBox: 16,
    distanceUnits: { min: 1000, max: 10000 },
    filltype: 'S',
  },
];

/**
 * Built once when the module loads, so the constants it reads must stand above it, while tileSide
 * can follow because function declarations are hoisted. If two entries shared a name, the later
 * one would silently replace the earlier. The spread copies only the top level: inkUnits and
 * distanceUnits remain the same objects as in ENTRIES. Looking up an unknown name gives undefined,
 * which areaPatternPixelSize turns into null.
 */
export const AREA_PATTERNS: ReadonlyMap<string, AreaPatternEntry> = new Map(
  ENTRIES.map((entry) => [entry.name, { ...entry, tileNominalPx: tileSide(entry) }]),
);

/**
 * Scales the tile so that the ink inside it comes out at true size. The tile has to be larger than
 * the ink because the artwork keeps a free edge around it.
 */
function tileSide({ inkUnits, viewBox }: Omit<AreaPatternEntry, 'tileNominalPx'>): number {
  // The larger side counts because the tile is square and the ink has to fit both ways. FSHHAV02
  // has 790 by 320 units, so 790 / 32 = 24.6875 pixels; its height plays no part.
  const inkPx = Math.max(inkUnits.w, inkUnits.h) / UNITS_PER_PIXEL;
  // One free unit on each side leaves viewBox - 2 units for the ink, so viewBox must be greater
  // than 2. For FSHHAV02, 24.6875 × 32 / 30 = 26.333333 after rounding. toFixed returns text, and
  // Number makes it numeric again. The image size is doubled from this rounded value, which is why
  // DIAMOND1 goes from 143.766667 to 287.533334 and not to a figure ending in 333.
  return Number(((inkPx * viewBox) / (viewBox - 2)).toFixed(6));
}

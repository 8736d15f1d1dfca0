/*
 * Holds the table of complex line styles and works out their sizes on screen and as pictures. Each
 * row gives a period and a height in chart units; entry derives the pixel sizes from them as the
 * module loads, and the map files the result under the style's name. Paint code then takes the
 * line width from here, so picture size and line width cannot drift apart as long as both come
 * from the same entry.
 */
import type { ColourToken } from './colour-tables.ts';

/** One complex line: a picture repeated along a chart line. Lengths in units are 0.01 mm. */
export interface LineStyleEntry {
  /**
   * Also the key in LINE_STYLES, and after the prefix "LC:" the id of the picture, so renaming a
   * style changes both.
   */
  name: string;
  /**
   * Some rows only point to another style, as RCRTCL11 does to RCRTCL01.
   */
  description: string;
  /**
   * A token and not a colour: its hex value depends on the colour table in use.
   */
  colorToken: ColourToken;
  /** One repetition along the line. */
  periodUnits: number;
  /** The extent across the line. */
  heightUnits: number;
  /** The size of the picture, in its own pixels. */
  rasterW: number;
  /**
   * Always a whole number, as is rasterW; the rounding is why lineWidthPx is derived from the two.
   */
  rasterH: number;
  /** The line width on screen at which the picture repeats every `periodPx`. */
  lineWidthPx: number;
  /**
   * Kept unrounded, so it may be a fraction such as 94.6875.
   */
  periodPx: number;
}

/**
 * With units of 0.01 mm, one screen pixel stands for 0.32 mm.
 */
const UNITS_PER_SCREEN_PIXEL = 32;
/**
 * A quarter of the units per screen pixel, so the picture has about four times the screen
 * resolution each way: 304 units are 9.5 px on screen and 38 in the picture.
 */
const UNITS_PER_RASTER_PIXEL = 8;

/**
 * Built once at load, so the two scales above must be initialised before it. Rows are kept in
 * order of name, which the tests check, and a repeated name would replace the earlier row without
 * an error.
 */
export const LINE_STYLES: ReadonlyMap<string, LineStyleEntry> = new Map(
  [
    entry('ACHARE51', 'CHMGD', 3030, 536, 'anchorage area boundary'),
    entry(
      'ACHRES51',
      'CHMGD',
      2729,
      542,
      'boundary of an area with anchoring prohibited or restricted',
    ),
    entry('ADMARE01', 'CHGRD', 304, 368, 'jurisdiction boundary'),
    entry('CBLARE51', 'CHMGD', 2739, 638, 'submarine cable area boundary'),
    entry('CBLSUB06', 'CHMGD', 2293, 584, 'submarine cable'),
    entry('CHCRDEL1', 'CHCOR', 799, 842, 'line deleted by a manual update'),
    entry('CHCRID01', 'CHCOR', 300, 336, 'line changed by a manual update'),
    entry('CTNARE51', 'CHMGD', 3030, 688, 'boundary of an area with a specific caution'),
    entry('CTYARE51', 'CHMGD', 600, 360, 'boundary of an area to be navigated with caution'),
    entry('DWLDEF01', 'TRFCD', 2550, 638, 'deep-water route centreline, direction not given'),
    entry(
      'DWRTCL05',
      'TRFCD',
      2550,
      638,
      'two-way deep-water route centreline, not on fixed marks',
    ),
    entry('DWRTCL06', 'TRFCD', 2550, 638, 'two-way deep-water route centreline, on fixed marks'),
    entry(
      'DWRTCL07',
      'TRFCD',
      1860,
      656,
      'one-way deep-water route centreline, not on fixed marks',
    ),
    entry('DWRTCL08', 'TRFCD', 1860, 656, 'one-way deep-water route centreline, on fixed marks'),
    entry('DWRUTE51', 'TRFCD', 3030, 476, 'deep-water route boundary'),
    entry(
      'ENTRES51',
      'CHMGD',
      2729,
      618,
      'boundary of an area with entry prohibited or restricted',
    ),
    entry('ERBLNA01', 'NINFO', 2204, 74, 'electronic bearing line, dashed'),
    entry('ERBLNB01', 'NINFO', 1407, 70, 'electronic bearing line, dash-dot'),
    entry('ESSARE01', 'CHMGD', 304, 368, 'ESSA or PSSA boundary'),
    entry('FERYRT01', 'CHMGD', 1999, 194, 'ferry route'),
    entry('FERYRT02', 'CHBLK', 1999, 194, 'cable ferry route'),
    entry('FSHFAC02', 'CHGRD', 202, 338, 'fishing stakes'),
    entry(
      'FSHRES51',
      'CHMGD',
      2691,
      556,
      'boundary of an area with trawling or fishing prohibited or restricted',
    ),
    entry('HODATA01', 'CHGRD', 601, 634, 'end of hydrographic office data'),
    entry('LOWACC01', 'DEPSC', 130, 118, 'safety contour of low positional accuracy'),
    entry('LOWACC11', 'DEPCN', 130, 118, 'depth contour of low positional accuracy'),
    entry(
      'LOWACC21',
      'CSTLN',
      130,
      118,
      'coastline or shoreline construction of low positional accuracy',
    ),
    entry('LOWACC31', 'CHGRD', 130, 118, 'area of wrecks or obstructions of low accuracy'),
    entry('LOWACC41', 'CHBLK', 130, 118, 'danger line of low accuracy around a foul area'),
    entry('MARSYS51', 'CHGRD', 2558, 356, 'boundary between IALA-A and IALA-B buoyage'),
    entry(
      'NAVARE51',
      'CHGRD',
      600,
      360,
      'boundary of a navigation feature (fairway, magnetic anomaly)',
    ),
    entry('PIPARE51', 'CHMGD', 3030, 408, 'pipeline area boundary, dangerous contents'),
    entry('PIPARE61', 'CHGRD', 3030, 408, 'pipeline area boundary, non-dangerous contents'),
    entry('PIPSOL05', 'CHMGD', 589, 222, 'oil or gas pipeline, submerged or on land'),
    entry('PIPSOL06', 'CHGRD', 512, 146, 'water pipeline, sewer'),
    entry('PRCARE51', 'CHMGD', 2869, 568, 'precautionary area boundary'),
    entry('QUESMRK1', 'CHMGD', 1456, 574, 'object that cannot be symbolised from its description'),
    entry(
      'RCRDEF01',
      'TRFCD',
      2323,
      574,
      'regulated recommended route centreline, details not given',
    ),
    entry(
      'RCRTCL01',
      'TRFCD',
      2305,
      556,
      'regulated recommended route centreline, two-way, not on fixed marks',
    ),
    entry(
      'RCRTCL02',
      'TRFCD',
      2305,
      554,
      'regulated recommended route centreline, one-way, not on fixed marks',
    ),
    entry(
      'RCRTCL03',
      'TRFCD',
      2305,
      556,
      'regulated recommended route centreline, two-way, on fixed marks',
    ),
    entry(
      'RCRTCL04',
      'TRFCD',
      2305,
      554,
      'regulated recommended route centreline, one-way, on fixed marks',
    ),
    entry('RCRTCL11', 'TRFCD', 2305, 556, 'as RCRTCL01'),
    entry('RCRTCL12', 'TRFCD', 2305, 554, 'as RCRTCL02'),
    entry('RCRTCL13', 'TRFCD', 2305, 556, 'as RCRTCL03'),
    entry('RCRTCL14', 'TRFCD', 2305, 554, 'as RCRTCL04'),
    entry('RECDEF02', 'CHGRD', 2220, 504, 'recommended track (not regulated), direction not given'),
    entry(
      'RECTRC09',
      'CHGRD',
      2220,
      342,
      'recommended track (not regulated), two-way, not on fixed marks',
    ),
    entry(
      'RECTRC10',
      'CHGRD',
      2013,
      342,
      'recommended track (not regulated), two-way, on fixed marks',
    ),
    entry(
      'RECTRC11',
      'CHGRD',
      1526,
      342,
      'recommended track (not regulated), one-way, not on fixed marks',
    ),
    entry(
      'RECTRC12',
      'CHGRD',
      1526,
      342,
      'recommended track (not regulated), one-way, on fixed marks',
    ),
    entry('RESARE51', 'CHMGD', 300, 332, 'restricted area boundary'),
    entry(
      'SCLBDY51',
      'CHGRF',
      610,
      518,
      'chart scale boundary (double line on the larger-scale side)',
    ),
    entry('TIDINF51', 'CHGRD', 3276, 380, 'boundary of an area with tidal information'),
    entry('UNITFTH1', 'CHGRD', 1109, 896, 'depth-unit change line, fathoms side'),
    entry('UNITMTR1', 'CHGRD', 1109, 926, 'depth-unit change line, metres side'),
  ].map((style) => [style.name, style]),
);

/**
 * Derives the pixel sizes of one style from its period and height. Both lengths must be positive,
 * and a period under 4 units would round to a picture of width 0, by which the line width is then
 * divided. The shortest period in the table, 130 units, gives 16 raster pixels.
 */
function entry(
  name: string,
  colorToken: ColourToken,
  periodUnits: number,
  heightUnits: number,
  description: string,
): LineStyleEntry {
  const periodPx = periodUnits / UNITS_PER_SCREEN_PIXEL;
  // Halves round up: the 300 units of RESARE51 are 37.5 raster pixels and become 38.
  const rasterW = Math.round(periodUnits / UNITS_PER_RASTER_PIXEL);
  const rasterH = Math.round(heightUnits / UNITS_PER_RASTER_PIXEL);
  // The renderer scales the picture until its height fills the line width, so one repetition is
  // rasterW * lineWidthPx / rasterH long; this solves that for periodPx. Using the rounded raster
  // size keeps the period exact: RESARE51 gets 9.375 * 42 / 38 = 10.361842, where its plain
  // height, 332 / 32 = 10.375, would stretch the repetition a little. toFixed returns text, and
  // Number turns it back and drops trailing zeros.
  const lineWidthPx = Number(((periodPx * rasterH) / rasterW).toFixed(6));
  return {
    name,
    description,
    colorToken,
    periodUnits,
    heightUnits,
    rasterW,
    rasterH,
    lineWidthPx,
    periodPx,
  };
}

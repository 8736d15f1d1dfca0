/*
 * Builds the SVG text of every area pattern once, when the module loads. Most entries go through
 * `tile`, which scales shapes to the size that the catalogue gives, centres them and strokes them
 * with a light or a heavy pen. Patterns whose lines must meet those of the next tile, and the
 * empty one, go straight to `svg` with a fixed size, because a free margin would break the lines.
 * The constants have to stand above the table, since filling it already reads them.
 */
import { AREA_PATTERNS } from '../catalogue/area-patterns.ts';
import type { ColourToken } from '../catalogue/colour-tables.ts';
import { circle, path, type Shape } from './drawing.ts';
import type { Placing } from './path-geometry.ts';

/** Pens in units of the tile. */
const LIGHT = 0.8;
/**
 * For the few patterns made of short strokes, and for the dot of QUESMRK1, a stroke of 0.01 mm
 * that only its round ends make visible.
 */
const HEAVY = 1.2;

/** The colours that differ from the catalogue's. */
const TOKENS: Readonly<Record<string, ColourToken>> = { DIAMOND1: 'CHBLK' };

/** Units that stay free around a drawing. */
const MARGIN = 1;

/**
 * One repetition of every area pattern, by its name. The author gives shapes in millimetres, x to
 * the right and y down; the tile takes its size from the catalogue and leaves one unit free around
 * the drawing.
 */
export const AREA_PATTERN_SVGS: Readonly<Record<string, string>> = {
  AIRARE02: tile('AIRARE02', [
    path(
      'M3.09 0Q3.6 0.7 3.6 1.5V1.9L6.18 3.3V3.95L3.6 3.25L3.5 4.3L4.4 4.95V5.28L3.09 5L1.78 5.28V4.95L2.68 4.3L2.58 3.25L0 3.95V3.3L2.58 1.9V1.5Q2.58 0.7 3.09 0Z',
    ),
  ]),
  CBLARE01: hatch('CHMGD'),
  DIAMOND1: tile('DIAMOND1', [path('M11.25 0L22.5 21.565L11.25 43.13L0 21.565Z')]),
  DQUALA11: tile('DQUALA11', [triangle(), ...stars([4.2, 8.485, 12.77], [6.35, 10.62], [8.485])]),
  DQUALA21: tile('DQUALA21', [triangle(), ...stars([4.2, 8.485, 12.77], [6.35, 10.62])]),
  DQUALB01: tile('DQUALB01', [triangle(), ...stars([4.2, 8.485, 12.77], [8.485])]),
  DQUALC01: tile('DQUALC01', [lozenge(), ...[3.4, 8.02, 12.64].map((x) => star(x, 2.15))]),
  DQUALD01: tile('DQUALD01', [lozenge(), ...[5, 11.04].map((x) => star(x, 2.15))]),
  DQUALU01: tile('DQUALU01', [lozenge(), path('M7.1 0.95V2.4A0.92 0.92 0 0 0 8.94 2.4V0.95')]),
  // Dredged areas show no pattern.
  DRGARE01: svg(16, []),
  FOULAR11: tile('FOULAR11', [cross(0, 0), cross(3.68, 3.68)]),
  FSHFAC03: tile('FSHFAC03', [path('M0 0V1.51H6.04V0M1.51 0V1.51M3.02 0V1.51M4.53 0V1.51')]),
  FSHFAC04: tile('FSHFAC04', [path('M0 2.1H5.11V4.38H0ZM2.9 2.1L0.8 0')]),
  FSHHAV02: tile('FSHHAV02', [
    path('M0 0.2Q0.7 1.6 0 3C2 2.7 2.6 0 5 0C6.3 0 7.2 0.8 7.9 1.6C7.2 2.4 6.3 3.2 5 3.2'),
    path('M0 0.2C2 0.5 2.6 3.2 5 3.2M5.9 0.3Q5.2 1.6 5.9 2.9'),
  ]),
  ICEARE04: tile('ICEARE04', [
    path(
      'M0 1.7L1.6 0.4M3.2 0L3.7 1.9M5.8 1.3L7.8 0.6M9.3 0.2L10.7 1.6M12.5 1.9L13.2 0M1.1 4.9L2.7 3.4M4.3 3.5L6.3 4.2M8.4 3L8.7 5M10.9 4.4L12.8 3.6M0.2 6.5L0.9 8.4M3.2 7.4L4.8 6.1M6.6 6.4L8.3 7.5M10 7.9L10.5 6M12.4 6.2L14.34 6.9M2.4 10.9L3 9M4.9 9.3L6.7 10.2M8.8 10.6L10.3 9.3M12.2 9L13.1 10.8M0.1 12.1L2 12.8M4.3 13.31L5.8 12M7.9 12.2L8.5 13.31M11 13L12.9 12.5',
    ),
  ]),
  MARCUL02: tile('MARCUL02', [
    path('M0 1V0H7.05V1M0 3.03V4.03H7.05V3.03M1.76 0V0.6M3.52 0V0.6M5.28 0V0.6'),
    path('M1.76 4.03V3.43M3.52 4.03V3.43M5.28 4.03V3.43'),
    path(
      'M1.2 1.3C2 1.6 2.6 2.95 4 2.95Q5.1 2.95 5.9 2.015Q5.1 1.08 4 1.08C2.6 1.08 2 2.4 1.2 2.73',
    ),
  ]),
  MARSHES1: tile(
    'MARSHES1',
    [],
    [path('M0.9 3.93H3.1M2 3.2V0M1.5 3.2L1 1.1M2.5 3.2L3 1.1M1 3.2L0 2.1M3 3.2L4 2.1')],
  ),
  // Two dashes in one stroke of the pen, so that tiles show staggered rows.
  NODATA03: tile('NODATA03', [], [path('M0 0H2.78M3.24 3.24H6.02')]),
  // Upright lines that run on from tile to tile.
  OVERSC01: svg(16, [`<path d="M8 0V16" fill="none" stroke="CHGRD" stroke-width="${LIGHT}"/>`]),
  PIPARE01: hatch('PIPLN'),
  PRTSUR01: tile('PRTSUR01', [], [path('M0 0H2.01')]),
  QUESMRK1: tile(
    'QUESMRK1',
    [path('M0 1.1C0 0.4 0.45 0 1.1 0C1.75 0 2.2 0.45 2.2 1.1C2.2 1.9 1.1 2.1 1.1 3.2')],
    [path('M1.1 4.42V4.43')],
  ),
  RCKLDG01: tile('RCKLDG01', [
    path(
      'M1.5 1L0.1 1.1L1 0M3.8 0L4.7 1.1L3.2 0.9M7.2 0L7.7 1.3L6.4 0.6M10 0.9L11 0L11.1 1.3M14.1 0L14 1.5L13 0.4M2.2 5.4L0.8 5.2L2 4.3M4.9 5.7L4.6 4.2L5.8 5.1M8.4 5.6L7.4 4.5L8.8 4.5M11.9 5.4L10.7 4.6L12.1 4.3M15.4 4.6L14.4 5.4L14.7 3.9M0.1 8.4L1.5 9L0.1 9.6M3.4 9.4L4.2 8.2L4.6 9.6M8.3 8.9L7.1 9.7L7.4 8.3M10.2 9.5L10.6 8.1L11.3 9.4M14.5 8.2L13.7 9.5L13.3 8.1M0.8 13.1L2.2 12.7L1.5 13.3M5.8 13.3L4.4 13.2L5.8 12.6M7.4 12.7L8.9 13.1L7.6 13.3M12 13.3L11.1 12.7L12.5 12.7M14.2 13.3L15 12.4L15.4 13.3',
    ),
  ]),
  SNDWAV01: tile('SNDWAV01', [
    path(
      'M0 1.79H1C1.9 1.79 1.5 0 2.1 0C2.7 0 2.3 1.79 3.2 1.79H4.8C5.7 1.79 5.3 0 5.895 0C6.5 0 6.1 1.79 7 1.79H8.6C9.5 1.79 9.1 0 9.7 0C10.3 0 9.9 1.79 10.8 1.79H11.79',
    ),
  ]),
  TSSJCT02: tile('TSSJCT02', [path('M0 5L5 0')]),
  VEGATN03: tile('VEGATN03', [
    path(
      'M1.8 3.99V1.5M0.9 2.8Q0 2.8 0 2Q0 1.3 0.6 1.2Q0.6 0 1.8 0Q3 0 3 1.2Q3.6 1.3 3.6 2Q3.6 2.8 2.7 2.8Z',
    ),
  ]),
  VEGATN04: tile('VEGATN04', [circle(2, 1.3, 1.3), path('M0 3H4M2 3V1.5')]),
};

/**
 * Symmetrical about x = 8.485, which is why the middle star of a row stands there.
 */
function triangle(): Shape {
  return path(
    'M0.9 0H16.07Q17.4 0.2 16.7 1.3L9.6 11.2Q8.485 12.48 7.37 11.2L0.27 1.3Q-0.43 0.2 0.9 0Z',
  );
}

/** Up to three rows of stars inside the triangle, by the places of their middles. */
function stars(...rows: number[][]): Shape[] {
  // The rows lie 3 mm apart, at 2.1, 5.1 and 8.1, and should get shorter downwards because the
  // triangle narrows to its lower corner.
  return rows.flatMap((row, n) => row.map((x) => star(x, 2.1 + n * 3)));
}

/**
 * Three strokes through one middle, 60 degrees apart. The slanting ones reach 0.6 across and 1.04
 * up, which is 1.2 from the middle, as far as the level one.
 */
function star(x: number, y: number): Shape {
  const [across, up] = [0.6, 1.04];
  return path(
    `M${x - 1.2} ${y}H${x + 1.2}M${x - across} ${y - up}L${x + across} ${y + up}M${x + across} ${y - up}L${x - across} ${y + up}`,
  );
}

/**
 * A bar with half circles of radius 2.15 as ends, 16.04 wide and 4.3 high. Its middle is (8.02,
 * 2.15), and the stars placed in it are spread evenly about that point.
 */
function lozenge(): Shape {
  return path('M2.15 0H13.89A2.15 2.15 0 0 1 13.89 4.3H2.15A2.15 2.15 0 0 1 2.15 0Z');
}

/**
 * The place is the upper left corner of the cross, not its middle; the strokes are relative to it
 * and fill 2.02 by 3.16 mm.
 */
function cross(x: number, y: number): Shape {
  return path(`M${x} ${y}l2.02 3.16M${x + 2.02} ${y}l-2.02 3.16`);
}

/**
 * The shapes need at least two different points between them, since their extent sets the scale.
 * Light shapes are written first, so heavy ones lie on top.
 */
function tile(name: string, light: readonly Shape[], heavy: readonly Shape[] = []): string {
  const pattern = AREA_PATTERNS.get(name);
  // The table is filled on loading, so a name that the catalogue lacks stops the import of this
  // module rather than a later drawing.
  if (!pattern) throw new Error(`There is no area pattern "${name}"`);
  const side = pattern.viewBox;
  // The catalogue may put a letter in front of the token's five.
  const token = TOKENS[name] ?? pattern.colorToken.slice(-5);
  // Both pens are measured together, so that the parts of one drawing keep their places relative
  // to each other.
  const points = [...light, ...heavy].flatMap((shape) => shape.points);
  const [left, right] = extent(points.map(([x]) => x));
  const [top, bottom] = extent(points.map(([, y]) => y));
  // The longer side decides and both axes share the scale, so shapes are not distorted. A drawing
  // 5 mm wide gets 6 units per mm in a tile of 32.
  const unitsPerMm = (side - 2 * MARGIN) / Math.max(right - left, bottom - top);
  const placing: Placing = {
    // Measured from the middle of the drawing to the middle of the tile: in that example x = 0
    // becomes (0 - 2.5) * 6 + 16 = 1, and x = 5 becomes 31.
    x: (mm) => decimals((mm - (left + right) / 2) * unitsPerMm + side / 2),
    y: (mm) => decimals((mm - (top + bottom) / 2) * unitsPerMm + side / 2),
    length: (mm) => decimals(mm * unitsPerMm),
  };
  // The pen is in units of the tile and is not scaled with the shape, so small and large drawings
  // get lines of the same weight.
  const drawn = (pen: number) => (shape: Shape) =>
    `<${shape.element} ${shape.write(placing)} fill="none" stroke="${token}" stroke-width="${pen}" stroke-linecap="round" stroke-linejoin="round"/>`;
  return svg(side, [...light.map(drawn(LIGHT)), ...heavy.map(drawn(HEAVY))]);
}

/** Diagonal lines that run on from tile to tile. */
function hatch(token: ColourToken): string {
  // Three lines are needed for two per tile: the outer ones each cross one half, and the edge of
  // the tile cuts off what lies beyond. The offset of 16 is half the side of 32, and changing one
  // without the other breaks the joins.
  const lines = [-16, 0, 16].map(
    (x) =>
      `<path d="M${x} 32L${x + 32} 0" fill="none" stroke="${token}" stroke-width="${LIGHT}" stroke-opacity="0.7"/>`,
  );
  return svg(32, lines);
}

/**
 * Width, height and view box are equal, so one unit of the drawing is one pixel at the image's
 * natural size.
 */
function svg(side: number, elements: readonly string[]): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}" viewBox="0 0 ${side} ${side}">${elements.join('')}</svg>`;
}

function extent(values: readonly number[]): [least: number, greatest: number] {
  return [Math.min(...values), Math.max(...values)];
}

/**
 * Three decimals, without trailing zeros: 2.5004 becomes "2.5", and a tiny negative rest becomes
 * "0" rather than "-0".
 */
function decimals(value: number): string {
  return String(Number(value.toFixed(3)));
}

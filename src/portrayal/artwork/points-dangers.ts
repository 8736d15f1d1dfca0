import {
  circle,
  drawSymbol,
  edged,
  fill,
  line,
  type Mark,
  magenta,
  PIXEL_MM,
  path,
  polygon,
  rect,
  stroke,
  strokes,
} from './drawing.ts';
import { waterline } from './position-marks.ts';

// A mark that stands on shoal-water blue shows in every colour table with a pen of two pixels. One
// that stands on the chart itself has a pixel of it turned into a dark edge.

/** The dotted line that sets a danger apart, around water as shallow as the chart can show. */
function dangerLine(halfWidth: number, halfHeight = halfWidth): Mark[] {
  const outline = path(
    `M${halfWidth} 0A${halfWidth} ${halfHeight} 0 0 1 ${-halfWidth} 0A${halfWidth} ${halfHeight} 0 0 1 ${halfWidth} 0`,
  );
  const around = (Math.PI * (halfWidth + halfHeight)) / PIXEL_MM;
  const dot = 1.7;
  const gap = around / Math.round(around / (2 * dot)) - dot;
  return [
    ...fill(outline, 'DEPVS'),
    ...stroke(outline, 'DEPVS', 2),
    ...stroke(outline, 'CHBLK', 2, [dot, gap]),
  ];
}

const PLUS = strokes([line(-1.3, 0, 1.3, 0), line(0, -1.3, 0, 1.3)], 'CHBLK', 2);

const WRECK = [
  line(-2.5, 0, 2.5, 0),
  line(-1.3, -0.9, -1.3, 0.9),
  line(0, -1.5, 0, 1.5),
  line(1.3, -0.9, 1.3, 0.9),
];

const WAVE = 'c1.3 -0.1 1.2 -2 2.4 -2c0.9 0 1.2 0.9 0.5 1.3';

/**
 * The chart tells rocks and obstructions apart by their water level, and gives the names with 03
 * and 04 to those that never show. Each drawing is the paper chart's mark for what it stands on.
 */
export const DANGER_SYMBOLS: Readonly<Record<string, string>> = {
  DNGCIR01: drawSymbol(magenta(stroke(circle(0, 0, 4), 'TRFCD', 1, [5, 2.85]))),
  // Part of it always stands out of the water.
  OBSTRN01: drawSymbol([
    ...dangerLine(2.05),
    ...fill(rect(-0.8, -0.8, 1.6, 1.6), 'CHBRN'),
    ...strokes([rect(-0.8, -0.8, 1.6, 1.6)]),
  ]),
  OBSTRN03: drawSymbol(dangerLine(2.05)),
  // Covers and uncovers.
  UWTROC01: drawSymbol(
    edged(
      strokes([line(-2, 0, 2, 0), line(-1.05, -1.75, 1.05, 1.75), line(-1.05, 1.75, 1.05, -1.75)]),
    ),
  ),
  // Awash at low water.
  UWTROC03: drawSymbol([
    ...dangerLine(2.05),
    ...PLUS,
    ...[-0.95, 0.95].flatMap((x) =>
      [-0.95, 0.95].flatMap((y) => fill(circle(x, y, 0.22), 'CHBLK')),
    ),
  ]),
  // Always under water.
  UWTROC04: drawSymbol([...dangerLine(2.05), ...PLUS]),
  WATTUR01: drawSymbol(edged(strokes([path(`M0 2${WAVE}M2.9 2${WAVE}M5.8 2${WAVE}`)]))),
  // The hull heels over at the waterline, its mast still up.
  WRECKS01: drawSymbol(
    edged([
      ...fill(polygon(-3.3, -2.2, 2.4, -0.4, 2, 0, -2, 0)),
      ...stroke(line(-0.2, -1, 0.7, -3.4), 'CHBLK', 2),
      ...stroke(line(-0.5, -2.5, 1.3, -1.9)),
      ...waterline(3.5),
    ]),
  ),
  WRECKS04: drawSymbol(edged(strokes(WRECK))),
  WRECKS05: drawSymbol([...dangerLine(3, 2.1), ...strokes(WRECK, 'CHBLK', 2)]),
};

import {
  circle,
  drawSymbol,
  edged,
  fill,
  line,
  type Mark,
  PIXEL_MM,
  path,
  polygon,
  rect,
  type Shape,
  stroke,
} from './drawing.ts';
import { waterline } from './position-marks.ts';

const ink = (...shapes: Shape[]): Mark[] => shapes.flatMap((shape) => stroke(shape));

/** The dotted line that sets a danger apart, around water as shallow as the chart can show. */
function dangerLine(halfWidth: number, halfHeight = halfWidth): Mark[] {
  const outline = path(
    `M${halfWidth} 0A${halfWidth} ${halfHeight} 0 0 1 ${-halfWidth} 0A${halfWidth} ${halfHeight} 0 0 1 ${halfWidth} 0`,
  );
  const around = Math.PI * (halfWidth + halfHeight);
  const dot = 1.7;
  const dots = Math.round(around / PIXEL_MM / (2 * dot));
  const gap = around / PIXEL_MM / dots - dot;
  return [...fill(outline, 'DEPVS'), ...edged(stroke(outline, 'CHBLK', 1, [dot, gap]))];
}

const plus = (arm: number) => ink(line(-arm, 0, arm, 0), line(0, -arm, 0, arm));

const WRECK = ink(
  line(-2.5, 0, 2.5, 0),
  line(-1.3, -0.9, -1.3, 0.9),
  line(0, -1.5, 0, 1.5),
  line(1.3, -0.9, 1.3, 0.9),
);

const WAVE = 'c1.3 -0.1 1.2 -2 2.4 -2c0.9 0 1.2 0.9 0.5 1.3';

/**
 * The chart tells rocks and obstructions apart by their water level, and gives the names with 03
 * and 04 to those that never show. Each drawing is the paper chart's mark for what it stands on.
 */
export const DANGER_SYMBOLS: Readonly<Record<string, string>> = {
  DNGCIR01: drawSymbol([
    ...stroke(circle(0, 0, 4), 'TRFCF', 2, [5, 2.85]),
    ...stroke(circle(0, 0, 4), 'TRFCD', 1, [5, 2.85]),
  ]),
  // Part of it always stands out of the water.
  OBSTRN01: drawSymbol([
    ...dangerLine(2.05),
    ...fill(rect(-0.75, -0.75, 1.5, 1.5), 'CHBRN'),
    ...edged(ink(rect(-0.75, -0.75, 1.5, 1.5))),
  ]),
  OBSTRN03: drawSymbol(dangerLine(2.05)),
  // Covers and uncovers.
  UWTROC01: drawSymbol(
    edged(ink(line(-2, 0, 2, 0), line(-1.05, -1.75, 1.05, 1.75), line(-1.05, 1.75, 1.05, -1.75))),
  ),
  // Awash at low water.
  UWTROC03: drawSymbol([
    ...dangerLine(2.05),
    ...edged(plus(1.3)),
    ...[-0.75, 0.75].flatMap((x) => [-0.75, 0.75].flatMap((y) => fill(circle(x, y, 0.2), 'CHBLK'))),
  ]),
  // Always under water.
  UWTROC04: drawSymbol([...dangerLine(2.05), ...edged(plus(1.3))]),
  WATTUR01: drawSymbol(edged(ink(path(`M0 2${WAVE}M2.9 2${WAVE}M5.8 2${WAVE}`)))),
  // The hull heels over at the waterline, its mast still up.
  WRECKS01: drawSymbol(
    edged([
      ...fill(polygon(-3.3, -2.2, 2.4, -0.4, 2, 0, -2, 0)),
      ...stroke(line(-0.2, -1, 0.9, -4), 'CHBLK', 2),
      ...stroke(line(-0.4, -2.9, 1.6, -2.2)),
      ...waterline(3.5),
    ]),
  ),
  WRECKS04: drawSymbol(edged(WRECK)),
  WRECKS05: drawSymbol([...dangerLine(3, 2.1), ...edged(WRECK)]),
};

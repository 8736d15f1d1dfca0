/*
 * Draws the anchor, anchorage and restriction symbols as finished strings, once, when the module
 * loads. One set of anchor outlines is scaled and stroked for each use, and NO_ANCHORING is shared
 * by the restriction symbols, so a change to either shows in several. Order in a list matters: a
 * later mark covers an earlier one, as the berth's white disc covers the shank.
 */
import {
  circle,
  drawSymbol,
  fill,
  line,
  magenta,
  path,
  type Shape,
  stroke,
  strokes,
} from './drawing.ts';

/** An anchor around 0, 0: 5 mm high at size 1. */
const anchor = (size: number): Shape[] => {
  // The curve's control points lie at 3.05 but it only reaches (2 * 0.8 + 6 * 3.05) / 8 = 2.49 at
  // size 1, which meets the shank's end at 2.5.
  const [arm, tip, bottom] = [2 * size, 0.8 * size, 3.05 * size];
  const barb = (side: -1 | 1) =>
    `M${side * 1.25 * size} ${1.35 * size}L${side * arm} ${tip}L${side * 2.3 * size} ${1.65 * size}`;
  return [
    circle(0, -1.95 * size, 0.55 * size),
    line(0, -1.4 * size, 0, 2.5 * size),
    line(-1.25 * size, -0.75 * size, 1.25 * size, -0.75 * size),
    path(`M${-arm} ${tip}C${-0.9 * arm} ${bottom} ${0.9 * arm} ${bottom} ${arm} ${tip}`),
    path(barb(-1) + barb(1)),
  ];
};

/** Anchoring is forbidden or restricted. */
const NO_ANCHORING = [
  ...strokes(anchor(1.95), 'CHMGF', 2),
  ...stroke(line(-4.1, 4.3, 4.1, -4.3), 'CHMGF', 3),
];

export const ANCHORAGE_AND_AREA_SYMBOLS: Readonly<Record<string, string>> = {
  ACHARE02: drawSymbol(magenta(strokes(anchor(1.05), 'TRFCD'))),
  ACHARE51: drawSymbol(strokes(anchor(1.95), 'CHMGF', 2)),
  // The berth's number stands in the ring.
  ACHBRT07: drawSymbol([
    ...magenta(strokes(anchor(1.05), 'TRFCD')),
    ...fill(circle(0, 0.3, 1.1), 'CHWHT'),
    ...magenta(stroke(circle(0, 0.3, 1.1), 'TRFCD')),
  ]),
  ACHPNT01: drawSymbol(magenta(strokes(anchor(0.7), 'TRFCD'))),
  ACHRES51: drawSymbol(NO_ANCHORING),
  // With other cautions.
  ACHRES61: drawSymbol([
    ...NO_ANCHORING,
    ...stroke(line(5.2, 1.2, 5.2, 3.4), 'CHMGD', 2),
    ...fill(circle(5.2, 4.3, 0.4), 'CHMGD'),
  ]),
  // With other information.
  ACHRES71: drawSymbol([
    ...NO_ANCHORING,
    ...stroke(line(-5.2, 2.4, -5.2, 4.6), 'CHMGD', 2),
    ...fill(circle(-5.2, 1.4, 0.4), 'CHMGD'),
  ]),
  CBLARE51: drawSymbol(stroke(path('M2.9 0L0.3 5.2L4 5.9L1.4 11.4'), 'CHMGF', 3)),
};

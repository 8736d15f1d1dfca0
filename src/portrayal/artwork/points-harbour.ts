/*
 * Draws bridges, cables, cranes, dolphins, pilot places and lettered stations as finished strings,
 * built once when the module loads. Lengths are in millimetres and y grows downwards, so what
 * stands up from a ground line has negative y. Later marks cover earlier ones: a fill has to come
 * before the lines that should stay visible on it. The bridges share one helper for their edging,
 * margin and pivot, and differ only in their marks and the height of the pivot.
 */
import {
  body,
  circle,
  drawSymbol,
  edged,
  fill,
  line,
  type Mark,
  magenta,
  moved,
  path,
  polygon,
  rect,
  stroke,
  strokes,
} from './drawing.ts';
import { waterline } from './position-marks.ts';

/**
 * Each letter fills a box 1.5 wide and 2.4 high from its top left corner. The board in station
 * counts on that: letters start at 1.15 and 3.35, so the second ends at 4.85 and leaves 1.15 of
 * the 6 mm free, as on the left. A wider letter or a third one would break this balance.
 */
const LETTERS = {
  C: 'M1.5 0.5C1.3 0.15 1.05 0 0.8 0C0.3 0 0 0.5 0 1.2C0 1.9 0.3 2.4 0.8 2.4C1.05 2.4 1.3 2.25 1.5 1.9',
  G: 'M1.5 0.5C1.3 0.15 1.05 0 0.8 0C0.3 0 0 0.5 0 1.2C0 1.9 0.3 2.4 0.8 2.4C1.15 2.4 1.5 2.2 1.5 1.9V1.3H0.85',
  S: 'M1.45 0.5C1.3 0.15 1.05 0 0.75 0C0.35 0 0.05 0.2 0.05 0.6C0.05 1.4 1.5 1 1.5 1.8C1.5 2.2 1.15 2.4 0.75 2.4C0.4 2.4 0.15 2.25 0 1.9',
};

/** Two letters on a board. */
const station = (...letters: (keyof typeof LETTERS)[]) =>
  magenta([
    ...stroke(rect(0, 0, 6, 4.2), 'TRFCD'),
    ...letters.flatMap((letter, place) =>
      moved(stroke(path(LETTERS[letter]), 'TRFCD'), 1.15 + 2.2 * place, 0.9),
    ),
  ]);

/** A bridge in side view, 7.2 mm long. */
const bridge = (marks: readonly Mark[], pivotY: number) =>
  drawSymbol(edged(marks), { margin: 4, pivot: [16, pivotY] });

/**
 * The fixed road on both sides of a moving span. The gap runs from 1.8 to 5.4, centred on 3.6, the
 * middle of the 7.2 mm bridge; the spans, towers and leaves drawn with it are placed by these
 * ends, so move them together.
 */
const APPROACHES = strokes([line(0, 0, 1.8, 0), line(5.4, 0, 7.2, 0)], 'CHBLK', 2);

/**
 * In the crane the tower comes after the jib and so covers it where they cross, and the waterline
 * comes last to keep the position circle whole at the tower's foot.
 */
export const HARBOUR_SYMBOLS: Readonly<Record<string, string>> = {
  BRIDGE01: bridge(
    [
      ...strokes([line(0, 0, 7.2, 0)], 'CHBLK', 2),
      ...strokes([path('M0.7 2.9C1.2 0.4 6 0.4 6.5 2.9')]),
    ],
    15,
  ),
  // Opening: the span that goes away is dashed.
  BRIDGE02: bridge(
    [
      ...APPROACHES,
      ...stroke(line(2, 0, 5.2, 0), 'CHBLK', 1, [3, 2]),
      ...strokes([line(1.7, 0, 1.7, 2.4), line(5.5, 0, 5.5, 2.4)]),
    ],
    15,
  ),
  // Swing: the span turns on the pier in its middle.
  BRIDGE03: bridge(
    [
      ...strokes([line(0, 0, 7.2, 0)], 'CHBLK', 2),
      ...strokes([line(3.6, 0, 3.6, 1.2), circle(3.6, 2, 0.9)]),
    ],
    17.5,
  ),
  // Lifting: the span hangs between two towers.
  BRIDGE04: bridge(
    [
      ...APPROACHES,
      ...strokes([line(1.8, -1.6, 5.4, -1.6)], 'CHBLK', 2),
      ...strokes([line(1.8, -2.8, 1.8, 1.8), line(5.4, -2.8, 5.4, 1.8)]),
    ],
    15,
  ),
  // Bascule: both leaves are up.
  BRIDGE05: bridge(
    [
      ...APPROACHES,
      ...strokes([line(1.7, 0.1, 2.9, -2.3), line(5.5, 0.1, 4.3, -2.3)], 'CHBLK', 2),
      ...strokes([line(1.7, 0, 1.7, 2), line(5.5, 0, 5.5, 2)]),
    ],
    15,
  ),
  BRTHNO01: drawSymbol(magenta(stroke(circle(0, 0, 3.5), 'TRFCD'))),
  CABLE01: drawSymbol(
    stroke(path('M0 0.7C0.7 -0.3 1.4 -0.3 2.1 0.7C2.8 1.7 3.5 1.7 4.2 0.7'), 'TRFCD'),
    { box: 16 },
  ),
  CABOHD01: drawSymbol(
    [
      ...stroke(path('M0.3 0.3C1.4 1.5 2.8 1.5 3.9 0.3'), 'TRFCD'),
      ...strokes([line(0.3, 0, 0.3, 2.8), line(3.9, 0, 3.9, 2.8)]),
    ],
    { box: 16 },
  ),
  CGUSTA02: drawSymbol(station('C', 'G'), { pivot: [16, 16.01] }),
  // A tower crane with its counterweight and hook.
  CRANES01: drawSymbol([
    ...edged(strokes([line(-2.4, -4.2, 3.2, -4.2), line(2.4, -4.2, 2.4, -2.6)]), 'CHBRN'),
    ...body(rect(-2.4, -4.2, 1, 1.1), 'CHBRN'),
    ...body(rect(-0.4, -5, 0.8, 5), 'CHBRN'),
    ...edged(waterline(1.8)),
  ]),
  // A dolphin, from above.
  MORFAC03: drawSymbol(body(rect(0, 0, 2.6, 2.6), 'LANDA', 'CHBLK', 2)),
  // A deviation dolphin: piles that lean on each other.
  MORFAC04: drawSymbol(
    edged([...strokes([polygon(-1.7, 0, -0.8, -3.4, 0.8, -3.4, 1.7, 0), line(0, -4.9, 0, 0)])]),
  ),
  OFSPLF01: drawSymbol([
    ...fill(rect(0, 0, 4, 4), 'CHWHT'),
    ...edged(strokes([rect(0, 0, 4, 4)], 'CHBLK', 2)),
    ...edged(fill(circle(2, 2, 0.45))),
  ]),
  PILBOP02: drawSymbol(
    magenta([
      ...stroke(circle(0, 0, 2.65), 'TRFCD'),
      ...fill(polygon(0, -2, 1, 0, 0, 2, -1, 0), 'TRFCD'),
    ]),
  ),
  PILPNT02: drawSymbol(edged(fill(circle(0, 0, 1)))),
  SISTAT02: drawSymbol(station('S', 'S')),
};

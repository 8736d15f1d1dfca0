/*
 * Builds lists of marks for the outlined style of buoys and beacons; nothing here is finished SVG
 * yet. A silhouette and its extras become strokes, a waterline or ground line is added, and edged
 * puts the dark rim around them. The beacon and buoy tables hand each entry to drawSymbol, where
 * the pivot is chosen. Lengths are millimetres with y down, so whatever rises above the ground has
 * a negative y.
 */
import type { ColourToken } from '../catalogue/colour-tables.ts';
import {
  circle,
  edged,
  fill,
  line,
  type Mark,
  path,
  rect,
  type Shape,
  stroke,
  strokes,
} from './drawing.ts';
import { waterline } from './position-marks.ts';
import { questionMark } from './question-mark.ts';

// Buoys and beacons as paper charts draw them: heavy black outlines on a waterline or on the
// ground, with the position circle at 0, 0.

export const CAN = [path('M-2.3 0L-1.2 -3.7H2.8L1.7 0')];
/**
 * Left open at y 0, like the other buoy bodies here: the waterline closes the shape.
 */
export const CONE = [path('M-2.3 0C-2.2 -2.2 -0.8 -3.9 1 -4.7C1.9 -3.2 2.3 -1.6 2.3 0')];
export const BARREL = [
  path('M-2.3 0V-1.6C-2.3 -3.2 -1.3 -4.2 0.1 -4.2C1.5 -4.2 2.3 -3.2 2.3 -1.7V0'),
  path('M-1.5 -3.6C-0.8 -2.7 -0.5 -1.6 -0.4 -0.4'),
];
/**
 * The large-arc flag picks the greater part of the circle. Its ends lie 1.6 to either side, so the
 * centre is sqrt(2.4² - 1.6²), about 1.79, above the water and the top is near -4.19.
 */
export const SPHERE = [path('M-1.6 0A2.4 2.4 0 1 1 1.6 0')];
export const PILLAR = [path('M-2.4 0L-0.5 -1.9L0.3 -4.6H1.9L1.7 -1.9L2.3 0')];
export const SUPER_BUOY = [path('M-3 0L-2.1 -2.7H2.1L3 0')];
export const MAST = line(0, -2.7, 0, -4.7);
export const TOWER = path('M-1.9 0L-1.1 -4.6H1.1L1.9 0');

/**
 * The upright is both a stroke of the star, whose centre is 0, -4, and its post: it ends at -2.7,
 * the top of SUPER_BUOY, and has to follow if that height changes.
 */
const STAR = [line(-0.8, -4.5, 0.8, -3.5), line(-0.8, -3.5, 0.8, -4.5), line(0, -4.8, 0, -2.7)];

/** A line with a dark edge, two pixels wide. */
const outlined = (halfWidth: number, ...shapes: Shape[]): Mark[] =>
  edged([...strokes(shapes), ...waterline(halfWidth)]);

/** Three stones, one on the others; those of a conspicuous cairn are black. */
const cairn = (colour: ColourToken): Mark[] => {
  const stones = [circle(-1.1, -1.15, 1), circle(1.1, -1.15, 1), circle(0, -3, 1)];
  // Later marks lie over earlier ones, so the OUTLW rings come first and the coloured ones follow
  // in the same places.
  return [
    ...edged(strokes(stones, 'OUTLW', 2)),
    ...strokes(stones, colour),
    ...edged(waterline(2)),
  ];
};

/**
 * The exact names stay in the type, so a misspelt entry fails to compile where it is used.
 */
export const PAPER_AIDS = {
  BCNGEN01: edged([...fill(rect(-0.75, -4.6, 1.5, 4.6)), ...waterline(1.5)]),
  BCNGEN03: [
    ...edged([...stroke(line(0, -4.8, 0, 0), 'CHBLK', 2), ...waterline(1.6)]),
    ...questionMark(2.4, -4.6),
  ],
  BCNLTC01: outlined(2.5, TOWER, path('M-1.2 -4.2L1.6 -2L-1.9 -0.2M1.2 -4.2L-1.6 -2L1.9 -0.2')),
  BCNSTK02: edged([...stroke(line(0, -4.8, 0, 0)), ...stroke(line(-1.4, 0, 1.4, 0))]),
  BCNTOW01: outlined(2.5, TOWER),
  BOYBAR01: outlined(3.1, ...BARREL),
  BOYCAN01: outlined(3.1, ...CAN),
  BOYCON01: outlined(2.9, ...CONE),
  BOYGEN03: [...outlined(2.3, path('M-1.5 0A2 2 0 1 1 1.1 0')), ...questionMark(2.5, -4.5)],
  BOYINB01: outlined(4.2, ...SUPER_BUOY, circle(0, -3.6, 0.6)),
  BOYMOR01: outlined(3, ...BARREL, circle(0.2, -4.75, 0.55)),
  BOYMOR03: outlined(3.1, ...CAN, circle(0.9, -4.25, 0.55)),
  BOYPIL01: outlined(3, ...PILLAR),
  BOYSPH01: outlined(2.9, ...SPHERE),
  BOYSPR01: edged([...fill(path('M-0.4 0L0.6 -4.7H1.5L0.5 0Z')), ...waterline(1.5)]),
  BOYSUP01: outlined(4.2, ...SUPER_BUOY, MAST),
  BOYSUP03: outlined(4.2, ...SUPER_BUOY, ...STAR),
  CAIRNS01: cairn('LANDF'),
  CAIRNS11: cairn('CHBLK'),
  // A notice board on its post.
  NOTBRD11: edged([
    ...fill(rect(-1.6, -4.2, 3.2, 1.9), 'CHWHT'),
    ...stroke(rect(-1.6, -4.2, 3.2, 1.9)),
    ...stroke(line(0, -2.2, 0, 0)),
    ...stroke(line(-1.2, 0, 1.2, 0)),
  ]),
} as const satisfies Readonly<Record<string, readonly Mark[]>>;

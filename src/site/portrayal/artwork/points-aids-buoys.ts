/*
 * Draws buoy symbols in two styles and collects them in one table by symbol name. The simplified
 * ones are bodies in a colour token, some with a position dot laid on after them. The paper ones
 * turn shared outlines into heavy strokes, add a waterline, and pass both through one edging
 * before drawSymbol makes the final string. In these coordinates y grows downwards, so what stands
 * above the water has a negative y.
 */
import type { ColourToken } from '../catalogue/colour-tables.ts';
import {
  body,
  circle,
  drawSymbol,
  edged,
  fill,
  line,
  type Mark,
  path,
  polygon,
  type Shape,
  stroke,
} from './drawing.ts';
import { positionDot, waterline } from './position-marks.ts';
import { questionMark } from './question-mark.ts';

// Simplified buoys lean as if afloat; their colour and shape tell all.

const conical = (colour: ColourToken) =>
  drawSymbol([...body(polygon(0, 4.4, 4.4, 4.4, 4.4, 0), colour), ...positionDot(2.8, 2.85)]);

/**
 * The dot sits at the mean of the four corners: x is (0 + 1.3 + 5.3 + 4) / 4 = 2.65 and y is 2. It
 * has to move when the corners do.
 */
const can = (colour: ColourToken) =>
  drawSymbol([...body(polygon(0, 4, 1.3, 0, 5.3, 0, 4, 4), colour), ...positionDot(2.65, 2)]);

const ball = (x: number, y: number, radius: number, colour: ColourToken) =>
  body(circle(x, y, radius), colour);

/** A leaning cone of a cardinal buoy, its upright edge on the right or, point down, on the left. */
const leaningCone = (x: number, y: number, points: 'up' | 'down') =>
  body(
    points === 'up'
      ? polygon(x, y + 2.75, x + 2.9, y + 2.75, x + 2.9, y)
      : polygon(x, y, x + 2.9, y, x, y + 2.75),
    'CHYLW',
  );

const cardinal = (upper: 'up' | 'down', lower: 'up' | 'down') => {
  // The lower cone stays at x = 0 and the upper one moves sideways to sit over it. Two cones that
  // point the same way need 1.2; up over down needs 0.5 and down over up 2.4, because a cone that
  // points down has its upright edge on the left. A cone is 2.75 high and the lower one starts at
  // 3.5, which leaves a gap of 0.75.
  const shift = upper === lower ? 1.2 : upper === 'up' ? 0.5 : 2.4;
  return drawSymbol([...leaningCone(shift, 0, upper), ...leaningCone(0, 3.5, lower)]);
};

// Paper-chart buoys: heavy black outlines on a waterline, the position circle at 0, 0.

/** With the dark edge, two pixels wide. */
const heavy = (...shapes: Shape[]): Mark[] => shapes.flatMap((shape) => stroke(shape));

export const CAN = [path('M-2.3 0L-1.2 -3.7H2.8L1.7 0')];
export const CONE = [path('M-2.3 0C-2.2 -2.2 -0.8 -3.9 1 -4.7C1.9 -3.2 2.3 -1.6 2.3 0')];
export const BARREL = [
  path('M-2.3 0V-1.6C-2.3 -3.2 -1.3 -4.2 0.1 -4.2C1.5 -4.2 2.3 -3.2 2.3 -1.7V0'),
  path('M-1.5 -3.6C-0.8 -2.7 -0.5 -1.6 -0.4 -0.4'),
];
/**
 * The waterline cuts this circle at x = -1.6 and 1.6. With a radius of 2.4 its middle lies at
 * about y = -1.79 and its top at about -4.19.
 */
export const SPHERE = [path('M-1.6 0A2.4 2.4 0 1 1 1.6 0')];
export const PILLAR = [path('M-2.4 0L-0.5 -1.9L0.3 -4.6H1.9L1.7 -1.9L2.3 0')];
export const SUPER_BUOY = [path('M-3 0L-2.1 -2.7H2.1L3 0')];
/**
 * Starts at -2.7, the height of the deck of SUPER_BUOY, and has to move with it, as does the
 * upright of STAR.
 */
export const MAST = line(0, -2.7, 0, -4.7);
const STAR = [line(-0.9, -5.2, 0.9, -4.2), line(-0.9, -4.2, 0.9, -5.2), line(0, -5.7, 0, -2.7)];

/**
 * Callers put the middle 0.9 above the top of the buoy, so that a radius of 0.6 leaves a gap of
 * 0.3: CAN ends at -3.7 and its ring is placed at -4.6.
 */
const mooringRing = (x: number, y: number) => heavy(circle(x, y, 0.6));

export const BUOY_SYMBOLS: Readonly<Record<string, string>> = {
  BOYBAR01: drawSymbol(edged([...heavy(...BARREL), ...waterline(3.1)]), { pivot: [16, 16.015] }),
  BOYCAN01: drawSymbol(edged([...heavy(...CAN), ...waterline(3.1)]), { pivot: [16, 15.995] }),
  BOYCAR01: cardinal('up', 'up'),
  BOYCAR02: cardinal('up', 'down'),
  BOYCAR03: cardinal('down', 'down'),
  BOYCAR04: cardinal('down', 'up'),
  BOYCON01: drawSymbol(edged([...heavy(...CONE), ...waterline(2.9)]), { pivot: [16, 15.995] }),
  BOYDEF03: drawSymbol([
    ...ball(1.9, 2.3, 1.9, 'CHGRD'),
    ...positionDot(1.9, 2.3),
    ...questionMark(4.8, 0),
  ]),
  BOYGEN03: drawSymbol([
    ...edged([...heavy(...SPHERE), ...waterline(2.6)]),
    ...questionMark(3.2, -4.5),
  ]),
  BOYINB01: drawSymbol(
    edged([...heavy(...SUPER_BUOY), ...mooringRing(0, -3.6), ...waterline(4.2)]),
  ),
  BOYISD12: drawSymbol([...ball(2.8, 0, 1.1, 'CHRED'), ...ball(1.1, 3.2, 1.1, 'CHRED')], {
    pivot: [16, 14.25],
  }),
  BOYLAT13: conical('CHGRN'),
  BOYLAT14: conical('CHRED'),
  BOYLAT23: can('CHGRN'),
  BOYLAT24: can('CHRED'),
  BOYLAT50: can('CHRED'),
  BOYLAT51: conical('CHGRN'),
  BOYMOR01: drawSymbol(edged([...heavy(...BARREL), ...mooringRing(0.2, -5.1), ...waterline(3)]), {
    pivot: [16, 15.995],
  }),
  BOYMOR03: drawSymbol(edged([...heavy(...CAN), ...mooringRing(0.9, -4.6), ...waterline(3.1)])),
  BOYMOR11: drawSymbol(
    edged([
      ...fill(polygon(0, 3.8, 0.9, 1.7, 7, 1.7, 7.9, 3.8)),
      ...fill(circle(3.95, 0.65, 0.65)),
    ]),
    { pivot: [16, 15.99] },
  ),
  BOYPIL01: drawSymbol(edged([...heavy(...PILLAR), ...waterline(3)]), { pivot: [16, 16.015] }),
  BOYSAW12: drawSymbol([...ball(0, 0, 2.05, 'CHRED'), ...positionDot(0, 0)], { pivot: [16, 15] }),
  BOYSPH01: drawSymbol(edged([...heavy(...SPHERE), ...waterline(2.9)]), { pivot: [16, 16.015] }),
  BOYSPP11: drawSymbol([...ball(0, 0, 2, 'CHYLW'), ...positionDot(0, 0)]),
  BOYSPP15: conical('CHYLW'),
  BOYSPP25: can('CHYLW'),
  BOYSPR01: drawSymbol(
    edged([...fill(polygon(-0.4, 0, 0.6, -4.7, 1.5, -4.7, 0.5, 0)), ...waterline(1.5)]),
  ),
  BOYSUP01: drawSymbol(edged([...heavy(...SUPER_BUOY, MAST), ...waterline(4.2)]), {
    pivot: [16, 15.98],
  }),
  BOYSUP02: drawSymbol(
    edged([...fill(polygon(0, 5, 1.2, 1.9, 6.8, 1.9, 8, 5)), ...heavy(line(4, 0, 4, 2))]),
  ),
  BOYSUP03: drawSymbol(edged([...heavy(...SUPER_BUOY, ...STAR), ...waterline(4.2)]), {
    pivot: [16, 16.025],
  }),
};

/*
 * Draws the buoys as SVG text when the module loads, for POINT_SYMBOL_SVGS to collect. Small
 * helpers fix one shape each and take the colour, so symbols that differ only in colour share
 * their geometry. Outlined buoys come from PAPER_AIDS as marks and need only drawSymbol and, for
 * some, a pivot of their own.
 */
import type { ColourToken } from '../catalogue/colour-tables.ts';
import { body, circle, drawSymbol, edged, fill, line, polygon, stroke } from './drawing.ts';
import { PAPER_AIDS } from './paper-aids.ts';
import { positionDot } from './position-marks.ts';
import { questionMark } from './question-mark.ts';

// Simplified buoys lean as if afloat; their colour and shape tell all.

const conical = (colour: ColourToken) =>
  drawSymbol([...body(polygon(0, 4.4, 4.4, 4.4, 4.4, 0), colour), ...positionDot(2.8, 2.85)]);

/**
 * The top edge is shifted 1.3 to the right of the bottom one. The dot at 2.65, 2 is the exact
 * middle of this slanted shape.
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

/**
 * The cones are placed apart from each other because their tips lie on different sides: at the
 * right edge when pointing up, at the left when pointing down.
 */
const cardinal = (upper: 'up' | 'down', lower: 'up' | 'down') => {
  // For down over up, 3.1 puts the upper tip at 3.1, 2.75, almost above the lower tip at 2.9, 3.5.
  // For up over down, the bases face each other and 0.8 shifts the upper one by about as much as
  // it is higher, 0.75. Equal cones are simply set off by 1.2.
  const shift = upper === lower ? 1.2 : upper === 'up' ? 0.8 : 3.1;
  return drawSymbol([...leaningCone(shift, 0, upper), ...leaningCone(0, 3.5, lower)]);
};

/**
 * Some names share one drawing: BOYLAT13 and BOYLAT51 are the same cone, BOYLAT24 and BOYLAT50 the
 * same can. A change to a helper reaches all its colours.
 */
export const BUOY_SYMBOLS: Readonly<Record<string, string>> = {
  BOYBAR01: drawSymbol(PAPER_AIDS.BOYBAR01, { pivot: [16, 16.015] }),
  BOYCAN01: drawSymbol(PAPER_AIDS.BOYCAN01, { pivot: [16, 15.995] }),
  BOYCAR01: cardinal('up', 'up'),
  BOYCAR02: cardinal('up', 'down'),
  BOYCAR03: cardinal('down', 'down'),
  BOYCAR04: cardinal('down', 'up'),
  BOYCON01: drawSymbol(PAPER_AIDS.BOYCON01, { pivot: [16, 15.995] }),
  BOYDEF03: drawSymbol([
    ...ball(1.9, 2.3, 1.9, 'CHGRD'),
    ...positionDot(1.9, 2.3),
    ...questionMark(4.8, 0),
  ]),
  BOYGEN03: drawSymbol(PAPER_AIDS.BOYGEN03),
  BOYINB01: drawSymbol(PAPER_AIDS.BOYINB01),
  BOYISD12: drawSymbol([...ball(2.8, 0, 1.1, 'CHRED'), ...ball(1.1, 3.2, 1.1, 'CHRED')], {
    pivot: [16, 14.25],
  }),
  BOYLAT13: conical('CHGRN'),
  BOYLAT14: conical('CHRED'),
  BOYLAT23: can('CHGRN'),
  BOYLAT24: can('CHRED'),
  BOYLAT50: can('CHRED'),
  BOYLAT51: conical('CHGRN'),
  BOYMOR01: drawSymbol(PAPER_AIDS.BOYMOR01, { pivot: [16, 15.995] }),
  BOYMOR03: drawSymbol(PAPER_AIDS.BOYMOR03),
  BOYMOR11: drawSymbol(
    edged([
      ...fill(polygon(0, 3.8, 0.9, 1.7, 7, 1.7, 7.9, 3.8)),
      ...fill(circle(3.95, 0.65, 0.65)),
    ]),
    { pivot: [16, 15.99] },
  ),
  BOYPIL01: drawSymbol(PAPER_AIDS.BOYPIL01, { pivot: [16, 16.015] }),
  BOYSAW12: drawSymbol([...ball(0, 0, 2.05, 'CHRED'), ...positionDot(0, 0)], { pivot: [16, 15] }),
  BOYSPH01: drawSymbol(PAPER_AIDS.BOYSPH01, { pivot: [16, 16.015] }),
  BOYSPP11: drawSymbol([...ball(0, 0, 2, 'CHYLW'), ...positionDot(0, 0)]),
  BOYSPP15: conical('CHYLW'),
  BOYSPP25: can('CHYLW'),
  BOYSPR01: drawSymbol(PAPER_AIDS.BOYSPR01),
  BOYSUP01: drawSymbol(PAPER_AIDS.BOYSUP01, { pivot: [16, 15.98] }),
  BOYSUP02: drawSymbol(
    edged([...fill(polygon(0, 5, 1.2, 1.9, 6.8, 1.9, 8, 5)), ...stroke(line(4, 0, 4, 2))]),
  ),
  BOYSUP03: drawSymbol(PAPER_AIDS.BOYSUP03, { pivot: [16, 16.025] }),
};

/*
 * Checks the choice of a daymark's image from its attributes, and the drawings made by recolouring
 * the board symbols. The expressions are evaluated with plain properties, and the image they name
 * must exist in one of the two sets of drawings.
 */
import { describe, expect, it } from 'vitest';
import { evaluate } from '../language/evaluate.fixture.ts';
import {
  DAYMARK_SVGS,
  daymarkBoardExpression,
  daymarkImageExpression,
} from './daymark-portrayal.ts';
import { POINT_SYMBOL_SVGS } from './point-symbols.ts';

describe('daymarks', () => {
  // Red wins over white wherever it stands, but between red and green the first listed wins. Code
  // 7 has no hue of its own, so the board keeps its green.
  it.each([
    { COLOUR: '["1","3"]', TOPSHP: 24, image: 'DAYTRI01' },
    { COLOUR: '["1","3"]', TOPSHP: '12', image: 'DAYMAR-RHOMBUS-RED' },
    { COLOUR: '["3","4"]', TOPSHP: 19, image: 'DAYMAR-SQUARE-RED' },
    { COLOUR: '["4","3"]', TOPSHP: 19, image: 'DAYSQR01' },
    { COLOUR: '["2","1"]', TOPSHP: 25, image: 'DAYMAR-TRIANGLE-DOWN-BLACK' },
    { COLOUR: '9', image: 'DAYMAR-SQUARE-YELLOW' },
    { COLOUR: '7', TOPSHP: 31, image: 'DAYMAR-RHOMBUS-GREEN' },
    { image: 'DAYSQR01' },
  ])('$COLOUR on shape $TOPSHP is $image', ({ image, ...properties }) => {
    expect(evaluate(daymarkImageExpression(), properties)).toBe(image);
    expect(POINT_SYMBOL_SVGS[image] ?? DAYMARK_SVGS[image]).toBeTypeOf('string');
  });

  // Four shapes in seven hues make 28, less the three that a board symbol already shows.
  it('makes 25 drawings out of the three boards', () => {
    expect(Object.keys(DAYMARK_SVGS)).toHaveLength(25);
    for (const svg of Object.values(DAYMARK_SVGS)) expect(svg).not.toMatch(/NaN|undefined/);
    expect(evaluate(daymarkBoardExpression(), { topshp: 2 })).toBe('DAYTRI05');
  });

  it('stands the rhombus on its corner in place of the square', () => {
    const outline = (svg = '') => [
      ...new Set([...svg.matchAll(/ d="([^"]+)"/g)].map(([, d]) => d)),
    ];
    // Repeated paths count once, so a single outline means that no square is left under the
    // rhombus.
    expect(outline(DAYMARK_SVGS['DAYMAR-RHOMBUS-RED'])).toHaveLength(1);
    expect(outline(DAYMARK_SVGS['DAYMAR-RHOMBUS-RED'])).not.toEqual(
      outline(POINT_SYMBOL_SVGS.DAYSQR01),
    );
  });

  it('gives white boards alone a dark rim, under the white line', () => {
    const white = DAYMARK_SVGS['DAYMAR-SQUARE-WHITE']!;
    const [, rim, line] =
      /stroke="OUTLW" stroke-width="([\d.]+)".*?stroke="CHWHT" stroke-width="([\d.]+)"/.exec(
        white.slice(white.indexOf('<path')),
      )!;
    // The factor and the three decimals must match those of the drawing code, as the widths are
    // compared as text.
    expect(rim).toBe((Number(line) * 2.2).toFixed(3));
    expect(DAYMARK_SVGS['DAYMAR-SQUARE-BLACK']).not.toContain(`stroke-width="${rim}"`);
  });
});

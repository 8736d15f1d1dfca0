/*
 * Pins the sizes that line styles get from their chart units, and the paint that is built from
 * them. Picture and width must come from the same style, since the width sets the length at which
 * the picture repeats. Unknown names must fail while the style is built, not draw nothing later.
 */
import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { describe, expect, it } from 'vitest';
import { lineStyleCaseExpression, lineStyleImageId, lineStylePaint } from './line-style-paint.ts';
import { LINE_STYLES } from './line-styles.ts';

describe('the line styles', () => {
  it.each([
    ['ACHARE51', 3030, 536, 379, 67, 94.6875, 16.738951],
    ['ADMARE01', 304, 368, 38, 46, 9.5, 11.5],
    ['CBLARE51', 2739, 638, 342, 80, 85.59375, 20.02193],
    ['CBLSUB06', 2293, 584, 287, 73, 71.65625, 18.226154],
    ['PIPSOL05', 589, 222, 74, 28, 18.40625, 6.964527],
    ['PIPSOL06', 512, 146, 64, 18, 16, 4.5],
    ['RESARE51', 300, 332, 38, 42, 9.375, 10.361842],
    ['ERBLNA01', 2204, 74, 276, 9, 68.875, 2.245924],
    ['QUESMRK1', 1456, 574, 182, 72, 45.5, 18],
    ['TIDINF51', 3276, 380, 410, 48, 102.375, 11.985366],
  ])(
    'give %s its size on screen',
    (name, periodUnits, heightUnits, rasterW, rasterH, px, width) => {
      // For PIPSOL06, 512 units give 512 / 32 = 16 px and 512 / 8 = 64 raster pixels; 146 / 8
      // rounds to 18, and 16 * 18 / 64 = 4.5.
      expect(LINE_STYLES.get(name)).toMatchObject({
        name,
        periodUnits,
        heightUnits,
        rasterW,
        rasterH,
        periodPx: px,
        lineWidthPx: width,
      });
    },
  );

  it('are 56 in order, the last one whole', () => {
    expect(LINE_STYLES.size).toBe(56);
    // Each spread makes its own array, so the sort leaves the insertion order on the left as it
    // is.
    expect([...LINE_STYLES.keys()]).toEqual([...LINE_STYLES.keys()].sort());
    expect(LINE_STYLES.get('UNITMTR1')).toMatchObject({ colorToken: 'CHGRD', heightUnits: 926 });
  });
});

describe('line style paint', () => {
  const condition: ExpressionSpecification = ['has', 'PRODCT'];

  it('repeats the picture at its own width', () => {
    expect(lineStylePaint('CBLSUB06')).toEqual({
      'line-pattern': lineStyleImageId('CBLSUB06'),
      'line-width': 18.226154,
    });
  });

  it('picks picture and width by the same conditions', () => {
    expect(lineStyleCaseExpression([[condition, 'PIPSOL06']], 'PIPSOL05')).toEqual({
      'line-pattern': ['case', condition, 'LC:PIPSOL06', 'LC:PIPSOL05'],
      'line-width': ['case', condition, 4.5, 6.964527],
    });
  });

  // Each build is wrapped in a function so that it throws inside expect. With both names unknown
  // the default is reported, as it is looked up before the cases.
  it.each([
    [() => lineStylePaint('ACHARE5'), 'Unknown S-52 linestyle "ACHARE5". Known: 56 styles'],
    [() => lineStylePaint('acHARE51'), 'Unknown S-52 linestyle "acHARE51". Known: 56 styles'],
    [
      () => lineStyleCaseExpression([[condition, 'NOPAIR']], 'NODEFAULT'),
      'Unknown S-52 linestyle "NODEFAULT"',
    ],
    [
      () => lineStyleCaseExpression([[condition, 'NOPAIR']], 'PIPSOL05'),
      'Unknown S-52 linestyle "NOPAIR"',
    ],
  ])('names a style that it does not know (%#)', (build, message) => {
    // An Error object compares the whole message, where a string would accept a part of it.
    expect(build).toThrow(new Error(message));
  });
});

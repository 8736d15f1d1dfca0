/*
 * Builds symbol expressions from the look-up tables and runs them on sample features, so the tests
 * check the symbol that comes out and not the form of the expression. The first cases go through
 * `lookupTableExpression` and the simplified tables; the paper ones hand a table straight to
 * `lookupExpression`. The rest checks the tables themselves, then a small hand-made table with
 * image names of its own.
 */
import { describe, expect, it } from 'vitest';
import { PAPER_LOOKUP } from '../aids/paper-lookup.ts';
import { SIMPLIFIED_LOOKUP } from '../aids/simplified-lookup.ts';
import { evaluate } from '../language/evaluate.fixture.ts';
import {
  attributeConditionExpression,
  LOOKUP_SYMBOL_CLASSES,
  lookupExpression,
  lookupTableExpression,
} from './s52-aton-expressions.ts';

// A row looks at its own attributes only, so an extra CATLAM changes nothing, and names work in
// either letter case. Lists count as a whole and in order: with BCNSHP 6 and CONVIS 1, the colours
// 3,4,3 and 4,3,4 give different symbols.
it.each([
  { aid: 'BOYLAT', feature: { BOYSHP: 1, COLOUR: '3,4,3' }, symbol: 'BOYLAT14' },
  { aid: 'BOYLAT', feature: { boyshp: 1, colour: [3, 4, 3] }, symbol: 'BOYLAT14' },
  { aid: 'BOYLAT', feature: { BOYSHP: 1, CATLAM: 3, COLOUR: '3,4,3' }, symbol: 'BOYLAT14' },
  { aid: 'BOYLAT', feature: { BOYSHP: 1, COLOUR: '4,3,4,3' }, symbol: 'BOYDEF03' },
  { aid: 'BOYLAT', feature: { CATLAM: 10, COLOUR: '3,4' }, symbol: 'BOYDEF03' },
  { aid: 'BCNLAT', feature: { BCNSHP: 6, CONVIS: 1, COLOUR: '3,4,3' }, symbol: 'CAIRNS11' },
  { aid: 'BCNLAT', feature: { BCNSHP: 6, CONVIS: 1, COLOUR: '4,3,4' }, symbol: 'BCNLAT16' },
  { aid: 'BCNLAT', feature: { BCNSHP: 6, COLOUR: '3,4,3' }, symbol: 'BCNLAT15' },
  { aid: 'BCNLAT', feature: { BCNSHP: 6, COLOUR: 3 }, symbol: 'CAIRNS01' },
  { aid: 'BOYSPP', feature: { BOYSHP: 2, CATSPM: 52 }, symbol: 'BOYDEF03' },
  { aid: 'BOYSPP', feature: { BOYSHP: 2, CATSPM: '52,19' }, symbol: 'BOYSPP25' },
  { aid: 'BOYCAR', feature: { CATCAM: '3' }, symbol: 'BOYCAR03' },
  { aid: 'BOYCAR', feature: {}, symbol: 'BOYDEF03' },
])('draws a $aid $feature by $symbol', ({ aid, feature, symbol }) => {
  expect(evaluate(lookupTableExpression(aid), feature)).toBe(symbol);
});

// Free text is compared with its letter case: a capital W in INFORM is enough to lose BOYCAN77.
it.each([
  { aid: 'LITVES', feature: { COLOUR: 3 }, symbol: 'LITVES60' },
  { aid: 'LITVES', feature: { COLOUR: '3,4' }, symbol: 'LITVES01' },
  { aid: 'BOYSPP', feature: { BOYSHP: 2, INFORM: 'white/orange' }, symbol: 'BOYCAN77' },
  { aid: 'BOYSPP', feature: { BOYSHP: 2, INFORM: 'White/orange' }, symbol: 'BOYCAN62' },
  { aid: 'BCNCAR', feature: { BCNSHP: 3, COLOUR: '2,6' }, symbol: 'BCNTOW68' },
])('draws a $aid $feature on paper by $symbol', ({ aid, feature, symbol }) => {
  expect(evaluate(lookupExpression(PAPER_LOOKUP[aid]!), feature)).toBe(symbol);
});

describe('the look-up tables', () => {
  it('have the rows of both references, the fuller conditions first', () => {
    const counts = [SIMPLIFIED_LOOKUP, PAPER_LOOKUP].map((tables) =>
      Object.values(tables).map(({ rows }) => rows.length),
    );
    expect(counts).toEqual([
      [19, 4, 0, 0, 17, 0, 46, 4, 0, 6, 10, 0, 0, 0, 0, 0, 0],
      [68, 36, 14, 12, 56, 2, 42, 13, 7, 7, 42, 0, 0, 2, 2, 0, 0],
    ]);
    for (const { rows } of [SIMPLIFIED_LOOKUP, PAPER_LOOKUP].flatMap((tables) =>
      Object.values(tables),
    )) {
      // Branches keep the order of the rows and a `case` expression takes the first that holds, so
      // a row with fewer conditions must not stand before a fuller one that it could hide.
      // `toSorted` copies, which leaves `sizes` in table order for the comparison.
      const sizes = rows.map(({ attrs }) => attrs.length);
      expect(sizes).toEqual(sizes.toSorted((a, b) => b - a));
    }
  });

  it('give one symbol where a class has no rows, and fail for a class without a table', () => {
    expect(LOOKUP_SYMBOL_CLASSES.size).toBe(15);
    expect(lookupTableExpression('BOYISD')).toBe('BOYISD12');
    expect(lookupTableExpression('TOPMAR')).toBe('QUESMRK1');
    expect(() => lookupTableExpression('LIGHTS')).toThrow(
      's52-aton-expressions: no generated lookup for LIGHTS',
    );
  });
});

describe('images of another symbol family', () => {
  const table = {
    defaultSymbol: 'BASE',
    rows: [
      { attrs: [['HEIGHT', '1']] as const, symbol: 'TALL' },
      { attrs: [], symbol: 'ANY' },
    ],
  };

  it('leave out the rows that they have no image for', () => {
    // The TALL row is dropped before its condition is built, which is why HEIGHT, an attribute
    // with no declared type, does not throw here.
    const withoutTall = lookupExpression(table, (name) => (name === 'TALL' ? null : `x:${name}`));
    expect(evaluate(withoutTall, { HEIGHT: 1 })).toBe('x:ANY');
    expect(lookupExpression(table, () => null)).toBe('QUESMRK1');
  });

  it('fail for a row on an attribute of unknown type', () => {
    expect(() => lookupExpression(table)).toThrow(
      's52-aton-expressions: attribute HEIGHT has no declared S-57 type',
    );
    // A row without attributes becomes a bare `all`, which is true for any feature.
    expect(evaluate(attributeConditionExpression([]))).toBe(true);
  });
});

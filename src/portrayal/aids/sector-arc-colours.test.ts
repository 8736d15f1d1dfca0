/*
 * Checks which token a sector's arc takes from its colour codes, and which colour the map
 * expression then gives that token in the night, e-ink and default tables.
 */
import { expect, it } from 'vitest';
import { evaluate } from '../language/evaluate.fixture.ts';
import { sectorArcColourExpression, sectorArcToken } from './sector-arc-colours.ts';

// A repeated code is not merged: [1, 1] joins to "1,1", which matches no case, so it ends in CHMGD
// just as an empty list does.
it.each([
  { codes: [3], token: 'LITRD', night: '#880000' },
  { codes: [3, 1], token: 'LITRD', night: '#880000' },
  { codes: [1, 4], token: 'LITGN', night: '#006600' },
  { codes: [6], token: 'LITYW', night: '#887800' },
  { codes: [1, 1], token: 'CHMGD', night: '#481848' },
  { codes: [5], token: 'CHMGD', night: '#481848' },
  { codes: [1, 3, 4], token: 'CHMGD', night: '#481848' },
  { codes: [], token: 'CHMGD', night: '#481848' },
  { codes: [3], obscured: true, token: 'CHBRN', night: '#382410' },
])('draws the arc of $codes in $token', ({ codes, obscured = false, token, night }) => {
  expect(sectorArcToken(codes, obscured)).toBe(token);
  expect(evaluate(sectorArcColourExpression('NIGHT'), { arcColourToken: token })).toBe(night);
});

it.each(['EINK_MONO', 'EINK_NIGHT'] as const)('tells red, green and white apart in %s', (table) => {
  const arcs = ['LITRD', 'LITGN', 'LITYW'].map((arcColourToken) =>
    evaluate(sectorArcColourExpression(table), { arcColourToken }),
  );
  expect(new Set(arcs).size).toBe(3);
});

// With no property to match, the expression falls through to its last entry, CHMGD in the DAY
// table.
it('draws an arc without a token as magenta', () => {
  expect(evaluate(sectorArcColourExpression())).toBe('#c545c3');
});

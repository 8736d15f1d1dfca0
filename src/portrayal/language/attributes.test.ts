import { describe, expect, it } from 'vitest';
import {
  enumeratedAttributeCondition,
  firstListedMatchExpression,
  listAttributeCondition,
  listHasAnyCondition,
  listMatchExpression,
  stringAttributeCondition,
} from './attributes.ts';
import { evaluate } from './evaluate.fixture.ts';

it.each([
  { feature: { CATCAM: 1 }, holds: true },
  { feature: { CATCAM: '1' }, holds: true },
  { feature: { catcam: 1 }, holds: true },
  { feature: { CATCAM: 2, catcam: 1 }, holds: false },
  { feature: {}, holds: false },
])('a feature $feature has the one code 1: $holds', ({ feature, holds }) => {
  expect(evaluate(enumeratedAttributeCondition('CATCAM', '1'), feature)).toBe(holds);
});

it.each([
  { colour: '3,4,3', holds: true },
  { colour: '[3,4,3]', holds: true },
  { colour: '["3","4","3"]', holds: true },
  { colour: [3, 4, 3], holds: true },
  { colour: ['3', '4', '3'], holds: true },
  { colour: '3, 4, 3', holds: false },
  { colour: '4,3,4', holds: false },
  { colour: '3,4', holds: false },
  { colour: 3, holds: false },
  { colour: null, holds: false },
])('the colours $colour are exactly 3,4,3: $holds', ({ colour, holds }) => {
  expect(evaluate(listAttributeCondition('COLOUR', '3,4,3'), { COLOUR: colour })).toBe(holds);
  expect(evaluate(listAttributeCondition('COLOUR', '3,4,3'), { colour })).toBe(holds);
});

it('compares free text to the letter', () => {
  const condition = stringAttributeCondition('INFORM', 'white/orange');
  expect(evaluate(condition, { INFORM: 'white/orange' })).toBe(true);
  expect(evaluate(condition, { INFORM: 'White/Orange' })).toBe(false);
});

describe('codes held by a list', () => {
  it.each([
    { value: '["11"]', holds: false },
    { value: '["11","1"]', holds: true },
    { value: 1, holds: true },
    { value: '[1]', holds: true },
    { value: [1], holds: true },
    { value: '1,5', holds: false },
    { value: undefined, holds: false },
  ])('$value holds 1 or 8: $holds', ({ value, holds }) => {
    expect(evaluate(listHasAnyCondition('CATLIT', ['1', '8']), { CATLIT: value })).toBe(holds);
  });

  const rows = [
    ['3', 'R '],
    ['4', 'G '],
    ['6', 'Y '],
  ] as const;

  it.each([
    { colour: '["4","3"]', first: 'G ', topRow: 'R ' },
    { colour: ['9', '6', '4'], first: 'Y ', topRow: 'G ' },
    { colour: 3, first: 'R ', topRow: 'R ' },
    { colour: '[6]', first: 'Y ', topRow: 'Y ' },
    { colour: '[4,3]', first: '-', topRow: '-' },
    { colour: undefined, first: '-', topRow: '-' },
  ])('$colour lists "$first" first, and "$topRow" stands highest', ({ colour, first, topRow }) => {
    const feature = { COLOUR: colour };
    expect(evaluate(firstListedMatchExpression('COLOUR', rows, '-'), feature)).toBe(first);
    expect(evaluate(listMatchExpression('COLOUR', rows, '-'), feature)).toBe(topRow);
  });
});

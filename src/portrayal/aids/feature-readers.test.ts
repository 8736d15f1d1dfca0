import { describe, expect, it } from 'vitest';
import {
  codeListNames,
  firstListCode,
  parseCodeList,
  parseNumberList,
  parseSignalGroup,
  pickLinkedFeature,
  readLnamList,
} from './feature-readers.ts';

const COLOUR_NAMES = { 1: 'White', 3: 'Red' };

describe('list attributes', () => {
  it.each([
    { form: 'a comma list', value: '3,1', numbers: [3, 1], codes: [3, 1], first: 3 },
    { form: 'a semicolon list', value: ' 3 ; 1 ', numbers: [3, 1], codes: [3, 1], first: 3 },
    { form: 'a JSON list of numbers', value: '[3,1]', numbers: [3, 1], codes: [3, 1], first: 3 },
    { form: 'a JSON list of texts', value: '["3","1"]', numbers: [3, 1], codes: [3, 1], first: 3 },
    { form: 'a list', value: ['3', 1], numbers: [3, 1], codes: [3, 1], first: 3 },
    { form: 'one number', value: 3, numbers: [3], codes: [3], first: 3 },
    { form: 'repeats and gaps', value: '3,,3,x', numbers: [3, 0, 3], codes: [3, 3], first: 3 },
    { form: 'no number', value: 'x', numbers: [], codes: [], first: null },
    { form: 'broken JSON', value: '[3,1', numbers: [1], codes: [1], first: null },
    { form: 'an empty JSON list', value: '[]', numbers: [], codes: [], first: null },
    { form: 'the empty text', value: '', numbers: [0], codes: [], first: 0 },
    { form: 'nothing', value: undefined, numbers: [], codes: [], first: null },
  ])('reads $form', ({ value, numbers, codes, first }) => {
    expect(parseNumberList(value)).toEqual(numbers);
    expect(parseCodeList(value)).toEqual(codes);
    expect(firstListCode(value)).toBe(first);
  });

  it('names the known codes once each, in the order of the list', () => {
    expect(codeListNames('3,1,3,99', COLOUR_NAMES)).toEqual(['Red', 'White']);
  });
});

it.each([
  { group: '(2+1)', counts: [2, 1] },
  { group: '2', counts: [2] },
  { group: '(2', counts: [2] },
  { group: '2.5', counts: [2.5] },
  { group: '(2)(1)', counts: null },
  { group: '2+1+', counts: null },
  { group: '()', counts: null },
  { group: '0', counts: null },
  { group: '', counts: null },
  { group: undefined, counts: null },
])('reads the signal group "$group"', ({ group, counts }) => {
  expect(parseSignalGroup(group)).toEqual(counts);
});

describe('the part that belongs to a structure', () => {
  const near = { properties: { LNAM: ' aa01 ' }, distance: 1 };
  const far = { properties: { LNAM: 'AA02' }, distance: 9 };
  const pick = (structure: Record<string, unknown>) =>
    pickLinkedFeature(structure, [far, near], ({ distance }) => distance);

  it('is the one it refers to, however the references are written', () => {
    for (const references of [' aa02 , ', '["aa02 ",""]', ['AA02']]) {
      expect(readLnamList(references).map((name) => name.toUpperCase())).toEqual(['AA02']);
      expect(pick({ LNAM_REFS: references })).toBe(far);
    }
  });

  it('is the nearest only when the structure refers to none', () => {
    expect(pick({})).toBe(near);
    expect(pick({ LNAM_REFS: 'AA77' })).toBeNull();
    expect(pickLinkedFeature({}, [], () => 0)).toBeNull();
  });
});

import { expect, it } from 'vitest';
import { describeDayboard, fogSignalCodeFromText, navAidNumberLabel } from './aid-words.ts';
import { LIGHT_COLOURS } from './light-colours.ts';

it.each([
  { name: 'Nun 4', colour: 3, label: 'R "4"' },
  { name: 'Entrance Lighted Buoy 14A ', colour: 4, label: 'G "14A"' },
  { name: 'Buoy 12', colour: 1, label: '"12"' },
  { name: 'Buoy 7 ', colour: null, label: '"7"' },
  { name: 'Buoy 12a', colour: 3, label: 'Buoy 12a' },
  { name: 'Race Rock', colour: 3, label: 'Race Rock' },
  { name: undefined, colour: 3, label: '' },
])('labels "$name" in colour $colour as $label', ({ name, colour, label }) => {
  expect(navAidNumberLabel(name, colour)).toBe(label);
});

it.each([
  { text: 'point judith whistle buoy', code: 8 },
  { text: 'horn and siren', code: 3 },
  { text: 'nauto (2)', code: 4 },
  { text: 'cape hornby', code: null },
  { text: 'bells', code: null },
  { text: '', code: null },
  { text: undefined, code: null },
])('finds the fog signal $code in "$text"', ({ text, code }) => {
  expect(fogSignalCodeFromText(text)).toBe(code);
});

it.each([
  {
    board: ['Triangle, point up', 'Red', null, 2],
    text: 'Triangle, point up — Red · 2 boards charted',
  },
  { board: ['Square', 'Red, White', 'Squared', 1], text: 'Square — Red, White (Squared)' },
  { board: [null, null, null, 1], text: 'Dayboard' },
] as const)(
  'describes a dayboard as "$text"',
  ({ board: [shape, colour, pattern, count], text }) => {
    expect(describeDayboard({ shape, colour, pattern, count })).toBe(text);
  },
);

it('knows every colour of a light by name, letter and display colour', () => {
  expect(Object.keys(LIGHT_COLOURS)).toHaveLength(13);
  expect(LIGHT_COLOURS[5]).toEqual({ name: 'Blue', abbr: 'Bu', hex: '#3b82f6' });
});

/*
 * Fixes what house colours become in five colour tables, first as single values through
 * houseThemeColour and then inside an SVG text through recolourSvgForTheme.
 */
import { expect, it } from 'vitest';
import {
  HOUSE_COLOURS,
  HOUSE_INK,
  houseThemeColour,
  recolourSvgForTheme,
} from './house-colours.ts';

const { 1: WHITE, 3: RED, 5: BLUE, 6: YELLOW } = HOUSE_COLOURS;

// Day keeps the capitals of a colour, while a capped colour comes back in lower case even where
// the cap changes nothing, as with red at dusk.
it.each([
  { colour: HOUSE_INK, shown: ['#101418', '#101418', '#c8aa78', '#000000', '#aaaaaa'] },
  { colour: WHITE, shown: ['#F8FAFC', '#afb0b2', '#757677', '#ffffff', '#ffffff'] },
  { colour: YELLOW, shown: ['#FFC805', '#d9aa03', '#937201', '#aaaaaa', '#aaaaaa'] },
  { colour: RED, shown: ['#E5484D', '#e5484d', '#d34246', '#555555', '#555555'] },
  { colour: BLUE, shown: ['#3E63DD', '#3e63dd', '#3e63dd', '#555555', '#555555'] },
  { colour: '#000000', shown: ['#000000', '#000000', '#000000', '#000000', '#aaaaaa'] },
])('$colour is $shown by day, dusk, night and on e-paper', ({ colour = '', shown }) => {
  const tables = ['DAY', 'DUSK', 'NIGHT', 'EINK_MONO', 'EINK_NIGHT'] as const;
  expect(tables.map((table) => houseThemeColour(colour, table))).toEqual(shown);
});

it('recolours hex fills and strokes of a drawing alone', () => {
  // At night #fff is first widened to #ffffff; none, the token CHBLK and the id do not match and
  // stay.
  const svg = '<path fill="none" stroke="#fff"/><path fill="#101418" stroke="CHBLK" id="#fff"/>';
  expect(recolourSvgForTheme(svg, 'DAY')).toBe(svg);
  expect(recolourSvgForTheme(svg, 'NIGHT')).toBe(
    '<path fill="none" stroke="#767676"/><path fill="#c8aa78" stroke="CHBLK" id="#fff"/>',
  );
});

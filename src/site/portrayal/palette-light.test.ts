/*
 * Pins down how house colours and icons come out in the different colour tables. Colour arithmetic
 * is checked first, then whole colours and drawings, and last the style expressions, which are
 * evaluated against small features as the renderer would do. Expected colours are written out as
 * literals, so a change to a palette or a ceiling shows up here.
 */
import { describe, expect, it } from 'vitest';
import type { ColourTableName } from './catalogue/colour-tables.ts';
import { evaluate } from './expressions/evaluate.fixture.ts';
import {
  capLuminance,
  DUSK_CEILING,
  HOUSE_CLASS_ICONS,
  HOUSE_COLOURS,
  HOUSE_INK,
  houseColourExpression,
  houseIconSvg,
  houseLightColourExpression,
  houseThemeColour,
  linearToSrgbByte,
  NIGHT_MUTED_INK,
  nearestEinkGrey,
  nearestEinkNightGrey,
  parseHexColour,
  recolourSvgForTheme,
  srgbToLinear,
} from './palette-light.ts';

describe('colours', () => {
  it('reads six hex digits and nothing else', () => {
    // The hash is optional, and two digits make one byte: A1 is 161, B2 is 178 and C3 is 195.
    expect(parseHexColour('A1B2C3')).toEqual([161, 178, 195]);
    for (const text of ['abc', '#abcd', '#12345g', '#1234567']) {
      expect(() => parseHexColour(text)).toThrow(
        `palette-light: "${text}" is not a #rrggbb colour`,
      );
    }
  });

  it('goes to linear light and back without loss', () => {
    const bytes = Array.from({ length: 256 }, (_, byte) => byte);
    // Runs through all 256 bytes, because rounding could go wrong at a single value, above all
    // near the switch from the linear part of the curve to the power part.
    expect(bytes.map((byte) => linearToSrgbByte(srgbToLinear(byte)))).toEqual(bytes);
  });

  it('dims to the ceiling of dusk and night, and takes the nearest grey', () => {
    expect(capLuminance('#ffffff', DUSK_CEILING)).toBe('#b0b0b0');
    expect(NIGHT_MUTED_INK).toBe('#897350');
    expect(nearestEinkGrey('#000000')).toBe('#000000');
    // Black is no candidate at night, so the darkest grey that is left wins.
    expect(nearestEinkNightGrey('#000000')).toBe('#555555');
  });
});

const { 1: WHITE, 3: RED, 5: BLUE, 6: YELLOW } = HOUSE_COLOURS;

// The colours stand in the order of the tables listed in the test body. Letter case matters: by
// day the string is returned untouched, while the dimming tables write it anew in lower case even
// when the colour does not change, as with red at dusk. Ink and pure black turn light on e-paper
// at night, although the nearest grey to black there would be #555555.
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
  const svg = '<path fill="none" stroke="#fff"/><path fill="#101418" stroke="CHBLK" id="#fff"/>';
  expect(recolourSvgForTheme(svg, 'DAY')).toBe(svg);
  // The short #fff is widened to six digits before it is dimmed. The word none, the colour token
  // and the id have to come through unchanged.
  expect(recolourSvgForTheme(svg, 'NIGHT')).toBe(
    '<path fill="none" stroke="#767676"/><path fill="#c8aa78" stroke="CHBLK" id="#fff"/>',
  );
});

// Covers attribute names in lower case, codes given as text, and absent or unlisted codes, which
// take the fallback: BCNSHP 7 has no icon of its own and gives the generic beacon.
it.each([
  { objectClass: 'BOYLAT', feature: { BOYSHP: 8 }, icon: 'buoy-super' },
  { objectClass: 'BOYLAT', feature: { boyshp: 1 }, icon: 'buoy-conical' },
  { objectClass: 'BOYSPP', feature: {}, icon: 'buoy-pillar' },
  { objectClass: 'BCNSPP', feature: { BCNSHP: 7 }, icon: 'beacon-generic' },
  { objectClass: 'BOYCAR', feature: { CATCAM: 4 }, icon: 'cardinal-w' },
  { objectClass: 'BCNCAR', feature: {}, icon: 'cardinal-n' },
  { objectClass: 'DAYMAR', feature: { TOPSHP: '29' }, icon: 'daymark-triangle' },
  { objectClass: 'DAYMAR', feature: { TOPSHP: 6 }, icon: 'daymark-square' },
  { objectClass: 'LIGHTS', feature: {}, icon: 'light-flare' },
])('$objectClass $feature is drawn as $icon', ({ objectClass, feature, icon }) => {
  expect(evaluate(HOUSE_CLASS_ICONS[objectClass]?.(), feature)).toBe(`zavo:${icon}`);
});

// A mark takes the first chromatic colour in the feature's own order, so green before red gives 4.
// For a light, white beside one other colour is passed over, while red with green gives the grey
// of code 7. The unlisted code 13 gives grey for both.
it.each([
  { colour: '["1","3"]', mark: 3, light: 3 },
  { colour: '["3","1","3"]', mark: 3, light: 7 },
  { colour: '["4","3"]', mark: 4, light: 7 },
  { colour: '["4","1"]', mark: 4, light: 4 },
  { colour: 2, mark: 2, light: 7 },
  { colour: 13, mark: 7, light: 7 },
])('COLOUR $colour tints a mark as $mark and a light as $light', ({ colour, mark, light }) => {
  const feature = { COLOUR: colour };
  const table: ColourTableName = 'NIGHT';
  const shown = (code: number) => houseThemeColour(HOUSE_COLOURS[code] ?? '', table);
  expect(evaluate(houseColourExpression(table), feature)).toBe(shown(mark));
  expect(evaluate(houseLightColourExpression(table), feature)).toBe(shown(light));
});

it('draws the hatches of the world in strokes of their own', () => {
  // The lookbehind keeps only the colour itself, and the set folds repeated strokes into one, so a
  // single entry proves that all hex strokes share a colour.
  const strokes = (name: string, table: ColourTableName) =>
    new Set(houseIconSvg(name, table)?.match(/(?<=stroke=")#\w+/g));
  expect(strokes('hatch-uncharted', 'DAY')).toEqual(new Set(['#5B7383']));
  expect(strokes('hatch-uncharted', 'EINK_MONO')).toEqual(new Set(['#555555']));
  expect(strokes('hatch-nocoverage', 'EINK_NIGHT')).toEqual(new Set(['#555555']));
  expect(houseIconSvg('no-such-icon', 'DAY')).toBeNull();
});

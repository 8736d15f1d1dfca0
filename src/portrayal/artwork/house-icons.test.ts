/*
 * Checks the set of house icons and the colours they take in the tables. The tinted icons, those
 * in full colour and the patterns must together make up HOUSE_ICON_SVGS. coloursOf reads fills and
 * strokes back from the SVG text, to be compared with the palette and with the greys of e-paper.
 */
import { expect, it } from 'vitest';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { HOUSE_COLOURS } from './house-colours.ts';
import { houseIconSvg, TINTED_HOUSE_ICONS } from './house-icon-images.ts';
import { HOUSE_ICON_SVGS } from './house-icons.ts';
import { svgPixelSize } from './symbol-theming.ts';

const FULL_COLOUR = [
  ...['cardinal-n', 'cardinal-e', 'cardinal-s', 'cardinal-w'],
  ...['isolated-danger', 'safe-water', 'badge-sound', 'badge-radar'],
];
const PATTERNS = ['hatch-nocoverage', 'hatch-uncharted', 'eink-dots', 'eink-hatch', 'eink-danger'];

/**
 * A null drawing gives an empty list. stroke-width and the like are not taken, because the equals
 * sign must follow the name directly.
 */
const coloursOf = (svg: string | null) =>
  [...(svg ?? '').matchAll(/(?:fill|stroke)="([^"]+)"/g)]
    .map(([, colour]) => colour!)
    .filter((colour) => colour !== 'none');

it('draws every icon and pattern of the house', () => {
  const names = [...TINTED_HOUSE_ICONS, ...FULL_COLOUR, ...PATTERNS];
  expect(Object.keys(HOUSE_ICON_SVGS).sort()).toEqual(names.sort());
  for (const [name, svg] of Object.entries(HOUSE_ICON_SVGS)) {
    expect(svgPixelSize(svg), name).not.toBeNull();
  }
});

it('colours its icons from the house palette, so that every table can dim them', () => {
  const palette = Object.values(HOUSE_COLOURS);
  for (const name of FULL_COLOUR) {
    // The palette is the value under test and the icon's colours are the part it must contain. The
    // comparison is exact, so a hex code in other capitals fails.
    expect(palette, name).toEqual(expect.arrayContaining(coloursOf(HOUSE_ICON_SVGS[name]!)));
    expect(coloursOf(houseIconSvg(name, 'EINK_MONO')).join(), name).toMatch(
      /^(#(000000|555555|aaaaaa|ffffff),?)+$/,
    );
  }
});

it('keeps the hatches apart from the ground that they lie on', () => {
  const hatch = (name: string, table: 'DAY' | 'EINK_MONO' | 'EINK_NIGHT') =>
    coloursOf(houseIconSvg(name, table));
  expect(hatch('hatch-nocoverage', 'EINK_MONO')).toEqual(['#aaaaaa']);
  // The usual recolouring is passed by here: houseIconSvg puts EINK_GREYS.DARK into the strokes.
  expect(hatch('hatch-nocoverage', 'EINK_NIGHT')).toEqual(['#555555']);
  expect(hatch('hatch-uncharted', 'DAY')).toEqual(['#5B7383']);
  expect(hatch('eink-dots', 'EINK_MONO')).toEqual(['#000000']);
  expect(hatch('eink-dots', 'EINK_NIGHT')).toEqual(['#aaaaaa']);
});

it('draws the hatches of the world in strokes of their own', () => {
  const strokes = (name: string, table: ColourTableName) =>
    new Set(houseIconSvg(name, table)?.match(/(?<=stroke=")#\w+/g));
  expect(strokes('hatch-uncharted', 'DAY')).toEqual(new Set(['#5B7383']));
  expect(strokes('hatch-uncharted', 'EINK_MONO')).toEqual(new Set(['#555555']));
  expect(strokes('hatch-nocoverage', 'EINK_NIGHT')).toEqual(new Set(['#555555']));
  expect(houseIconSvg('no-such-icon', 'DAY')).toBeNull();
});

import { expect, it } from 'vitest';
import { HOUSE_COLOURS, houseThemeColour } from '../artwork/house-colours.ts';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { evaluate } from '../language/evaluate.fixture.ts';
import {
  HOUSE_CLASS_ICONS,
  houseColourExpression,
  houseLightColourExpression,
} from './house-marks.ts';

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

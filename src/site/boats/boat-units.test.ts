import { expect, it } from 'vitest';
import { readMeasure } from './boat-units.ts';

const FOOT = 0.3048;
type Reading = [text: string, inMetres: number | null, inFeet: number | null];

it.each<Reading>([
  ['1.8', 1.8, 1.8 * FOOT],
  ['1,8', 1.8, 1.8 * FOOT],
  [' 1. ', 1, FOOT],
  ['.5', 0.5, 0.5 * FOOT],
  ...['1.7 m', '1,7M', '1.7 Metres', '1.7meter'].map((text): Reading => [text, 1.7, 1.7]),
  ...['5.5 ft', "5'6", '5’ 6”', '5′6″', '5 FT 6 in', '5 feet 6 inches', '5foot6'].map(
    (text): Reading => [text, 5.5 * FOOT, 5.5 * FOOT],
  ),
  ...['', '5 1/2', '5 6', "5'18", '5 m 6', '180 cm', '-1', 'deep'].map(
    (text): Reading => [text, null, null],
  ),
])('reads "%s" as %s m in a form in metres, %s m in one in feet', (text, inMetres, inFeet) => {
  const read = [readMeasure(text, 'meters'), readMeasure(text, 'feet')];
  const written = (metres: number | null) => metres?.toFixed(4);
  expect(read.map(written)).toEqual([inMetres, inFeet].map(written));
});

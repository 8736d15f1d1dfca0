import { expect, it } from 'vitest';
import {
  capLuminance,
  DUSK_CEILING,
  linearToSrgbByte,
  NIGHT_MUTED_INK,
  nearestEinkGrey,
  nearestEinkNightGrey,
  parseHexColour,
  srgbToLinear,
} from './palette-light.ts';

it('reads six hex digits and nothing else', () => {
  expect(parseHexColour('A1B2C3')).toEqual([161, 178, 195]);
  for (const text of ['abc', '#abcd', '#12345g', '#1234567']) {
    expect(() => parseHexColour(text)).toThrow(`palette-light: "${text}" is not a #rrggbb colour`);
  }
});

it('goes to linear light and back without loss', () => {
  const bytes = Array.from({ length: 256 }, (_, byte) => byte);
  expect(bytes.map((byte) => linearToSrgbByte(srgbToLinear(byte)))).toEqual(bytes);
});

it('dims to the ceiling of dusk and night, and takes the nearest grey', () => {
  expect(capLuminance('#ffffff', DUSK_CEILING)).toBe('#b0b0b0');
  expect(NIGHT_MUTED_INK).toBe('#897350');
  expect(nearestEinkGrey('#000000')).toBe('#000000');
  expect(nearestEinkNightGrey('#000000')).toBe('#555555');
});

import { expect, it } from 'vitest';
import { formatDms } from './format-dms.ts';

it.each([
  [42.36, true, '42°21′36.0″N'],
  [-71.05, false, '71°03′00.0″W'],
  [-0.9999999, true, '1°00′00.0″S'],
  [0, false, '0°00′00.0″E'],
])('writes %d as %s', (value, isLatitude, text) => {
  expect(formatDms(value, isLatitude)).toBe(text);
});

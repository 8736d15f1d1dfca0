import { expect, it } from 'vitest';
import { formatDegreesMinutes } from './degrees.ts';

it.each([
  [41.375, -70.7555, '41°22.5′ N 70°45.3′ W'],
  [41.125, -71.5, '41°07.5′ N 71°30.0′ W'],
  [10.99999, 0, '11°00.0′ N 0°00.0′ E'],
  [-9.99999, 179.99999, '10°00.0′ S 180°00.0′ E'],
])('%s, %s is %s', (lat, lon, text) => {
  expect(formatDegreesMinutes(lat, lon)).toBe(text);
});

import { expect, it } from 'vitest';
import { solarAltitude } from './solar-altitude.ts';

// Almanac: the sun's centre stands 0.833 degrees under the horizon at sunrise and sunset.
it.each([
  ['sunset in London at midsummer', '2024-06-20T20:21:00Z', 51.5074, -0.1278, -0.833],
  ['sunrise in Sydney at new year', '2024-12-31T18:47:00Z', -33.8688, 151.2093, -0.833],
  ['sunset in New York at midwinter', '2024-12-21T21:32:00Z', 40.7128, -74.006, -0.833],
  ['noon on the Tropic of Cancer', '2024-06-20T12:02:00Z', 23.437, 0, 90],
  ['midnight at the North Cape', '2024-06-20T22:18:00Z', 71.17, 25.78, 4.6],
])('%s', (_, at, latitude, longitude, altitude) => {
  const found = solarAltitude(Date.parse(at), latitude, longitude);
  expect(Math.abs(found - altitude)).toBeLessThan(0.25);
});

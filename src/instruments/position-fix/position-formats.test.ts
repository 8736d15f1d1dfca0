import { expect, it } from 'vitest';
import { formatDegreesMinutes } from '../../lib/degrees.ts';
import {
  formatBearingTrue,
  formatCoordinateField,
  formatCourse,
  formatDurationWords,
  formatElapsedClock,
  formatFixAge,
  formatKnots,
  formatLatitudeText,
  formatPositionText,
  formatRange,
  parseCoordinateField,
} from './position-formats.ts';

it.each([
  [formatElapsedClock(-3), '0:00'],
  [formatElapsedClock(59.9), '0:59'],
  [formatElapsedClock(3725), '1:02:05'],
  [formatElapsedClock(90_061), '1d 01:01:01'],
  [formatElapsedClock(Number.NaN), '—'],
  [formatDurationWords(1), '1 second'],
  [formatDurationWords(59.9), '59 seconds'],
  [formatDurationWords(3599), '59 minutes'],
  [formatDurationWords(3660), '1 hour 1 minute'],
  [formatDurationWords(90_000), '25 hours'],
  [formatDurationWords(Number.POSITIVE_INFINITY), 'An unknown time'],
  [formatBearingTrue(4.5), '005°T'],
  [formatBearingTrue(359.6), '000°T'],
  [formatBearingTrue(null), '—'],
  [formatKnots(5), '9.7'],
  [formatKnots(-0.1), '—'],
  [formatCourse(359.6), '000'],
  [formatCourse(-5), '355'],
  [formatRange(1852, 'metric'), '1.00 nm'],
  [formatRange(100, 'imperial'), '328 ft'],
  [formatRange(Number.NaN, 'metric'), '—'],
  [formatFixAge(-5), '0 s'],
  [formatFixAge(89_499), '89 s'],
  [formatFixAge(89_500), '2 min'],
  [formatFixAge(5_340_000), '89 min'],
  [formatFixAge(5_400_000), '2 h'],
  [formatPositionText(10, -20), '10.00000° N  20.00000° W'],
  [formatPositionText(-0.5, 0), '0.50000° S  0.00000° E'],
  [formatCoordinateField(-0.5), '-0.50000'],
])('%s', (written, expected) => {
  expect(written).toBe(expected);
});

const [BUOY_LAT, BUOY_LON] = [42.345, -70.92166666666667];
it.each([
  ['  12.5 ', 'lat', 12.5],
  ['-70,5', 'lon', -70.5],
  ['70 55.3 W', 'lon', BUOY_LON],
  ['w70°55′18″', 'lon', BUOY_LON],
  ['−70° 55.3', 'lon', BUOY_LON],
  [formatDegreesMinutes(BUOY_LAT, BUOY_LON), 'lat', BUOY_LAT],
  [formatDegreesMinutes(BUOY_LAT, BUOY_LON), 'lon', BUOY_LON],
  [formatPositionText(BUOY_LAT, BUOY_LON), 'lon', BUOY_LON],
  ['42°20.7′ N / 70°55.3′ W', 'lat', BUOY_LAT],
  ['42°20.7′ N; 70°55.3′ W', 'lon', BUOY_LON],
  [formatLatitudeText(-BUOY_LAT), 'lat', -BUOY_LAT],
  [' ', 'lat', null],
  ['70 55.3 W', 'lat', null],
  ['42 N', 'lon', null],
  ['-70 W', 'lon', null],
  ['70 61 W', 'lon', null],
  ['70.5.3 W', 'lon', null],
  ['E 70 W', 'lon', null],
  ['70º55.3′ W', 'lon', BUOY_LON],
  // Pasted behind the figure that was there.
  ['42.3570042°21.4′ N', 'lat', null],
  ['42.35700 42°21.4′ N 71°01.8′ W', 'lat', null],
  ['north', 'lat', null],
] as const)('reads "%s" as a %s: %s', (text, field, degrees) => {
  const read = parseCoordinateField(text, field);
  if (degrees === null) expect(read).toBeNull();
  else expect(read).toBeCloseTo(degrees, 5);
});

import { expect, it } from 'vitest';
import {
  formatBearingTrue,
  formatCoordinateField,
  formatDurationWords,
  formatElapsedClock,
  formatFixAge,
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
  [parseCoordinateField('  12.5 '), 12.5],
  [parseCoordinateField(' '), null],
  [parseCoordinateField('12.5 N'), null],
])('%s', (written, expected) => {
  expect(written).toBe(expected);
});

import { expect, it } from 'vitest';
import {
  formatDepth,
  formatDistance,
  formatDistanceNm,
  formatDistanceWords,
  formatLength,
  formatLengthWords,
} from './units.ts';

it.each([
  [formatDepth(2.04, 'metric'), '2 m'],
  [formatDepth(2.06, 'metric'), '2.1 m'],
  [formatDepth(-0.04, 'metric'), '0 m'],
  [formatDepth(-0.01, 'imperial'), '0.0 ft'],
  [formatDepth(2, 'imperial'), '6.6 ft'],
  [formatDepth(Number.NaN, 'metric'), '—'],
  [formatLength(12.345, 'metric', 2), '12.35 m'],
  [formatLengthWords(Number.NaN, 'imperial', 1), 'an unstated number of feet'],
  [formatDistance(1851, 'imperial'), '6073 ft'],
  [formatDistance(1852, 'imperial'), '1.0 nm'],
  [formatDistance(999.6, 'metric'), '1000 m'],
  [formatDistance(1000, 'metric'), '1.0 km'],
  [formatDistanceWords(10, 'imperial'), '33 feet'],
  [formatDistanceWords(Number.POSITIVE_INFINITY, 'metric'), 'an unstated distance'],
  [formatDistanceNm(925, 'metric'), '925 m'],
  [formatDistanceNm(926, 'metric'), '0.50 nm'],
  [formatDistanceNm(18519, 'metric'), '10.00 nm'],
  [formatDistanceNm(18520, 'metric'), '10 nm'],
])('%s', (text, expected) => {
  expect(text).toBe(expected);
});

import { expect, it } from 'vitest';
import { pickScaleLength, scaleSegments } from './scale-length.ts';

it.each([
  { meters: 1500, units: 'imperial', label: '2,000 ft', segments: 4 },
  { meters: 3000, units: 'imperial', label: '1 mi', segments: 4 },
  { meters: 999, units: 'metric', label: '500 m', segments: 5 },
  { meters: 1000, units: 'metric', label: '1 km', segments: 5 },
  { meters: 2500, units: 'metric', label: '2 km', segments: 4 },
  { meters: 0, units: 'metric', label: '', segments: 5 },
] as const)('scales $meters m in $units by $label', ({ meters, units, label, segments }) => {
  const length = pickScaleLength(meters, units);
  expect([length.label, scaleSegments(length)]).toEqual([label, segments]);
  expect(length.meters).toBeLessThanOrEqual(meters);
});

import { expect, it } from 'vitest';
import { horizonZoom } from './horizon.ts';

it('stands on deck where the horizon is 15 miles away', () => {
  const fieldOfView = (2 * Math.atan(1 / 3) * 180) / Math.PI;
  expect(horizonZoom(0, 900, fieldOfView)).toBeCloseTo(17.21, 2);
});

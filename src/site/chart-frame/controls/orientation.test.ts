import { expect, it } from 'vitest';
import {
  isAstray,
  orientationCamera,
  orientationDiffers,
  orientationStatus,
} from './orientation.ts';

it.each([
  ['north-up', 123, false, false, { bearing: 0, pitch: 0 }],
  ['cog-up', -10, true, false, { bearing: 350, pitch: 45 }],
  ['cog-up', null, true, true, { bearing: null, pitch: 85 }],
] as const)('%s on course %s, 3D %s, horizon %s', (mode, course, is3d, isHorizon, target) => {
  expect(orientationCamera(mode, course, is3d, isHorizon)).toEqual(target);
});

it.each([
  [{ bearing: 359, pitch: 0 }, { bearing: 0.9, pitch: 0 }, undefined, false],
  [{ bearing: 359, pitch: 0 }, { bearing: 1, pitch: 0 }, undefined, true],
  [{ bearing: 0, pitch: 0 }, { bearing: 9, pitch: 0 }, 10, false],
  [{ bearing: 40, pitch: 0 }, { bearing: null, pitch: 0 }, undefined, false],
  [{ bearing: 40, pitch: 0 }, { bearing: null, pitch: 45 }, undefined, true],
])('from %o to %o by %s: moves %s', (current, target, threshold, moves) => {
  expect(orientationDiffers(current, target, threshold)).toBe(moves);
});

it('waits for a course only when the chart is to follow one', () => {
  expect(orientationStatus('cog-up', null)).toBe('awaiting-course');
  expect(orientationStatus('north-up', null)).toBe('holding');
});

it.each([
  ['north-up', false, { bearing: 359, pitch: 0 }, false],
  ['north-up', false, { bearing: 24, pitch: 0 }, true],
  ['north-up', false, { bearing: 0, pitch: 30 }, true],
  ['north-up', true, { bearing: 0, pitch: 30 }, false],
  ['cog-up', false, { bearing: 24, pitch: 0 }, false],
] as const)('%s, 3D %s, at %o: astray %s', (mode, is3d, stance, expected) => {
  expect(isAstray(mode, is3d, stance)).toBe(expected);
});

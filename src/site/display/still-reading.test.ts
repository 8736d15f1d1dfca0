/*
 * Compares a base reading with one that differs in a single property, close to both sides of each
 * limit.
 */
import { expect, it } from 'vitest';
import { type DrawnReading, ownShipRedrawNeeded } from './still-reading.ts';

const reading = (change: {
  x?: number;
  /**
   * Null means that there is no course; left out, it is 355, just short of north.
   */
  course?: number | null;
  accuracyM?: number;
  stale?: boolean;
}) =>
  ({
    state: {
      kind: 'fixed',
      sample: {
        longitude: change.x ?? 0,
        latitude: 0,
        accuracyM: null,
        speedMps: 2,
        courseDegreesTrue: change.course === undefined ? 355 : change.course,
        at: 0,
      },
    },
    stale: change.stale ?? false,
    running: true,
    gate: null,
    quality: { tier: 'ordinary', accuracyM: change.accuracyM ?? 10 },
  }) satisfies DrawnReading;

// From 355 to 4 is a turn of 9 degrees across north, and to 5 one of 10. An accuracy of 12.5 is
// exactly 1.25 times 10.
it.each([
  [{ x: 5 }, false],
  [{ x: 6 }, true],
  [{ x: Number.NaN }, true],
  [{ course: 4 }, false],
  [{ course: 5 }, true],
  [{ course: null }, true],
  [{ accuracyM: 12.4 }, false],
  [{ accuracyM: 12.5 }, true],
  [{ stale: true }, true],
] as const)('%j: %s', (change, isNeeded) => {
  const project = ([x, y]: [number, number]) => ({ x, y });
  expect(ownShipRedrawNeeded(reading({}), reading(change), project)).toBe(isNeeded);
});

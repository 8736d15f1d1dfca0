/*
 * Feeds one trail function ever longer stretches of the same track, so that each call builds on
 * what the earlier calls left behind. The order of the calls therefore matters.
 */
import { expect, it } from 'vitest';
import { newPassage } from './passage-model.ts';
import type { PassagePoint } from './passage-record.ts';
import { createRecordedTrail } from './recorded-trail.ts';

const point = (second: number): PassagePoint => ({
  latitude: 42,
  longitude: -71 + second / 10_000,
  at: second * 1_000,
  accuracyM: null,
  sogKnots: null,
  cogDegreesTrue: null,
});

it('grows with a passage, stays broken at its pauses, and thins what lies far back', () => {
  const trailOf = createRecordedTrail();
  const points = Array.from({ length: 9_000 }, (_, second) => point(second));
  // The pause lies between points 99 and 100, so the first run holds 100 points and point 100
  // begins the second.
  const pauses = [{ start: 99_000, end: 100_000, kind: 'paused' }] as const;
  const upTo = (count: number) =>
    trailOf({ ...newPassage('a', 0), points: points.slice(0, count), pauses });
  expect(upTo(1)).toEqual([]);
  expect(upTo(101).map(({ length }) => length)).toEqual([100]);
  // With 101 points, point 100 stands alone and is not shown; the next one makes it a run of two.
  expect(upTo(102).map(({ length }) => length)).toEqual([100, 2]);
  const counts = new Set<number>();
  for (let count = 103; count <= points.length; count += 41) counts.add(upTo(count).flat().length);
  expect(Math.max(...counts)).toBeLessThanOrEqual(4_000);
  const [first, second] = upTo(points.length);
  expect([first?.at(0), first?.at(-1), second?.at(0), second?.at(-1)]).toEqual(
    [0, 99, 100, 8_999].map((index) => points[index]),
  );
  // The same array, not an equal one: a call without new points must not build another.
  expect(upTo(points.length)).toBe(upTo(points.length));
});

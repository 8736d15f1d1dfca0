import { expect, it } from 'vitest';
import { createDistanceCount } from './distance-count.ts';
import { newPassage, recordPassageFix } from './passage-model.ts';
import type { PassagePoint } from './passage-record.ts';

const point = (minute: number): PassagePoint => ({
  latitude: 42 + minute / 60,
  longitude: -71,
  at: minute * 60_000,
  accuracyM: null,
  sogKnots: null,
  cogDegreesTrue: null,
});

it('leaves a gap out also where the track was looked at before the gap was told of', () => {
  const distanceOf = createDistanceCount();
  const grow = (points: readonly PassagePoint[], added: PassagePoint) => {
    (points as PassagePoint[]).push(added);
    return points;
  };
  const before = [0, 1, 2].reduce(
    (passage, minute) => recordPassageFix(passage, point(minute), undefined, grow),
    newPassage('a', 0),
  );
  expect(distanceOf(before)).toBeCloseTo(2, 1);
  const after = recordPassageFix(before, point(30), undefined, grow);
  distanceOf(before);
  expect(distanceOf(after)).toBeCloseTo(2, 1);
});

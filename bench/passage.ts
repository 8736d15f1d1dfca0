/*
 * Builds a passage of 36,000 points in memory, then times two things: adding a fix together with
 * renewing the trail and the distance, and parsing a stored copy.
 */
import { createDistanceCount } from '../src/site/logbook/distance-count.ts';
import { newPassage, recordPassageFix } from '../src/site/logbook/passage-model.ts';
import { type PassageRecord, parsePassage } from '../src/site/logbook/passage-record.ts';
import { createRecordedTrail } from '../src/site/logbook/recorded-trail.ts';
import { type Figure, medianMs } from './measure.ts';

const TEN_HOURS = 36_000;

/** What ten hours at one fix a second cost: each further fix, and reading them all again. */
export default async function (): Promise<Figure[]> {
  const points = Array.from({ length: TEN_HOURS }, (_, second) => fixAt(second));
  let passage: PassageRecord = { ...newPassage('long', 0), points };
  const [trailOf, distanceOf] = [createRecordedTrail(), createDistanceCount()];
  // Replaces `passage`, so each run continues from the last. The trail and distance functions are
  // made once, outside, so they are the same ones in every run.
  const sail = () => {
    passage = recordPassageFix(passage, fixAt(passage.points.length));
    return [trailOf(passage), distanceOf(passage)];
  };
  // Copied before the timed runs, so the reading has exactly 36,000 points.
  const stored: unknown = structuredClone(passage);
  return [
    { name: 'Passage, a fix after ten hours', value: await medianMs(sail, 99), unit: 'ms' },
    {
      name: 'Passage, ten hours read',
      unit: 'ms',
      value: await medianMs(() => parsePassage(stored)),
    },
  ];
}

/**
 * The course wraps at 360: second 725 gives 5.
 */
const fixAt = (second: number) => ({
  latitude: 42 + Math.sin(second / 3000) / 3,
  longitude: -71 + second / 50_000,
  at: second * 1000,
  accuracyM: 5,
  sogKnots: 6.1,
  cogDegreesTrue: second % 360,
});

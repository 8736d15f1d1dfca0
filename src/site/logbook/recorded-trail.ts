import { thinTrail } from '../own-ship/own-ship-lines.ts';
import { passageSegments } from './passage-model.ts';
import type { PassagePoint, PassageRecord } from './passage-record.ts';

/** More than a chart draws of a trail. */
const MOST_POINTS = 4_000;

type Runs = readonly (readonly { latitude: number; longitude: number }[])[];

/**
 * The track of a passage that grows, in runs of two points and more: a fix adds to it, and what
 * lies far back is thinned now and then, so that the last hour costs no more than the first.
 */
export function createRecordedTrail(): (passage: PassageRecord) => Runs {
  const empty = { id: '', counted: 0, limit: MOST_POINTS, runs: [] as Runs, shown: [] as Runs };
  let trail = empty;
  return (passage) => {
    const { id, points } = passage;
    if (trail.id !== id || points.length < trail.counted) trail = { ...empty, id };
    if (points.length === trail.counted) return trail.shown;
    let runs = joined(trail.runs, newRuns(passage, trail.counted));
    let { limit } = trail;
    // A run of one point may yet go on; thinning would drop it.
    if (runs.flat().length > limit && runs.at(-1)!.length > 1) {
      runs = thinTrail(runs, 0, MOST_POINTS / 2);
      limit = Math.max(MOST_POINTS, 2 * runs.flat().length);
    }
    const shown = runs.filter((run) => run.length > 1);
    trail = { id, counted: points.length, limit, runs, shown };
    return shown;
  };
}

/** Beginning with the last point that was counted, unless there is none. */
const newRuns = (passage: PassageRecord, counted: number): PassagePoint[][] =>
  passageSegments({ ...passage, points: passage.points.slice(Math.max(0, counted - 1)) });

function joined(before: Runs, [first = [], ...others]: PassagePoint[][]): Runs {
  const last = before.at(-1);
  return last
    ? [...before.slice(0, -1), [...last, ...first.slice(1)], ...others]
    : [first, ...others];
}

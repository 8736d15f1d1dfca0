import { KNOTS_PER_MPS } from '../../lib/geodesy.ts';

/** The speed over ground of the last fixes, on which the time to the target rests. */
export interface SogSample {
  at: number;
  /** Null when the fix stated none. */
  knots: number | null;
}

export const SPEED_TUNING = {
  windowMs: 45_000,
  /** Shorter than this, an average says nothing. */
  warmupMs: 20_000,
  mostAgeMs: 90_000,
  gapMs: 90_000,
  /** Below this speed no time of arrival is given. */
  floorKnots: 0.5,
};

/** The samples with one more; they begin anew after a gap or when the clock was set back. */
export function addSogSample(
  samples: readonly SogSample[],
  speedMps: number | null,
  at: number,
): readonly SogSample[] {
  const last = samples.at(-1);
  if (!Number.isFinite(at) || last?.at === at) return samples;
  const isNew = !last || at < last.at || at - last.at > SPEED_TUNING.gapMs;
  const isStated = speedMps !== null && Number.isFinite(speedMps);
  const sample = { at, knots: isStated ? Math.max(0, speedMps * KNOTS_PER_MPS) : null };
  const kept = isNew ? [] : samples.filter((each) => each.at >= at - SPEED_TUNING.windowMs);
  return [...kept, sample];
}

/** Null while there is none yet. A fix without a speed counts as one at rest. */
export function averageSog(samples: readonly SogSample[], now: number): number | null {
  const fresh = freshSogSamples(samples, now);
  const [first, last] = [fresh[0], fresh.at(-1)];
  if (!first || !last || last.at - first.at < SPEED_TUNING.warmupMs) return null;
  return fresh.reduce((sum, { knots }) => sum + (knots ?? 0), 0) / fresh.length;
}

export type TimeToWaypoint =
  | { kind: 'value'; seconds: number }
  | { kind: 'no-fix' | 'no-speed' | 'warming-up' | 'below-floor' };

/** The time to the target, if all of the boat's speed were made good toward it. */
export function estimateTimeToWaypoint(
  samples: readonly SogSample[],
  distanceM: number,
  now: number,
): TimeToWaypoint {
  if (freshSogSamples(samples, now).every(({ knots }) => knots === null))
    return { kind: 'no-speed' };
  const knots = averageSog(samples, now);
  if (knots === null) return { kind: 'warming-up' };
  return knots < SPEED_TUNING.floorKnots
    ? { kind: 'below-floor' }
    : { kind: 'value', seconds: (distanceM / knots) * KNOTS_PER_MPS };
}

const freshSogSamples = (samples: readonly SogSample[], now: number): readonly SogSample[] =>
  samples.filter(({ at }) => now - at <= SPEED_TUNING.mostAgeMs);

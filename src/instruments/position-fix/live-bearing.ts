import { distanceAndBearing, type Position } from '../../lib/geodesy.ts';
import type { FixSample, QualityTier } from './fix-sample.ts';

export const LIVE_FIX_TUNING = {
  /** A mark made from an older fix says so. */
  staleFixMs: 10_000,
  /** An older fix no longer tells where the boat is. */
  liveFixMaxAgeMs: 30_000,
};

/** Whether a bearing and range holds now, and why not. */
export type LiveState =
  | { kind: 'live'; fixAgeMs: number }
  | { kind: 'stopped'; fixAgeMs: number }
  | { kind: 'hidden' | 'not-locating' | 'no-fix-yet' | 'no-mark-position' };

/** Both figures are there exactly while the state is live. */
export interface BearingRange {
  bearingDegreesTrue: number | null;
  distanceMeters: number | null;
  live: LiveState;
}

type TimedPosition = Pick<FixSample, 'latitude' | 'longitude' | 'at'>;

export interface LiveOptions {
  /** The page is out of sight, and what it shows is not kept up. */
  hidden?: boolean;
  locating?: boolean;
  /** False when the fix is the last one known, and no usable one follows it. */
  current?: boolean;
  tuning?: typeof LIVE_FIX_TUNING;
}

/** The bearing and range from the boat to a target, and whether they are live. */
export function liveBearingAndRange(
  target: Position,
  fix: TimedPosition | null,
  now: number,
  { hidden = false, locating = true, current = true, tuning = LIVE_FIX_TUNING }: LiveOptions = {},
): BearingRange {
  if (hidden) return none({ kind: 'hidden' });
  if (!locating) return none({ kind: 'not-locating' });
  if (!fix || !isValidPosition(fix)) return none({ kind: 'no-fix-yet' });
  const aheadMs = fix.at - now;
  // A fix from far ahead was stamped before the clock was set back.
  const fixAgeMs = aheadMs > tuning.liveFixMaxAgeMs ? aheadMs : Math.max(0, -aheadMs);
  if (!current || fixAgeMs > tuning.liveFixMaxAgeMs) return none({ kind: 'stopped', fixAgeMs });
  const { distanceMeters, initialBearingDegreesTrue } = distanceAndBearing(
    fix.latitude,
    fix.longitude,
    target.latitude,
    target.longitude,
  );
  if (!Number.isFinite(distanceMeters + initialBearingDegreesTrue))
    return none({ kind: 'no-fix-yet' });
  return {
    bearingDegreesTrue: initialBearingDegreesTrue,
    distanceMeters,
    live: { kind: 'live', fixAgeMs },
  };
}

const none = (live: LiveState): BearingRange => ({
  bearingDegreesTrue: null,
  distanceMeters: null,
  live,
});

export const isValidPosition = ({ latitude, longitude }: Position): boolean =>
  Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180;

/** Where and when a person went over board. */
export type MobMark =
  | {
      kind: 'positioned';
      latitude: number;
      longitude: number;
      droppedAt: number;
      fixAt: number;
      accuracyM: number | null;
      tier: QualityTier;
    }
  /** Made without a usable position. */
  | { kind: 'timed'; droppedAt: number; reason: 'not-located' };

export function buildMobMark(
  droppedAt: number,
  fix: (TimedPosition & Pick<FixSample, 'accuracyM'>) | null,
  tier: QualityTier | null,
): MobMark {
  if (!fix || !tier || !isValidPosition(fix))
    return { kind: 'timed', droppedAt, reason: 'not-located' };
  const { latitude, longitude, accuracyM, at: fixAt } = fix;
  return { kind: 'positioned', latitude, longitude, droppedAt, fixAt, accuracyM, tier };
}

/** How old the fix was when the mark was made. */
export const mobFixAgeMs = ({
  droppedAt,
  fixAt,
}: Extract<MobMark, { kind: 'positioned' }>): number => Math.max(0, droppedAt - fixAt);

export interface MobSolution extends BearingRange {
  elapsedSeconds: number;
}

/** The way back to the mark. */
export function solveMob(
  mark: MobMark,
  fix: TimedPosition | null,
  now: number,
  options?: LiveOptions,
): MobSolution {
  const back =
    mark.kind === 'timed'
      ? none({ kind: 'no-mark-position' })
      : liveBearingAndRange(mark, fix, now, options);
  return { elapsedSeconds: Math.max(0, now - mark.droppedAt) / 1000, ...back };
}

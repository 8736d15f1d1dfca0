import type { Position } from '../../lib/geodesy.ts';

/** How far a fix can be trusted, the best first. */
export type QualityTier = 'ordinary' | 'degraded' | 'unusable';

/** The grade of a fix whose source states no metres, and the words that the grade rests on. */
export interface UnstatedQuality {
  tier: QualityTier;
  basis: string;
}

/** One fix, alike from every source. */
export interface FixSample extends Position {
  /** The radius that the source states; null when it states none. */
  accuracyM: number | null;
  speedMps: number | null;
  courseDegreesTrue: number | null;
  /** Milliseconds since the epoch, by the clock of the machine that read the fix. */
  at: number;
  /** Only beside an `accuracyM` of null, from a source that grades its fixes another way. */
  unstated?: UnstatedQuality;
}

/**
 * What an instrument says a position is when it was not measured; "bare" is one that comes without a
 * word of how it was found, and how well.
 */
export type NotMeasured = 'estimated' | 'manual' | 'simulated' | 'bare';

/** What a line or message added to the fix that is being put together. */
export type CycleOutcome =
  { kind: 'pending' } | { kind: 'noFix'; said?: NotMeasured } | { kind: 'fix'; sample: FixSample };

export const PENDING: CycleOutcome = { kind: 'pending' };

/** The metres that a fix states; null also for a figure that none can be, such as 0. */
export function statedAccuracy({ accuracyM }: Pick<FixSample, 'accuracyM'>): number | null {
  return accuracyM !== null && Number.isFinite(accuracyM) && accuracyM > 0 ? accuracyM : null;
}

/** True for a fix without an accuracy in metres, which is graded by other evidence. */
export const cannotStateMetres = ({ accuracyM, unstated }: FixSample): boolean =>
  accuracyM === null && unstated !== undefined;

import type { VesselClass } from './ais-report.ts';

/** How often transponders report, which tells when one has gone quiet. */
const VESSELS = {
  A: { underWayMs: 10_000, restingMs: 180_000, restingBelowKnots: 3 },
  B: { underWayMs: 30_000, restingMs: 180_000, restingBelowKnots: 2 },
} as const;
export const ATON_INTERVAL_MS = 180_000;
/** A distress beacon calls in one burst a minute, however fast it drifts. */
export const BEACON_INTERVAL_MS = 60_000;

const STALE_AFTER_INTERVALS = 3;
const DROP_AFTER_INTERVALS = 6;

export function nominalIntervalOf(vesselClass: VesselClass, sogKnots: number | null): number {
  const { underWayMs, restingMs, restingBelowKnots } = VESSELS[vesselClass];
  return sogKnots === null || sogKnots < restingBelowKnots ? restingMs : underWayMs;
}

export type Staleness = 'current' | 'stale';

export const stalenessOf = (ageMs: number, intervalMs: number): Staleness | 'gone' => {
  if (ageMs > DROP_AFTER_INTERVALS * intervalMs) return 'gone';
  return ageMs > STALE_AFTER_INTERVALS * intervalMs ? 'stale' : 'current';
};

import type { AisAton, AisPosition } from './ais-report.ts';
import type { Staleness } from './report-age.ts';

interface Heard {
  ageMs: number;
  staleness: Staleness;
}

/** A vessel or beacon as last heard, with what it has said of itself before. */
export interface AisTarget extends Omit<AisPosition, 'kind'>, Heard {
  callSign: string | null;
}

/** An aid to navigation as last heard. */
export interface AisAid extends Omit<AisAton, 'kind'>, Heard {}

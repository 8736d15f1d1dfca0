import type { NotMeasured } from '../position-fix/fix-sample.ts';

/** What the last cycle was made of; values name the PGN that they came from. */
export interface N2kFixCycleRecord {
  outcome: 'fix' | 'noFix';
  source: number;
  method: number | null;
  hdop: number | null;
  satellites: number | null;
  /** The device counted 0 satellites beside an HDOP, so the count is not believed. */
  satellitesDisregarded: boolean;
  position: '129029' | '129025' | null;
  speed: '129026' | null;
  course: '129026' | null;
  /** The other device that lent speed and course. */
  motionSource?: number;
  courseNotRead: 'magnetic' | 'noReference' | null;
  accuracy: '129542' | null;
  /** Null also for a device without a fix that sends nothing but empty rapid positions. */
  refusal: { method: number; said: NotMeasured | null } | null;
}

export const newCycle = (source: number): N2kFixCycleRecord => ({
  outcome: 'fix',
  source,
  method: null,
  hdop: null,
  satellites: null,
  satellitesDisregarded: false,
  position: null,
  speed: null,
  course: null,
  courseNotRead: null,
  accuracy: null,
  refusal: null,
});

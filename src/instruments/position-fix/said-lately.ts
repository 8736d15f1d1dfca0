import { elapsedMs } from '../../lib/elapsed.ts';

/** What was said beside a position counts for fixes of so much later. */
export const SAID_COUNTS_FOR_MS = 3000;

/** What was said, for as long as it counts. */
export const saidLately = <Said extends { at: number }>(
  said: Said | null | undefined,
  now: number,
): Said | null => (said && elapsedMs(said.at, now) <= SAID_COUNTS_FOR_MS ? said : null);

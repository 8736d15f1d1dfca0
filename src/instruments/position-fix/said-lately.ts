/** What was said beside a position counts for fixes of so much later. */
export const SAID_COUNTS_FOR_MS = 3000;

/** What was said, for as long as it counts by a clock that is never set back. */
export const saidLately = <Said extends { at: number }>(
  said: Said | null | undefined,
  now: number,
): Said | null => (said && now - said.at <= SAID_COUNTS_FOR_MS ? said : null);

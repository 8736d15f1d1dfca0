/**
 * Milliseconds since a moment. A moment that lies ahead was noted before the clock was set back: it
 * counts as long ago, so that no window, wait or limit stands still until the clock is there again.
 */
export const elapsedMs = (since: number, now: number): number =>
  now < since ? Number.POSITIVE_INFINITY : now - since;

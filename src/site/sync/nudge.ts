/**
 * Turns a stream of requests into one run under way and one that waits: whoever asks meanwhile shares
 * the one that hasn't begun, which will find their change.
 */
export function nudged<Outcome>(run: () => Promise<Outcome>): () => Promise<Outcome> {
  let tail: Promise<unknown> = Promise.resolve();
  let waiting: Promise<Outcome> | null = null;
  return () => {
    if (waiting) return waiting;
    const next = tail.then(() => {
      waiting = null;
      return run();
    });
    waiting = next;
    tail = next.catch(() => undefined);
    return next;
  };
}

const LONGEST_WAIT_MS = 2_500;
const WAIT_WITHOUT_NEWS_MS = 1_200;

/** Acts once the browser has time to spare, or has been busy for long. Returns what calls it off. */
export function whenIdle(act: () => void): () => void {
  if (typeof requestIdleCallback === 'function') {
    const request = requestIdleCallback(act, { timeout: LONGEST_WAIT_MS });
    return () => cancelIdleCallback(request);
  }
  const timer = setTimeout(act, WAIT_WITHOUT_NEWS_MS);
  return () => clearTimeout(timer);
}

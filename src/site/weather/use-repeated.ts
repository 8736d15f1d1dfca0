import { useEffect } from 'react';
import { elapsedMs } from '../../lib/elapsed.ts';
import { onPageVisibilityChange } from '../device/page-hidden.ts';

/** A dead line behind a living router doesn't tell when it is back. */
const RETRY_MS = 60_000;

/**
 * Does the work at once and then every so often, one run at a time: a new one cancels the last.
 * After a sleep it doesn't wait for its timer, nor after the device has found its network again, nor
 * when the work answers that nobody could be reached.
 */
export function useRepeated(
  work: ((signal: AbortSignal) => Promise<'cut off' | undefined>) | null,
  everyMs: number,
): void {
  useEffect(() => {
    if (!work) return;
    let run = new AbortController();
    let begunAt = 0;
    let retry: ReturnType<typeof setTimeout> | undefined;
    const begin = async () => {
      run.abort();
      clearTimeout(retry);
      run = new AbortController();
      begunAt = Date.now();
      const { signal } = run;
      const end = await work(signal);
      if (end === 'cut off' && !signal.aborted) retry = setTimeout(begin, RETRY_MS);
    };
    const beginWhenDue = () => {
      if (elapsedMs(begunAt, Date.now()) >= everyMs) void begin();
    };
    void begin();
    const timer = setInterval(begin, everyMs);
    const endSight = onPageVisibilityChange(beginWhenDue);
    window.addEventListener('online', begin);
    return () => {
      run.abort();
      clearTimeout(retry);
      clearInterval(timer);
      endSight();
      window.removeEventListener('online', begin);
    };
  }, [work, everyMs]);
}

import { useEffect } from 'react';
import { elapsedMs } from '../../lib/elapsed.ts';
import { onPageVisibilityChange } from '../device/page-hidden.ts';

/**
 * Does the work at once and then every so often, one run at a time: a new one cancels the last.
 * After a sleep it doesn't wait for its timer, nor after the device has found its network again.
 */
export function useRepeated(
  work: ((signal: AbortSignal) => Promise<void>) | null,
  everyMs: number,
): void {
  useEffect(() => {
    if (!work) return;
    let run = new AbortController();
    let begunAt = 0;
    const begin = () => {
      run.abort();
      run = new AbortController();
      begunAt = Date.now();
      void work(run.signal);
    };
    const beginWhenDue = () => {
      if (elapsedMs(begunAt, Date.now()) >= everyMs) begin();
    };
    begin();
    const timer = setInterval(begin, everyMs);
    const endSight = onPageVisibilityChange(beginWhenDue);
    window.addEventListener('online', begin);
    return () => {
      run.abort();
      clearInterval(timer);
      endSight();
      window.removeEventListener('online', begin);
    };
  }, [work, everyMs]);
}

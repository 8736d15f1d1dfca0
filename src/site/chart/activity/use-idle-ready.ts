import { startTransition, useEffect, useState } from 'react';

const IDLE_TIMEOUT_MS = 2_500;
const IDLE_FALLBACK_MS = 1_200;

/** True once the browser has had time to spare, and from then on. */
export function useIdleReady(enabled: boolean): boolean {
  const [ready, setReady] = useState(false);
  useEffect(() => {
    if (!enabled || ready) return;
    // Much is drawn for the first time then; the chart goes on moving meanwhile.
    const done = () => startTransition(() => setReady(true));
    if (typeof requestIdleCallback === 'function') {
      const request = requestIdleCallback(done, { timeout: IDLE_TIMEOUT_MS });
      return () => cancelIdleCallback(request);
    }
    const timer = setTimeout(done, IDLE_FALLBACK_MS);
    return () => clearTimeout(timer);
  }, [enabled, ready]);
  return ready;
}

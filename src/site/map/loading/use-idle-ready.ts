import { startTransition, useEffect, useState } from 'react';
import { whenIdle } from '../../ui/when-idle.ts';

/** True once the browser has had time to spare, and from then on. */
export function useIdleReady(enabled: boolean): boolean {
  const [ready, setReady] = useState(false);
  useEffect(() => {
    if (!enabled || ready) return;
    // Much is drawn for the first time then; the chart goes on moving meanwhile.
    return whenIdle(() => startTransition(() => setReady(true)));
  }, [enabled, ready]);
  return ready;
}

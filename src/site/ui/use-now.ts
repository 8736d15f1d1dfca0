import { useEffect, useState } from 'react';
import { onPageVisibilityChange } from '../device/page-hidden.ts';

/** The time, read anew every so often and at once when the page comes back to the screen. */
export function useNow(everyMs: number): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const read = () => setNow(Date.now());
    read();
    const timer = setInterval(read, everyMs);
    const endSight = onPageVisibilityChange(read);
    window.addEventListener('pageshow', read);
    return () => {
      clearInterval(timer);
      endSight();
      window.removeEventListener('pageshow', read);
    };
  }, [everyMs]);
  return now;
}

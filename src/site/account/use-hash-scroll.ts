import { useEffect } from 'react';
import { useLocation } from 'react-router';

/** What is above the place may still grow when it first appears. */
const HASH_SCROLL_SETTLE_MS = 500;
/** How many frames to wait for a part of the page whose code is still loading. */
const HASH_SCROLL_MAX_FRAMES = 120;

/** Scrolls to the part of the page that the address names, once it is there. */
export function useHashScroll(enabled: boolean): void {
  const { hash } = useLocation();
  useEffect(() => {
    const id = enabled ? idIn(hash) : null;
    if (!id) return;
    let frame = 0;
    let settling: ReturnType<typeof setTimeout> | undefined;
    const scroll = () => {
      const place = document.getElementById(id);
      place?.scrollIntoView({ block: 'start' });
      return place !== null;
    };
    const look = (left: number) => {
      frame = requestAnimationFrame(() => {
        if (scroll()) settling = setTimeout(scroll, HASH_SCROLL_SETTLE_MS);
        else if (left > 1) look(left - 1);
      });
    };
    look(HASH_SCROLL_MAX_FRAMES);
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(settling);
    };
  }, [enabled, hash]);
}

function idIn(hash: string): string | null {
  if (hash.length < 2) return null;
  try {
    return decodeURIComponent(hash.slice(1));
  } catch {
    return null;
  }
}

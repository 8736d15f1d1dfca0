import { useEffect, useRef } from 'react';
import { useLocation } from 'react-router';
import { showsKeptText } from './kept-text.ts';

/**
 * Stands after a page's screen, so that it runs once the screen is there: a new page starts at the
 * place its address names, else at its top.
 */
export function ScrollOnArrival() {
  const { pathname, hash } = useLocation();
  const shown = useRef<string | null>(null);
  useEffect(() => {
    const isNewPage = shown.current !== pathname;
    shown.current = pathname;
    // The reader may be in the middle of the same text already.
    if (showsKeptText()) return;
    const target = hash.length > 1 ? document.getElementById(decode(hash.slice(1))) : null;
    if (target) target.scrollIntoView();
    else if (isNewPage) window.scrollTo(0, 0);
  }, [pathname, hash]);
  return null;
}

function decode(fragment: string): string {
  try {
    return decodeURIComponent(fragment);
  } catch {
    return fragment;
  }
}

import { useEffect, useRef } from 'react';
import { useLocation } from 'react-router';
import { showsKeptText } from './kept-text.ts';

/** The browser itself tells of the page that it opens. */
let isOpening = true;

/**
 * Stands after a page's screen, so that it runs once the screen is there: a new page starts at the
 * place its address names, else at its top. The focus goes there too: left on the link that was pressed,
 * nobody would hear of the new page, and the keys would go on from the old place.
 */
export function ScrollOnArrival() {
  const { pathname, hash } = useLocation();
  const shown = useRef<string | null>(null);
  useEffect(() => {
    const isNewPage = shown.current !== pathname;
    shown.current = pathname;
    const target = hash.length > 1 ? document.getElementById(decode(hash.slice(1))) : null;
    if (isNewPage && !isOpening) focusAt(target ?? document.querySelector<HTMLElement>('main h1'));
    isOpening = false;
    // The reader may be in the middle of the same text already.
    if (showsKeptText()) return;
    if (target) target.scrollIntoView();
    else if (isNewPage) window.scrollTo(0, 0);
  }, [pathname, hash]);
  return null;
}

function focusAt(element: HTMLElement | null): void {
  if (!element) return;
  element.tabIndex = -1;
  // A frame would make it look like something to press.
  element.style.outlineStyle = 'none';
  element.focus({ preventScroll: true });
}

function decode(fragment: string): string {
  try {
    return decodeURIComponent(fragment);
  } catch {
    return fragment;
  }
}

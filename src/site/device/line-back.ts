import { isPageHidden, onPageVisible } from './page-hidden.ts';

/** A dead line behind a living router doesn't tell when it is back. */
const LOOK_MS = 30_000;

/** Settles when a line may be back, also for a page out of sight. */
export const lineMaybeBack = (): Promise<void> =>
  new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      endSight();
      globalThis.removeEventListener?.('online', end);
      resolve();
    };
    const timer = setTimeout(end, LOOK_MS);
    const endSight = onPageVisible(end);
    globalThis.addEventListener?.('online', end);
  });

/** Calls whenever a line may be back, while the page is in sight; returns the end. */
export function onLineMaybeBack(listener: () => void): () => void {
  const look = () => {
    if (!isPageHidden()) listener();
  };
  const timer = setInterval(look, LOOK_MS);
  const endSight = onPageVisible(listener);
  window.addEventListener('online', look);
  return () => {
    clearInterval(timer);
    endSight();
    window.removeEventListener('online', look);
  };
}

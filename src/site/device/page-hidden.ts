import { readWindowShownBridge } from '../../desktop-bridge/desktop-bridge.ts';

/** True when nobody can see the page. The desktop's window knows better than its page. */
export function isPageHidden(): boolean {
  if (typeof document === 'undefined' || document.visibilityState !== 'hidden') return false;
  try {
    return readWindowShownBridge()?.shown() !== true;
  } catch {
    return true;
  }
}

/** Calls whenever the page may have come into sight or gone out of it; returns the end. */
export function onPageVisibilityChange(listener: () => void): () => void {
  if (typeof document === 'undefined') return () => {};
  document.addEventListener('visibilitychange', listener);
  const endWindow = attempt(() => readWindowShownBridge()?.subscribe(listener));
  return () => {
    document.removeEventListener('visibilitychange', listener);
    attempt(() => endWindow?.());
  };
}

/** Calls whenever the page comes into sight; returns the end. */
export const onPageVisible = (listener: () => void): (() => void) =>
  onPageVisibilityChange(() => {
    if (!isPageHidden()) listener();
  });

function attempt<Answer>(act: () => Answer): Answer | undefined {
  try {
    return act();
  } catch {
    return undefined;
  }
}

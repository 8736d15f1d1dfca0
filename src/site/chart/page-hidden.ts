import { readWindowShownBridge } from '../sync/desktop-bridge.ts';

/** True when nobody can see the page. The desktop's window knows better than its page. */
export function isPageHidden(): boolean {
  if (typeof document === 'undefined' || document.visibilityState !== 'hidden') return false;
  try {
    return readWindowShownBridge()?.shown() !== true;
  } catch {
    return true;
  }
}

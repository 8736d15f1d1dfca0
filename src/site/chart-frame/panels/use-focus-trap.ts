/*
 * Moves the keyboard focus into a panel as it opens, returns it on closing and, if asked, keeps
 * Tab inside. Two separate effects do this, so that switching `trap` while the panel is open
 * changes the key handling without moving the focus.
 */
import { type RefObject, useLayoutEffect } from 'react';

const FOCUSABLE = [
  'a[href]',
  'button:enabled',
  'input:enabled',
  'select:enabled',
  'textarea:enabled',
  '[tabindex]:not([tabindex="-1"])',
].join(',');

/** An open panel takes the focus and gives it back; with `trap` the Tab key stays inside it. */
export function useFocusTrap(
  open: boolean,
  trap: boolean,
  panel: RefObject<HTMLElement | null>,
): void {
  useLayoutEffect(() => {
    const element = panel.current;
    if (!open || !element) return;
    // Null if the focus is already inside: then it is neither moved now nor given back later.
    const before = element.contains(document.activeElement) ? null : document.activeElement;
    if (before) element.focus({ preventScroll: true });
    return () => {
      const focused = document.activeElement;
      // If the user has already focused something outside the panel, the focus stays there. It
      // goes back only from inside the panel or from nowhere.
      const isFree = !focused || focused === document.body || element.contains(focused);
      if (before instanceof HTMLElement && before.isConnected && isFree) {
        before.focus({ preventScroll: true });
      }
    };
  }, [open, panel]);

  useLayoutEffect(() => {
    const element = panel.current;
    if (!open || !trap || !element) return;
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Tab') return;
      const target = nextInside(element, event.shiftKey);
      if (!target) return;
      event.preventDefault();
      target.focus();
    };
    element.addEventListener('keydown', onKey, true);
    return () => element.removeEventListener('keydown', onKey, true);
  }, [open, trap, panel]);
}

/** Where Tab goes instead of leaving the panel; null where it stays inside anyway. */
function nextInside(panel: HTMLElement, backwards: boolean): HTMLElement | null {
  const inside = [...panel.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) => !element.closest('[aria-hidden="true"], [inert]'),
  );
  const [first, last] = [inside[0], inside.at(-1)];
  // With nothing to focus inside, the panel itself is the target, so Tab still cannot leave.
  if (!first || !last) return panel;
  const focused = document.activeElement;
  // With buttons A, B and C, Shift+Tab on A goes to C and Tab on C goes to A. On B the result is
  // null and the browser moves the focus itself.
  if (backwards) return focused === first || focused === panel ? last : null;
  return focused === last ? first : null;
}

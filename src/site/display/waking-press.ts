/** All that one press sends to what lies under it, in this order. */
const PRESS = [
  ...['pointerdown', 'touchstart', 'pointerup', 'touchend'],
  ...['mousedown', 'mouseup', 'click', 'contextmenu'],
];

const FADED = '[data-night-watch="hide"]';

/**
 * A control that has faded away only comes back when it is touched: who wakes the screen in the dark
 * can't know what lies under the finger. Returns the end.
 */
export function ignoreWakingPresses(isRevealed: () => boolean): () => void {
  /** The control whose press is ignored until the next one begins. */
  let woken: Element | null = null;
  const onPress = (event: Event) => {
    const { target, type } = event;
    const control = target instanceof Element ? target.closest(FADED) : null;
    if (type === 'pointerdown') woken = isRevealed() || isFocused(control) ? null : control;
    if (!woken || control !== woken) return;
    event.stopPropagation();
    if (event.cancelable && type !== 'touchstart') event.preventDefault();
  };
  for (const type of PRESS) window.addEventListener(type, onPress, { capture: true });
  return () => {
    for (const type of PRESS) window.removeEventListener(type, onPress, true);
  };
}

/** Controls with the keyboard's focus never fade. */
const isFocused = (control: Element | null): boolean =>
  control?.matches(':is(:focus-visible, :has(:focus-visible))') === true;

/*
 * Recognises a single plain click on the chart and reports it after a short wait. Pointer events
 * first judge the press and arm the hook on release; the click that follows uses up that arming
 * and starts a timer; the callback runs when the timer ends. A new press or a context menu in the
 * meantime stops the timer, which is how a double click is told from a single one. This state
 * lives inside the effect, so it starts afresh whenever `enabled` or `panel` changes.
 */
import { type RefObject, useEffect, useEffectEvent } from 'react';
import { DRAG_TUNING, PRESS_TIMINGS, pointerDistance } from '../../ui/pointer-tuning.ts';
import { anyMenuOpen, isMapTapTarget } from './map-tap.ts';

interface Press {
  pointerId: number;
  x: number;
  y: number;
  at: number;
  farthest: number;
  isSecond: boolean;
}

/** Tells of a plain click on the chart beside the panel: no drag, long press, double click or pinch. */
export function useClickOff(
  enabled: boolean,
  panel: RefObject<HTMLElement | null>,
  onClickOff: () => void,
): void {
  // Calls the newest `onClickOff` without making it a dependency. Otherwise a new function on each
  // render would rerun the effect, and its cleanup would drop a click that is still waiting.
  const clickedOff = useEffectEvent(onClickOff);
  useEffect(() => {
    if (!enabled) return;
    const down = new Set<number>();
    let press: Press | null = null;
    let isArmed = false;
    let closing: ReturnType<typeof setTimeout> | undefined;

    // Stops a waiting close and says whether there was one. The next press learns from that
    // whether it is the second half of a double click.
    const keepOpen = () => {
      const wasClosing = closing !== undefined;
      clearTimeout(closing);
      closing = undefined;
      return wasClosing;
    };
    const isPlain = (event: PointerEvent) =>
      event.isPrimary &&
      event.button === 0 &&
      !(event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) &&
      !panel.current?.contains(event.target as Node) &&
      isMapTapTarget(event.target) &&
      !anyMenuOpen();

    const listeners = {
      pointerdown(event: PointerEvent) {
        down.add(event.pointerId);
        isArmed = false;
        const isSecond = keepOpen();
        const { pointerId, clientX: x, clientY: y, timeStamp: at } = event;
        // A second finger makes `down.size` 2, which drops the first finger's press as well, so a
        // pinch leaves nothing to arm.
        press =
          down.size === 1 && isPlain(event) ? { pointerId, x, y, at, farthest: 0, isSecond } : null;
      },
      pointermove(event: PointerEvent) {
        if (press?.pointerId !== event.pointerId) return;
        press.farthest = Math.max(press.farthest, travelled(press, event));
      },
      pointerup(event: PointerEvent) {
        down.delete(event.pointerId);
        if (press?.pointerId !== event.pointerId) return;
        // The farthest distance counts, not just the end point: a pointer that is dragged away and
        // brought back to its start is still a drag.
        isArmed =
          !press.isSecond &&
          Math.max(press.farthest, travelled(press, event)) <= DRAG_TUNING.thresholdPx &&
          event.timeStamp - press.at <= PRESS_TIMINGS.copyFormatMs &&
          !anyMenuOpen();
        press = null;
      },
      pointercancel(event: PointerEvent) {
        down.delete(event.pointerId);
        if (press?.pointerId === event.pointerId) press = null;
        isArmed = false;
      },
      contextmenu() {
        press = null;
        isArmed = false;
        keepOpen();
      },
    };
    const onClick = (event: MouseEvent) => {
      if (!isArmed) return;
      isArmed = false;
      // This listener runs in the bubbling phase, so handlers on the elements below have had their
      // chance to call `preventDefault`.
      if (event.defaultPrevented || !isMapTapTarget(event.target)) return;
      closing = setTimeout(() => {
        closing = undefined;
        clickedOff();
      }, DRAG_TUNING.doubleClickGraceMs);
    };

    const captured = Object.entries(listeners) as [string, EventListener][];
    // Capturing on the document lets these see a press even if an element below stops it from
    // bubbling.
    for (const [name, listener] of captured) document.addEventListener(name, listener, true);
    document.addEventListener('click', onClick);
    return () => {
      // A panel that was closed another way during the wait must not be asked to close again.
      keepOpen();
      for (const [name, listener] of captured) document.removeEventListener(name, listener, true);
      document.removeEventListener('click', onClick);
    };
  }, [enabled, panel]);
}

const travelled = (press: Press, { clientX: x, clientY: y }: PointerEvent): number =>
  pointerDistance(press, { x, y });

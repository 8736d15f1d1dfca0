// @vitest-environment happy-dom
import type { Map as RendererMap } from 'maplibre-gl';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { useInspectGesture } from './use-inspect-gesture.ts';

// React expects this flag wherever act is used, and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const chart = document.createElement('div');
// The chart is set off from the window's corner by 10 and 20, so that map points and window points
// differ: 110, 120 in the window is 100, 100 on the map.
chart.getBoundingClientRect = () => new DOMRect(10, 20, 400, 300);
/**
 * Holds one listener for each event name, which is enough for the hook's single contextmenu
 * listener.
 */
const listeners = new Map<string, (event: object) => void>();
const map = {
  getContainer: () => chart,
  on: (name: string, listener: (event: object) => void) => listeners.set(name, listener),
  off: (name: string) => listeners.delete(name),
} as unknown as RendererMap;

const asked = vi.fn();
function Chart() {
  useInspectGesture(map, asked);
  return null;
}
const root = createRoot(document.createElement('div'));

beforeEach(async () => {
  vi.useFakeTimers();
  await act(async () => root.render(<Chart />));
});
afterEach(async () => {
  // Rendering null unmounts the chart, so the hook takes its listeners off the element that all
  // tests share.
  await act(async () => root.render(null));
  asked.mockReset();
  vi.useRealTimers();
});

const touch = (type: string, x: number, y = 120, more: object = {}) =>
  chart.dispatchEvent(
    new PointerEvent(type, {
      pointerType: 'touch',
      isPrimary: true,
      clientX: x,
      clientY: y,
      ...more,
    }),
  );
const contextMenu = (clientX: number) =>
  listeners.get('contextmenu')?.({ originalEvent: { clientX, clientY: 120 } });

// Each touch starts at x 110: a move to 119 is 9 away and keeps the hold, one to 121 is 11 away
// and ends it. The number is the whole time in milliseconds since the finger came down.
it.each([
  ['held still enough', () => touch('pointermove', 119), 1100, true],
  ['let go too soon', () => touch('pointerup', 110), 1100, false],
  ['slipping', () => touch('pointermove', 121), 1100, false],
  ['not held long enough', () => {}, 1090, false],
  ['with a second finger', () => touch('pointerdown', 200, 120, { isPrimary: false }), 1100, false],
])('a touch %s', (_, then, ms, isMeant) => {
  touch('pointerdown', 110);
  vi.advanceTimersByTime(500);
  // The browser's own long press comes sooner.
  contextMenu(110);
  then();
  // 500 ms have already passed before the step under test.
  vi.advanceTimersByTime(ms - 500);
  contextMenu(110);
  expect(asked.mock.calls).toEqual(
    isMeant
      ? [
          [
            { x: 100, y: 100 },
            { x: 110, y: 120 },
          ],
        ]
      : [],
  );
});

// The first click comes while clicks are still swallowed on their way down from the document; the
// next pointerdown ends that, so the second click gets through.
it('chooses nothing of what opens under the finger', () => {
  const chosen = vi.fn();
  document.body.addEventListener('click', chosen);
  touch('pointerdown', 110);
  vi.advanceTimersByTime(1100);
  document.body.click();
  expect(chosen).not.toHaveBeenCalled();
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  document.body.click();
  expect(chosen).toHaveBeenCalledOnce();
});

// A mouse press never starts a hold, however long it lasts; the right button asks through the
// contextmenu event alone.
it('hears the right button of a mouse, and never the left one', () => {
  touch('pointerdown', 110, 120, { pointerType: 'mouse' });
  vi.advanceTimersByTime(5000);
  expect(asked).not.toHaveBeenCalled();
  touch('pointerdown', 60, 120, { pointerType: 'mouse', button: 2 });
  contextMenu(60);
  expect(asked).toHaveBeenCalledExactlyOnceWith({ x: 50, y: 100 }, { x: 60, y: 120 });
});

it('takes the menu key for the middle of the chart, once', () => {
  const press = (key: string, shiftKey = false) =>
    chart.dispatchEvent(new KeyboardEvent('keydown', { key, shiftKey, cancelable: true }));
  press('F10');
  expect(asked).not.toHaveBeenCalled();
  // dispatchEvent returns false once a listener has called preventDefault, so this shows that the
  // key was taken.
  expect(press('F10', true)).toBe(false);
  // The click that a browser sends after the menu key must not ask a second time.
  contextMenu(0);
  expect(asked).toHaveBeenCalledExactlyOnceWith({ x: 200, y: 150 }, { x: 210, y: 170 });
});

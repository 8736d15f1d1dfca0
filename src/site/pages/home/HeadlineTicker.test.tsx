// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { HeadlineTicker } from './HeadlineTicker.tsx';

// React's act expects this flag in the global scope and warns without it, so it is set before
// anything renders.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/**
 * Equals STEP_MS of the ticker and has to change with it, because the tests count time in whole
 * steps.
 */
const STEP = 950;
const motion = { reduced: false, tell: () => {} };

beforeEach(() => {
  vi.useFakeTimers();
  motion.reduced = false;
  vi.stubGlobal('matchMedia', () => ({
    get matches() {
      return motion.reduced;
    },
    // Only the listener added last is kept, which is enough for the one media query of the ticker.
    addEventListener: (_: string, listener: () => void) => {
      motion.tell = listener;
    },
    removeEventListener: () => {},
  }));
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

async function show() {
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  await act(async () => root.render(<HeadlineTicker />));
  return {
    place,
    root,
    // Undefined when no strip is drawn, as under reduced motion.
    row: () => /translateY\((-?[\d.]+)em\)/.exec(place.innerHTML)?.[1],
    pass: (ms: number) => act(async () => vi.advanceTimersByTimeAsync(ms)),
    reduce: (reduced: boolean) =>
      act(async () => {
        // The value changes before the listener hears of it, so that reading matches from there
        // gives the new one.
        motion.reduced = reduced;
        motion.tell();
      }),
  };
}

it('goes through its words and begins again unseen, the first one staying longer', async () => {
  const { row, pass, root, place } = await show();
  expect(place.querySelector('.mirl-hidden')?.textContent).toBe('everyone');
  await pass(2 * STEP);
  expect(row()).toBe('0');
  await pass(STEP);
  expect(row()).toBe('-1');
  // Two ticks are spent on holding the first word and the third moved to row 1, so 19 more reach
  // row 20, the copy of the first. The 700 ms after that outlast the 600 ms glide but not the next
  // tick.
  await pass(19 * STEP);
  expect(row()).toBe('-20');
  await pass(700);
  expect(row()).toBe('0');
  await act(async () => root.unmount());
  expect(vi.getTimerCount()).toBe(0);
});

it('stands still for who wants that, and goes on from any row', async () => {
  const { row, pass, reduce } = await show();
  await pass(22 * STEP);
  expect(row()).toBe('-20');
  // Just before the strip would have begun again.
  await reduce(true);
  expect(row()).toBeUndefined();
  await pass(10 * STEP);
  // The strip still stands on row 20, so the jump to row 0 is timed anew and comes before the
  // first tick. Two ticks then hold and the third moves.
  await reduce(false);
  await pass(3 * STEP);
  expect(row()).toBe('-1');
});

it('waits while nobody sees the page', async () => {
  const { row, pass } = await show();
  await pass(4 * STEP);
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  await pass(10 * STEP);
  expect(row()).toBe('-2');
  hidden.mockRestore();
  await pass(STEP);
  expect(row()).toBe('-3');
});

// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { onLoneEscape } from './use-full-screen.ts';

let stop: () => void;
const act = vi.fn();
// Fake timers must be in place before a key is sent, because onLoneEscape puts off its decision
// with setTimeout.
beforeEach(() => {
  vi.useFakeTimers();
  act.mockClear();
  stop = onLoneEscape(act);
});
afterEach(() => {
  // Takes the listener off the window, or the next case would count its key more than once.
  stop();
  vi.useRealTimers();
});

it.each<{ name: string; init?: KeyboardEventInit; at?: string; isTaken?: boolean; calls: number }>([
  { name: 'a plain Escape', calls: 1 },
  { name: 'one with Shift', init: { shiftKey: true }, calls: 0 },
  { name: 'one in a text field', at: 'input', calls: 0 },
  { name: 'one that closes a panel', isTaken: true, calls: 0 },
])('$name', ({ init, at = 'div', isTaken = false, calls }) => {
  const element = document.body.appendChild(document.createElement(at));
  // Runs after the capturing listener on the window, so a taken key shows up only in the deferred
  // check.
  element.addEventListener('keydown', (event) => isTaken && event.preventDefault());
  const press = { key: 'Escape', bubbles: true, cancelable: true, ...init };
  element.dispatchEvent(new KeyboardEvent('keydown', press));
  vi.runAllTimers();
  expect(act).toHaveBeenCalledTimes(calls);
});

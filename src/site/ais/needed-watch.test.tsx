// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { useAwakeForWatch } from './needed-watch.ts';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it('has the application keep its computer awake for exactly as long as the alarms are needed', () => {
  vi.useFakeTimers();
  const watch = vi.fn(async () => ({ status: 'ok', value: null }));
  const files = { read: watch, readRange: watch, size: watch };
  vi.stubGlobal('zuruDevivor', {
    kind: 'desktop',
    files: { ...files, write: watch, remove: watch, exists: watch },
    awake: { watch },
  });
  const Trial = ({ isNeeded }: { isNeeded: boolean }) => {
    useAwakeForWatch(isNeeded);
    return null;
  };
  const root = createRoot(document.createElement('div'));
  const hoursOf = (isNeeded: boolean) => {
    watch.mockClear();
    act(() => root.render(<Trial isNeeded={isNeeded} />));
    vi.advanceTimersByTime(3_600_000);
    return watch.mock.calls.length > 30;
  };
  expect([hoursOf(false), hoursOf(true), hoursOf(false)]).toEqual([false, true, false]);
  expect(watch).not.toHaveBeenCalled();
  act(() => root.unmount());
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

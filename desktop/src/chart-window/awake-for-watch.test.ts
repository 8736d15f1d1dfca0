import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { awakeHandlers } from './awake-for-watch.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('keeps the computer awake until some minutes after the alarms were last needed', () => {
  const done: string[] = [];
  const { 'zavo:awake:watch': watch } = awakeHandlers({
    keepAwake() {
      done.push('awake');
      return () => void done.push('may sleep');
    },
  });
  const needed = () => watch({} as never);
  for (let minute = 0; minute < 30; minute++) {
    needed();
    vi.advanceTimersByTime(60_000);
  }
  expect(done).toEqual(['awake']);
  vi.advanceTimersByTime(600_000);
  expect(done).toEqual(['awake', 'may sleep']);
  needed();
  expect(done).toEqual(['awake', 'may sleep', 'awake']);
});

import { expect, it } from 'vitest';
import { forwardClock } from './forward-clock.ts';

it('goes on by what has passed when the clock is set back, and forward with the clock', () => {
  const times = [1000, 1500, 200, 700, 90_000];
  const ticks = [0, 500, 1300, 1800, 2000];
  const clock = forwardClock(
    () => times.shift()!,
    () => ticks.shift()!,
  );
  expect([clock(), clock(), clock(), clock()]).toEqual([1500, 2300, 2800, 92_100]);
});

it('tells a long silence from none, though the clock was set back by as much', () => {
  const ticks = [0, 60_000];
  const clock = forwardClock(
    () => 1000,
    () => ticks.shift()!,
  );
  expect(clock()).toBe(61_000);
});

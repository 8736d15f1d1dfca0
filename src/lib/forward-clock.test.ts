import { expect, it } from 'vitest';
import { forwardClock } from './forward-clock.ts';

it('goes on with the seconds after the clock was set back, and forward with the clock', () => {
  const times = [1000, 1500, 200, 700, 90_000];
  const clock = forwardClock(() => times.shift()!);
  expect([clock(), clock(), clock(), clock()]).toEqual([1500, 1500, 2000, 91_300]);
});

import { expect, it } from 'vitest';
import { RateWindow } from './rate-window.ts';

const START = 1_000_000;

/** A window that something reached in even steps, from `from` until before `to`. */
function heard(perSecond: number, from: number, to: number, window = new RateWindow()): RateWindow {
  const step = 1000 / perSecond;
  for (let at = from; at < to; at += step) window.add(START + at);
  return window;
}

it.each([
  { what: 'nothing', window: new RateWindow(), now: 5000, rate: 0 },
  { what: 'five at once, just begun', window: heard(1000, 0, 5), now: 200, rate: 5 },
  {
    what: 'five in the last ten seconds',
    window: heard(1, 15_000, 20_000),
    now: 20_000,
    rate: 0.5,
  },
  { what: 'a steady stream', window: heard(20, 0, 60_500), now: 60_500, rate: 20 },
  { what: 'a stream just begun', window: heard(100, 0, 3000), now: 3000, rate: 100 },
  { what: 'a stream that ended', window: heard(20, 0, 60_000), now: 71_000, rate: 0 },
  {
    what: 'a stream while the clock was set back an hour',
    window: heard(20, -3_600_000, -3_560_000, heard(20, 0, 60_000)),
    now: -3_560_000,
    rate: 20,
  },
  {
    what: 'a slow one while the clock was set back an hour',
    window: heard(2, -3_600_000, -3_560_000, heard(2, 0, 60_000)),
    now: -3_560_000,
    rate: 2,
  },
])('$what: $rate a second', ({ window, now, rate }) => {
  expect(window.perSecond(START + now, START)).toBeCloseTo(rate, 0);
});

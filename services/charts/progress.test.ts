/*
 * Checks the progress lines against a clock that the test moves by hand.
 */
import { expect, it } from 'vitest';
import { progressOf } from './progress.ts';

it('tells after a minute, and then every quarter of one, how long it still takes', () => {
  const said: string[] = [];
  let now = 0;
  const say = progressOf(
    'cells',
    (line) => said.push(line),
    () => now,
  );
  for (let done = 1; done <= 1200; done += 1) {
    now = done * 250;
    say(done, 1200);
  }
  expect(said.slice(0, 2)).toEqual([
    '240 of 1,200 cells, about 4 minutes left',
    '300 of 1,200 cells, about 4 minutes left',
  ]);
  // At 285 seconds, 285,000 * 60 / 1,140 leaves 15,000 ms, rounded up to a minute.
  expect(said.at(-2)).toBe('1,140 of 1,200 cells, about 1 minute left');
});

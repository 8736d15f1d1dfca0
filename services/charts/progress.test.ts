import { expect, it } from 'vitest';
import { progressOf } from './progress.ts';

it('tells every quarter of a minute how long it still takes, and says nothing of short work', () => {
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
    '60 of 1,200 cells, about 5 minutes left',
    '120 of 1,200 cells, about 5 minutes left',
  ]);
  expect(said.at(-1)).toBe('960 of 1,200 cells, about 1 minute left');
});

/*
 * Plays several launches over one file in memory with a clock moved by hand, to find the exact
 * ages at which a kept navigation is still handed on.
 */
import { expect, it } from 'vitest';
import { LastNavigation } from './last-navigation.ts';

const MINUTE = 60_000;

it('goes on soon after a launch was cut short, and not after a sound end or a long while', async () => {
  let now = Date.UTC(2027, 5, 1);
  let kept: string | null = null;
  const file = {
    read: async () => kept,
    write: async (text: string | null) => {
      kept = text;
    },
  };
  const launch = () => new LastNavigation(file, () => now);
  expect(await launch().left()).toBeNull();
  const cutShort = launch();
  cutShort.keep('{"following":true}');
  // One leg may last for hours.
  for (let minute = 0; minute < 120; minute += 1) {
    now += MINUTE;
    cutShort.beat();
  }
  now += 30 * MINUTE;
  expect(await launch().left()).toBe('{"following":true}');
  now += 1;
  expect(await launch().left()).toBeNull();
  // The clock now stands 60 minutes before the last note, the furthest that a note may lie ahead;
  // one more millisecond back rejects it.
  now -= 90 * MINUTE + 1;
  expect(await launch().left()).toBe('{"following":true}');
  now -= 1;
  expect(await launch().left()).toBeNull();

  const ended = launch();
  ended.keep('{"following":true}');
  await ended.end();
  expect(await launch().left()).toBeNull();
  kept = '{"v":1,"at":"now"}';
  expect(await launch().left()).toBeNull();
});

/*
 * Checks how often, how late and for which reasons a crashed page is loaded again, mostly through
 * the words of describeStep. Times are passed in as minutes, so nothing waits.
 */
import { expect, it } from 'vitest';
import { describeStep, RendererRecovery } from './reload-decision.ts';

const MINUTE = 60_000;
const calm = { quitting: false, readerAsked: false };

it('reloads three times in ten minutes, each time later, and then explains once', () => {
  const recovery = new RendererRecovery();
  const crash = (minute: number, reason = 'crashed', context = calm) =>
    describeStep(recovery.decide(reason, minute * MINUTE, context));
  expect([0, 1, 2].map((minute) => crash(minute))).toEqual([
    ...['reload 1 in 1 s', 'reload 2 in 5 s', 'reload 3 in 15 s'],
  ]);
  expect(crash(3, 'crashed', { ...calm, readerAsked: true })).toBe(
    'reloading, as the reader asked',
  );
  const why = '3 automatic reloads in the last 10 minutes';
  // The three reloads at minutes 0, 1 and 2 fill the quota. The one that the reader asked for at
  // minute 3 left no trace in it, and the crash at minute 4 is ignored because the explanation was
  // already given.
  expect(crash(3)).toBe(`stopped reloading (${why}) — showing the explanation`);
  expect(crash(4)).toBe(`not reloading: already explained — not reloading again (${why})`);
  expect(crash(5, 'clean-exit')).toBe('not reloading: the page ended normally');
  expect(crash(5, 'crashed', { ...calm, quitting: true })).toBe(
    'not reloading: the app is quitting',
  );
  // Clears the reloads and the explanation alike, so counting starts at 1 and a new explanation
  // can be shown.
  recovery.readerReloaded();
  expect(crash(6)).toBe('reload 1 in 1 s');
  expect(crash(6, 'integrity-failure')).toBe(
    'stopped reloading (the system refused to start the page) — showing the explanation',
  );
});

it('forgets a reload after exactly ten minutes', () => {
  const recovery = new RendererRecovery();
  for (const minute of [0, 1, 2]) recovery.decide('crashed', minute * MINUTE, calm);
  // The reload at minute 0 is now exactly as old as the window and drops out; those of minutes 1
  // and 2 remain, which makes this the third.
  expect(recovery.decide('crashed', 10 * MINUTE, calm)).toMatchObject({ attempt: 3 });
});

import { expect, it } from 'vitest';
import {
  hide,
  judge,
  type LoadWatchState,
  noteError,
  noteProgress,
  show,
  startWatch,
  tick,
} from './load-watch.ts';

const S = 1_000;

/** A page that ticks every second; `events` come at their second. */
function watch(
  seconds: number,
  events: Record<number, (state: LoadWatchState, at: number) => LoadWatchState> = {},
  state = startWatch(0, false),
) {
  for (let second = 1; second <= seconds; second += 1) {
    state = events[second]?.(state, second * S) ?? state;
    state = tick(state, second * S);
  }
  return judge(state, seconds * S);
}

const fails = (state: LoadWatchState, at: number) => noteError(state, 'Out of memory', at);

it.each([
  ['a fast wait', 7, {}, 'working', null],
  ['one that takes long', 39, {}, 'slow', null],
  ['one without an answer', 40, {}, 'stopped', 'stalled'],
  ['one that moved meanwhile', 60, { 30: noteProgress }, 'slow', null],
  ['an error that nothing followed', 13, { 5: noteProgress, 6: fails }, 'stopped', 'error'],
  ['an error that the page got over', 13, { 6: fails, 7: noteProgress }, 'slow', null],
  ['one that was hidden meanwhile', 70, { 5: hide, 65: show }, 'slow', null],
] as const)('%s: after %s s %s', (_case, seconds, events, verdict, cause) => {
  expect(watch(seconds, events)).toMatchObject({ verdict, cause });
});

it('never lasts longer than two minutes, whatever moves', () => {
  const moving = Object.fromEntries(Array.from({ length: 120 }, (_, i) => [i, noteProgress]));
  expect(watch(119, moving).verdict).toBe('slow');
  expect(watch(120, moving)).toMatchObject({ verdict: 'stopped', cause: 'ceiling' });
});

it('waits for a page that nobody sees, and takes a late tick for work', () => {
  expect(watch(500, {}, startWatch(0, true)).verdict).toBe('working');
  const late = tick(tick(startWatch(0, false), 30 * S), 32_500);
  expect(judge(late, 60 * S).cause).toBeNull();
});

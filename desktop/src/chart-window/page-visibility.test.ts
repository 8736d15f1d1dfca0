/*
 * These tests step the watch with times given by hand, so no real clock is involved, and compare
 * the log lines that come out. The last one goes through the owner instead, with plain emitters
 * standing for the window, its page and the computer's power events.
 */
import { expect, it } from 'vitest';
import { Emitter } from '../../shell/events.ts';
import type { PowerEvents, ShellWindow } from '../../shell/shell.ts';
import {
  describeVisibilityStep,
  PageVisibilities,
  PageVisibilityWatch,
} from './page-visibility.ts';

/** Steps the watch as its owner does, while it has something to wait for. */
function run(watch: PageVisibilityWatch, from: number, to: number, shown = true): string[] {
  // Stops as soon as the watch has nothing pending, as the owner's timer does; a line that came
  // without a timer due would be missed here too.
  const said: string[] = [];
  for (let now = from; now <= to; now += 250) {
    const words = describeVisibilityStep(watch.step(now, shown), 'the engine');
    if (words !== null) said.push(`${now}: ${words}`);
    if (!watch.pending) break;
  }
  return said;
}

const asked = (at: number, seconds: string) =>
  `${at}: the page has read hidden for ${seconds} s in a window that is shown — asking the engine to say its visibility again`;

// Hidden since 0, loaded at 500, shown from 1000: the wait counts from the latest, so the engine
// is asked at 2000, while the words count from 0 and give 2.0 s. The hidden at 3000 yields nothing
// because this load is settled.
it('asks again once a page reads hidden in a window that is shown', () => {
  const watch = new PageVisibilityWatch();
  watch.pageSaid('hidden', 0);
  watch.loaded(500);
  expect(run(watch, 500, 9000, false)).toEqual([]);
  expect(run(watch, 1000, 2750)).toEqual([asked(2000, '2.0')]);
  watch.pageSaid('visible', 2800);
  expect(run(watch, 2800, 9000)).toEqual(['2800: the page reads visible again, 0.8 s after']);
  watch.pageSaid('hidden', 3000);
  expect(run(watch, 3000, 9000)).toEqual([]);
});

// The second round shows that a new load lifts the settled state: asked at 11000, given up at
// 13000.
it('gives up after two seconds, until the next load', () => {
  const watch = new PageVisibilityWatch();
  for (const start of [0, 10_000]) {
    watch.loadStarted();
    watch.pageSaid('hidden', start);
    watch.loaded(start);
    expect(run(watch, start, start + 9000)).toEqual([
      asked(start + 1000, '1.0'),
      `${start + 3000}: the page still reads hidden 2.0 s after — the chart goes by the window being shown instead`,
    ]);
  }
});

it('tells a page that it comes into sight when the computer wakes', () => {
  const power = new Emitter<PowerEvents>();
  const told: unknown[] = [];
  const page = Object.assign(new Emitter(), {
    push: (_: string, state: unknown) => told.push(state),
  });
  const window = Object.assign(new Emitter(), { page, visible: true, minimised: false });
  new PageVisibilities({ name: 'the engine' }, power).attach(window as unknown as ShellWindow);
  power.emit('suspend', undefined);
  power.emit('resume', undefined);
  expect(told).toEqual([{ shown: false }, { shown: true }]);
});

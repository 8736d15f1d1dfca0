import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { HEARTBEAT_CHANNEL } from '../../../src/desktop-bridge/channels.ts';
import { Emitter } from '../../shell/events.ts';
import type {
  PageEvents,
  PowerEvents,
  Sender,
  ShellWindow,
  WindowEvents,
} from '../../shell/shell.ts';
import { waiting } from '../../shell/waiting.ts';
import { ChartRevivals } from './chart-revival.ts';

const CHART = 'app://dudariva/app/chart?c=1,2';
const RELOADING = 'load app://dudariva/_desktop/reloading.html';
const KILLED = { reason: 'killed', exitCode: 9 };

/** A chart window whose page shows the chart, and what was done to it. */
function chartWindow({ isUsed = false } = {}) {
  const done: string[] = [];
  const said: string[] = [];
  vi.spyOn(console, 'log').mockImplementation((line) => void said.push(line));
  const offers: { answer(button: number): void; closed: boolean }[] = [];
  const page = Object.assign(new Emitter<PageEvents>(), {
    address: CHART,
    debugged: false,
    processId: async () => 42,
    crash: () => done.push('crash'),
    load: async (address: string) => {
      done.push(`load ${address}`);
      starts(address);
    },
  });
  const window = Object.assign(new Emitter<WindowEvents>(), {
    page,
    visible: true,
    minimised: false,
    destroyed: false,
  });
  const revivals = new ChartRevivals({
    application: { quitting: false },
    dialogs: {
      ask() {
        const { promise, resolve } = waiting<number>();
        const offer = { answer: resolve, closed: false };
        offers.push(offer);
        return {
          answer: promise,
          close() {
            offer.closed = true;
            resolve(0);
          },
        };
      },
    },
    power: new Emitter<PowerEvents>(),
    attendance: { inUse: async () => isUsed },
    engine: { name: 'Engine', crashCall: 'crash' },
    platform: 'linux',
    lastNavigation: { keep() {}, beat() {} },
    kill: (pid) => {
      done.push(`kill ${pid}`);
      page.emit('gone', KILLED);
    },
  });
  revivals.attach(window as unknown as ShellWindow);
  const sender = { page, window } as unknown as Sender;
  const starts = (address: string) => {
    page.emit('navigation-starts', { address, mainFrame: true, sameDocument: false });
    page.emit('navigation-commits', { address });
    revivals.handlers[HEARTBEAT_CHANNEL](sender, undefined);
  };
  starts(CHART);
  const beat = () => revivals.handlers[HEARTBEAT_CHANNEL](sender, undefined);
  return { page, window, done, said, offers, beat };
}

beforeEach(() => {
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date', 'performance'],
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('ends a page that is stuck and loads it again where it was', async () => {
  const { page, done, offers, said } = chartWindow();
  await vi.advanceTimersByTimeAsync(15_000);
  page.emit('unresponsive', undefined);
  await vi.advanceTimersByTimeAsync(46_000);
  expect(done).toEqual(['kill 42', RELOADING, `load ${CHART}`]);
  expect(offers.map(({ closed }) => closed)).toEqual([true]);
  expect(said).toContainEqual(
    expect.stringMatching(
      /^\[watchdog\] .*booting\) — ending it so it is reloaded: SIGKILL to pid 42$/,
    ),
  );
  expect(said.join()).not.toContain('chose to wait');
});

it.each([
  { isUsed: true, endsAfterS: 45, who: 'somebody' },
  { isUsed: false, endsAfterS: 15, who: 'nobody' },
])('ends a stuck page after $endsAfterS s with $who at the machine', async (row) => {
  const { beat, done, said } = chartWindow(row);
  // Past the time in which a page may still be loading.
  for (let beats = 0; beats < 50; beats += 1) {
    await vi.advanceTimersByTimeAsync(2000);
    beat();
  }
  await vi.advanceTimersByTimeAsync(row.endsAfterS * 1000 - 2000);
  expect(done).toEqual([]);
  await vi.advanceTimersByTimeAsync(3000);
  expect(done[0]).toBe('kill 42');
  expect(said.join()).toContain(`${row.who} at the window`);
});

it('counts reloads by the time that has passed, whatever the clock says', async () => {
  const { page, done } = chartWindow();
  for (const step of [0, 1, 2, 3]) {
    vi.setSystemTime(Date.now() - step * 3_600_000);
    page.emit('gone', KILLED);
    await vi.advanceTimersByTimeAsync(16_000);
  }
  expect(done.at(-1)).toBe('load app://dudariva/_desktop/recovery.html');
  await vi.advanceTimersByTimeAsync(11 * 60_000);
  vi.setSystemTime(Date.now() - 20 * 3_600_000);
  page.emit('gone', KILLED);
  await vi.advanceTimersByTimeAsync(16_000);
  expect(done.at(-1)).toBe(`load ${CHART}`);
});

it('reloads at once when the reader asks for it, and doesn’t count that', async () => {
  const { page, done, offers, said } = chartWindow();
  for (const round of [0, 1, 2, 3]) {
    page.emit('unresponsive', undefined);
    offers[round]?.answer(1);
    await vi.advanceTimersByTimeAsync(1);
  }
  expect(done).toEqual(Array.from({ length: 4 }, () => ['kill 42', `load ${CHART}`]).flat());
  page.emit('gone', KILLED);
  expect(said.at(-1)).toMatch(/reload 1 in 1 s$/);
});

it('takes its offer back when the page answers, and makes one at a time', async () => {
  const { page, offers, said } = chartWindow();
  page.emit('unresponsive', undefined);
  page.emit('unresponsive', undefined);
  await vi.advanceTimersByTimeAsync(4000);
  page.emit('responsive', undefined);
  expect(offers.map(({ closed }) => closed)).toEqual([true]);
  expect(said.at(-1)).toBe('[recovery] the chart is responding again after 4 s — offer withdrawn');
});

it('loads a page again that is heard of after its end, unless the reader has done so', async () => {
  const { page, done } = chartWindow();
  page.emit('gone', KILLED);
  page.emit('navigation-commits', { address: CHART });
  await vi.advanceTimersByTimeAsync(2000);
  expect(done).toEqual([RELOADING, `load ${CHART}`]);

  page.emit('gone', KILLED);
  page.emit('navigation-starts', { address: CHART, mainFrame: true, sameDocument: false });
  page.emit('navigation-commits', { address: CHART });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(done).toEqual([RELOADING, `load ${CHART}`, RELOADING]);
});

it('does nothing more once its window is closed', async () => {
  const { page, window, done } = chartWindow();
  page.emit('gone', KILLED);
  Object.assign(window, { destroyed: true });
  window.emit('closed', undefined);
  await vi.advanceTimersByTimeAsync(120_000);
  expect(done).toEqual([RELOADING]);
  expect(vi.getTimerCount()).toBe(0);
});

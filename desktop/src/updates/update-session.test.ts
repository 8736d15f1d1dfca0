import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type Waiting, waiting } from '../../shell/waiting.ts';
import type { StripView } from './strip-view.ts';
import { runStripSession } from './update-session.ts';

beforeEach(() => {
  // `performance` is faked along with the timers because the session reads performance.now() for
  // the throttle and the stall; both clocks have to advance together.
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'performance'],
  });
});
afterEach(() => vi.useRealTimers());

/** A session about a version of 100 bytes, and everything that it did. */
function session() {
  // Placeholders until the session subscribes; take() then swaps in the real listeners, so calling
  // heard.action('update') acts like a press in the strip.
  const heard = {
    action: (_: string) => {},
    progress: (_: unknown) => {},
    reload: () => {},
    closed: () => {},
  };
  const take =
    <Name extends keyof typeof heard>(name: Name) =>
    (listener: (typeof heard)[Name]) => {
      heard[name] = listener;
      return () => {};
    };
  const views: StripView[] = [];
  const done: unknown[] = [];
  const attempts: (Waiting<void> & { cancelled: boolean })[] = [];
  // The only file has 100 bytes, so events with a total of 100 count as the whole file and have a
  // percentage.
  const over = runStripSession(
    { version: '2.0.0', bytes: 100, fileSizes: [100], elsewhere: null },
    {
      target: {
        send: (view) => views.push(view),
        onReload: take('reload'),
        onClosed: take('closed'),
      },
      actions: take('action'),
      onProgress: take('progress'),
      download() {
        const attempt = { ...waiting<void>(), cancelled: false };
        attempts.push(attempt);
        return {
          done: attempt.promise,
          cancel() {
            // Cancelling also rejects the promise, since the session lets go of an attempt only
            // when it settles.
            attempt.cancelled = true;
            attempt.reject(new Error('cancelled'));
          },
          // A getter, so that the session sees the value at the time of the failure and not the
          // false from the start.
          get cancelled() {
            return attempt.cancelled;
          },
        };
      },
      restart: () => done.push('restart'),
      openPage: () => done.push('page'),
      isOnline: () => true,
      onDismissed: () => done.push('dismissed'),
      onReady: (version) => done.push(`ready ${version}`),
      onDownload: (report) => done.push(report),
      log: () => {},
    },
  ).then(() => done.push('over'));
  const phases = () => views.map(({ phase }) => phase);
  return { heard, views, phases, done, attempts, over };
}

/**
 * The async variant also lets promise callbacks run, so wait(0) is enough to see an attempt
 * settle.
 */
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms);

it('goes from the offer to the ready update, and ends without having been put away', async () => {
  const { heard, phases, done, attempts } = session();
  // The offer has no such button, so the session ignores it.
  heard.action('install-on-quit');
  heard.action('update');
  // The view has already become `starting`, which offers only cancel, so no second attempt begins.
  heard.action('update');
  await wait(300);
  heard.progress({ transferred: 57, total: 100 });
  await wait(300);
  heard.progress({ transferred: 100, total: 100 });
  attempts[0]?.resolve();
  await wait(300);
  heard.action('install-on-quit');
  await wait(0);
  expect(attempts).toHaveLength(1);
  // `verifying` is missing here but present in the reports: `ready` replaced it before the 250 ms
  // gap had passed, and reports to the menu aren't throttled.
  expect(phases()).toEqual(['offer', 'starting', 'downloading', 'ready']);
  expect(done).toEqual([
    { kind: 'downloading', percent: null },
    { kind: 'downloading', percent: 50 },
    { kind: 'verifying' },
    'ready 2.0.0',
    'over',
  ]);
});

it('starts over when a stalled download is retried, and never calls that cancelled', async () => {
  const { heard, phases, attempts } = session();
  heard.action('update');
  heard.progress({ transferred: 10, total: 100 });
  // Passes the stall limit of 20 s; the tick each second brings the view up to date without any
  // event.
  await wait(21_000);
  expect(phases().at(-1)).toBe('stalled');
  heard.action('retry');
  await wait(300);
  // The retry cancels the first attempt, and the second begins once the first has rejected.
  expect(attempts.map(({ cancelled }) => cancelled)).toEqual([true, false]);
  heard.action('cancel');
  await wait(300);
  expect(phases().slice(-2)).toEqual(['starting', 'cancelled']);
});

it('sends a few views a second, and the current one at once to a page that was loaded again', async () => {
  const { heard, views } = session();
  heard.action('update');
  await wait(250);
  const before = views.length;
  for (let bytes = 1; bytes <= 10; bytes += 1) heard.progress({ transferred: bytes, total: 100 });
  await wait(250);
  // Ten events within one gap give one view, the last.
  expect(views.slice(before).map(({ valueText }) => valueText)).toEqual(['10 percent, 0 of 1 kB']);
  heard.reload();
  // One view more for the throttled progress and one for the reload, which skips the gap.
  expect(views).toHaveLength(before + 2);
});

it('ends with its window, but not before a download that is under way', async () => {
  const idle = session();
  idle.heard.closed();
  await wait(0);
  expect(idle.done).toEqual(['over']);

  const busy = session();
  busy.heard.action('update');
  busy.heard.closed();
  await wait(1000);
  // The tick at 1000 ms adds nothing, because an unchanged report isn't repeated.
  expect(busy.done).toEqual([{ kind: 'downloading', percent: null }]);
  busy.heard.progress({ transferred: 80, total: 100 });
  busy.attempts[0]?.resolve();
  await wait(0);
  // With the window closed, the session ends as soon as the attempt does, after telling that the
  // update is ready.
  expect(busy.done.slice(1)).toEqual([{ kind: 'downloading', percent: 80 }, 'ready 2.0.0', 'over']);
});

it('tells why a download failed, and that the user wants no more of it', async () => {
  const { heard, views, done, attempts } = session();
  heard.action('update');
  attempts[0]?.reject(Object.assign(new Error('reset'), { code: 'ECONNRESET' }));
  await wait(300);
  expect(views.at(-1)).toMatchObject({
    phase: 'failed',
    detail: 'The connection dropped. Retry starts over.',
  });
  heard.action('later');
  await wait(0);
  // The stop is reported when the attempt fails; the dismissal follows only with the press on
  // `later`.
  expect(done.slice(-3)).toEqual([{ kind: 'stopped', version: '2.0.0' }, 'dismissed', 'over']);
});

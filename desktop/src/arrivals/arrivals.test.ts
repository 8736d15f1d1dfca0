/*
 * Drives Arrivals through a shell made of plain objects and real emitters, so that launches,
 * system events and navigations can be played without a window. `launched` builds that stage and
 * collects what comes out: pushes to the page in `pushed`, message boxes in `asked`. Files and
 * chart links stay queued until a test calls `listen`, which plays the page's ready notice. The
 * tables at the end check the link, log and scheme rules directly.
 */
import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterAll, expect, it, vi } from 'vitest';
import { Emitter } from '../../shell/events.ts';
import type {
  ApplicationEvents,
  MessageBox,
  PageEvents,
  Sender,
  Shell,
  ShellWindow,
  WindowEvents,
} from '../../shell/shell.ts';
import { isChartLink } from '../pages/chart-link.ts';
import { isJoinLink, logSafeArgs } from '../pages/join-link.ts';
import { Arrivals } from './arrivals.ts';
import { decideSchemeClaim } from './scheme-claim.ts';

const SLOW_MACHINE = { timeout: 4_000 };
const CHART = 'dudariva://chart?c=42.3,-71&z=13';
const JOIN = 'dudariva://join#secret';

const folder = mkdtempSync(join(tmpdir(), 'arrivals-'));
afterAll(() => rmSync(folder, { recursive: true }));

/** A launch with a chart window in front of somebody, whose page has not said yet that it listens. */
function launched(argv: string[], harness = false) {
  const pushed: unknown[] = [];
  const page = Object.assign(new Emitter<PageEvents>(), {
    address: 'app://dudariva/app/chart',
    loading: false,
    push: (_channel: string, value: unknown) => pushed.push(value),
  });
  // Starts minimised, so that a launch has something to restore and a join notice waits until
  // `bringForward`.
  const seen = { destroyed: false, visible: true, minimised: true, focused: true };
  const window = Object.assign(new Emitter<WindowEvents>(), {
    ...seen,
    page,
  }) as Emitter<WindowEvents> & { minimised: boolean };
  const actions = { restore: vi.fn(), focus: vi.fn() };
  Object.assign(window, actions);
  const application = Object.assign(new Emitter<ApplicationEvents>(), { arguments: argv });
  const asked: MessageBox[] = [];
  // Each box puts its own resolver here. Tests get a wrapper around this variable, because they
  // take `answer` out before a box exists and would otherwise keep the empty function.
  let answer = () => {};
  const ask = (_window: unknown, box: MessageBox) => {
    asked.push(box);
    return { answer: new Promise<number>((resolve) => (answer = () => resolve(0))), close() {} };
  };
  const shell = { application, windows: [window], dialogs: { ask } } as unknown as Shell;
  const arrivals = new Arrivals(shell, harness);
  arrivals.attach(window as unknown as ShellWindow);
  // The ready handlers compare the sender's page with the attached one by identity, so both must
  // be the same object.
  const sender = { page, window } as unknown as Sender;
  return {
    application,
    asked,
    pushed,
    window,
    actions,
    answer: () => answer(),
    listen: (what: 'file' | 'chart-link') =>
      arrivals.handlers[`zavo:${what}:ready`](sender, undefined),
    launchAgain: (...words: string[]) =>
      application.emit('second-launch', { arguments: words, folder }),
    navigate: (sameDocument: boolean) =>
      page.emit('navigation-starts', { address: '', mainFrame: true, sameDocument }),
    bringForward() {
      window.minimised = false;
      window.emit('restore', undefined);
    },
  };
}

it('holds chart links until the page listens, and again while it makes way for another', () => {
  // One launch gives one link at most: of these two chart links only the first is queued.
  const { pushed, listen, launchAgain, navigate, actions } = launched(['--x', CHART, `${CHART}1`]);
  launchAgain('dudariva://chart?second');
  expect(actions.focus).toHaveBeenCalled();
  expect(pushed).toEqual([]);
  listen('chart-link');
  expect(pushed.splice(0)).toEqual([CHART, 'dudariva://chart?second']);
  // The chart writes its view into its address with every move.
  navigate(true);
  launchAgain(CHART);
  expect(pushed.splice(0)).toEqual([CHART]);
  // A new document takes the sink away, so the next chart link is held until `listen` runs again.
  navigate(false);
  launchAgain(CHART, 'dudariva://charts');
  expect(pushed).toEqual([]);
  listen('chart-link');
  expect(pushed).toEqual([CHART]);
});

it('answers a join link with one notice, once somebody can see it, and with no chart link', async () => {
  // The join link wins within one launch, so CHART is never queued and `pushed` stays empty
  // although the page listens.
  const { application, asked, answer, pushed, listen, bringForward } = launched([CHART, JOIN]);
  listen('chart-link');
  expect(asked).toEqual([]);
  bringForward();
  // Comes while the first box is open and is dropped, so `asked` still holds one box.
  application.emit('open-link', { address: JOIN, prevent() {} });
  expect(asked).toMatchObject([{ type: 'info', message: 'Connect from a phone' }]);
  answer();
  // The notice counts as open until the code awaiting its answer has run, and links sent before
  // that are dropped. Each try therefore sends another; the one that opens the second box ends the
  // wait.
  await vi.waitFor(() => {
    application.emit('open-link', { address: JOIN, prevent() {} });
    expect(asked).toHaveLength(2);
  }, SLOW_MACHINE);
  expect(pushed).toEqual([]);
});

it('turns later launches away while the application checks itself', () => {
  const { pushed, listen, launchAgain, actions } = launched([], true);
  listen('chart-link');
  launchAgain(CHART);
  expect(pushed).toEqual([]);
  expect(actions.focus).not.toHaveBeenCalled();
});

it('opens the files that a launch is given, once the page listens', async () => {
  const path = join(folder, 'a day.gpx');
  writeFileSync(path, 'x');
  const { pushed, listen, launchAgain } = launched([pathToFileURL(path).href, '--x=y.gpx']);
  // The bare name is resolved against the `folder` in the launch event. `/not/mine` and the
  // earlier `--x=y.gpx` bring nothing, hence two deliveries.
  launchAgain('a day.gpx', '/not/mine');
  expect(pushed).toEqual([]);
  listen('file');
  const file = { name: 'a day.gpx', text: 'x' };
  await vi.waitFor(() => expect(pushed).toEqual([file, file]), SLOW_MACHINE);
});

// A null size leaves the file missing; a text outcome is part of the message box. 26,214,401 bytes
// is one over the limit, and 2 ** 40 bytes, 1,099,511,627,776, round to 1099512 MB. The empty
// `notes.txt` is refused for its type before its size matters.
it.each([
  ['Track.GPX', 10, { name: 'Track.GPX', text: '\0'.repeat(10) }],
  ['gone.gpx', null, 'That file could not be read. gone.gpx — ENOENT'],
  ['notes.txt', 0, 'That file was not imported. notes.txt is not a GPX file. DUDAriva reads GPX.'],
  ['empty.gpx', 0, 'empty.gpx is empty — there are no bytes in it to read.'],
  ['over.gpx', 26_214_401, 'over.gpx is 26 MB. DUDAriva reads GPX files up to 26.2144 MB.'],
  // More than any machine could read at once.
  ['vast.gpx', 2 ** 40, 'vast.gpx is 1099512 MB.'],
])('an opened file %s of %s bytes', async (name, size, outcome) => {
  const path = join(folder, name);
  if (size !== null) {
    writeFileSync(path, '');
    // Lengthens the empty file with zero bytes, which is why `Track.GPX` reads back as ten `\0`
    // characters.
    truncateSync(path, size);
  }
  const { application, asked, pushed, listen } = launched([]);
  application.emit('open-file', { path, prevent() {} });
  listen('file');
  await vi.waitFor(() => expect(pushed.length + asked.length).toBe(1), SLOW_MACHINE);
  if (typeof outcome !== 'string') expect(pushed).toEqual([outcome]);
  else expect(`${asked[0]?.message} ${asked[0]?.detail}`).toContain(outcome);
});

it.each([
  [CHART, 'chart'],
  ['DUDARIVA://Chart/?c=1,2', 'chart'],
  ['dudariva://chart#x', 'chart'],
  [`dudariva://chart?${'x'.repeat(2048 - 17)}`, 'chart'],
  [`dudariva://chart?${'x'.repeat(2049 - 17)}`, null],
  ['dudariva://chart/view', null],
  ['dudariva://charts', null],
  ['https://chart', null],
  ['dudariva://JOIN/#abc', 'join'],
  ['', null],
  [null, null],
])('%.40s is a link to %s', (link, kind) => {
  expect([isChartLink(link), isJoinLink(link)]).toEqual([kind === 'chart', kind === 'join']);
});

it('writes no link into the log that lets somebody join, not even a damaged one', () => {
  const damaged = `dudariva://join/x#${'y'.repeat(3000)}`;
  const words = ['--smoke', 'DUDARIVA://JOIN#abc', damaged, 'dudariva://joined'];
  expect(logSafeArgs([...words, 'dudariva://crew/0123456789ABCDEF'])).toBe(
    [
      '--smoke dudariva://join (link withheld) dudariva://join (link withheld)',
      'dudariva://joined dudariva://crew (link withheld)',
    ].join(' '),
  );
});

// Unpackaged, the claim needs the setting `1` and an `argv` of 2 together; each `skip` row lacks
// one of them.
it.each([
  { packaged: true, setting: undefined, argv: 1, kind: 'packaged' },
  { packaged: false, setting: '1', argv: 2, kind: 'dev-opt-in' },
  { packaged: false, setting: 'true', argv: 2, kind: 'skip' },
  { packaged: false, setting: '1', argv: 1, kind: 'skip' },
])('claims the link scheme: $kind', ({ packaged, setting, argv, kind }) => {
  const env = { ZAVO_DEV_CLAIM_SCHEME: setting };
  expect(decideSchemeClaim(packaged, env, argv)).toMatchObject({ kind });
});

// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import {
  type ChartWindowBridge,
  readDesktopBridge,
  readNmeaBridge,
} from '../../../src/desktop-bridge/desktop-bridge.ts';
import type { BridgePort } from '../../shell/bridge.ts';
import type { ZavoInstruments } from './instruments-bridge.ts';

/**
 * `vi.hoisted` runs this ahead of the imports, so the port is on `globalThis` before a bridge
 * script loads. `core` plays the other side of the bridge: it records what the page sends, answers
 * requests from a table and pushes to the listeners.
 */
const core = vi.hoisted(() => {
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  const core = {
    sent: [] as unknown[][],
    answers: {} as Record<string, unknown>,
    page: {} as { zuruDevivor: ChartWindowBridge; zavoInstruments: ZavoInstruments },
    push(channel: string, payload?: unknown) {
      // Listeners are called synchronously, so a test can check what was heard right after a push.
      for (const listener of listeners.get(channel) ?? []) listener(payload);
    },
  };
  // The window arguments are read while the scripts load, so a test can't change them later.
  const port: BridgePort = {
    system: 'linux',
    windowArguments: ['--zavo-nmea-can'],
    expose: (name, api) => {
      Object.assign(core.page, { [name]: api });
    },
    async request(channel, ...values) {
      core.sent.push([channel, ...values]);
      // The request is recorded before it is rejected. A test that prepares no answer can thus
      // still check what was sent, and it takes the path on which `invoke` turns a failure into a
      // result.
      if (!(channel in core.answers)) throw new Error(`nothing answers ${channel}`);
      return core.answers[channel];
    },
    notify: (channel, ...values) => {
      core.sent.push([channel, ...values]);
    },
    listen(channel, listener) {
      const entries = listeners.get(channel) ?? new Set();
      listeners.set(channel, entries.add(listener));
      return () => entries.delete(listener);
    },
  };
  Object.assign(globalThis, { dudarivaBridgePort: port });
  return core;
});

// Both scripts load once and expose their objects on `core.page`, so the tests share one instance
// of each, with its subscriptions and its shown state.
await import('./chart-bridge.ts');
await import('./instruments-bridge.ts');
const { zuruDevivor: chart, zavoInstruments: instruments } = core.page;

beforeEach(() => {
  // The port looks `sent` up on `core` at each call, so a new array takes effect at once. It also
  // drops what the scripts sent while they loaded.
  core.sent = [];
  core.answers = {};
});

it('is the bridge that the client looks for', () => {
  expect(readDesktopBridge(core.page)?.platform).toBe('linux');
  // 'can' is in the list because the port's window arguments name it; the automatic argument is
  // absent, hence the false below.
  expect(readNmeaBridge(core.page)?.kinds).toEqual(['tcp', 'serial', 'signalk', 'udp', 'can']);
  expect(chart.nmea.automatic).toBe(false);
});

it('settles every request with an answer', async () => {
  expect(await chart.overnight.snapshot()).toEqual({
    status: 'error',
    code: 'DesktopBridgeError',
    message: 'nothing answers zavo:overnight:snapshot',
  });
  core.answers = { 'zavo:files:size': { status: 'ok', value: 8 } };
  expect(await chart.files.size('packs/a')).toEqual({ status: 'ok', value: 8 });
  // The same answer with '8' as text instead of the number is refused by the page's side, although
  // its status is 'ok'.
  core.answers = { 'zavo:files:size': { status: 'ok', value: '8' } };
  expect(await chart.files.size('packs/a')).toMatchObject({ code: 'DesktopBridgeError' });
  const noBytes: unknown = 'text';
  expect(await chart.files.write('packs/a', noBytes as Uint8Array<ArrayBuffer>)).toMatchObject({
    code: 'DesktopBridgeError',
  });
});

// Each row gives the member, the operation, the arguments of the page and the values that must
// reach the port. Wrong types are converted or replaced, as port '2000' becomes 2000, and fields
// that don't belong to the kind are left out: `format` goes for 'can' but stays for 'udp'.
it.each([
  ['nmea', 'setEndpoint', [{ host: 10, port: '2000' }], [{ host: '10', port: 2000 }]],
  ['nmea', 'setEndpoint', [null], [null]],
  [
    ...['nmea', 'setSource'],
    [{ kind: 'serial', path: '/dev/ttyUSB0', baud: '4800', host: 'x' }],
    [{ kind: 'serial', path: '/dev/ttyUSB0', baud: 4800 }],
  ],
  [
    ...['nmea', 'setSource'],
    [{ kind: 'can', interface: 'can0', format: 'ydraw' }],
    [{ kind: 'can', interface: 'can0' }],
  ],
  [
    ...['nmea', 'setSource'],
    [{ kind: 'udp', port: 10110, format: 'ydraw' }],
    [{ kind: 'udp', host: '', port: 10110, format: 'ydraw' }],
  ],
  ['nmea', 'setMode', [{ mode: 'pinned' }], [{ mode: 'pinned', excluded: [] }]],
  ['nmea', 'pick', [{ picked: 'yes' }], [{ id: '', picked: false }]],
  ['nmea', 'reportUse', ['browser'], [null]],
  [
    ...['nmea', 'reportUse'],
    [{ source: 'browser', stream: 'fixed', stale: 1 }],
    [{ source: 'browser', stream: 'fixed', stale: false, held: false, tier: null }],
  ],
  ['files', 'openWrite', ['packs/a', 'yes'], ['packs/a', false]],
  ['files', 'readRange', ['packs/a', '0', 8], ['packs/a', Number.NaN, 8]],
  ['files', 'sweepPartials', ['packs/a'], [[]]],
  ['files', 'sweepPartials', [['packs/a', 7]], [['packs/a']]],
  ['basemap', 'readRange', ['10', 5], [10, 5]],
  [
    ...['overnight', 'enqueue'],
    [{ userId: 7, bundle: 'b', format: 'zip' }],
    [{ userId: '7', bundle: 'b', format: 'pmtiles' }],
  ],
  ['overnight', 'settle', [7, 'yes', 'odd'], [{ id: '7', ok: false, note: 'odd' }]],
  ['fullScreen', 'reportNight', [{ redNight: true }], [{ redNight: true, follow: false }]],
] as [keyof ChartWindowBridge, string, unknown[], unknown[]][])(
  '%s.%s sends plain values for %j',
  (member, operation, given, sent) => {
    // Nothing is awaited: the port records a call before the first `await` gives way, so the next
    // line can check it. The rejection for want of an answer ends inside `invoke`.
    Reflect.get(Object(chart[member]), operation)(...given);
    expect(core.sent.map(([, ...values]) => values)).toEqual([sent]);
  },
);

it('keeps a navigation of up to 4096 characters over a recovery', async () => {
  // The limit counts the JSON text with its two quotes: 4094 characters make 4096 and are sent,
  // 4095 make 4097 and are not. The circle below can't be written as JSON and is dropped too.
  chart.recovery.keepNavigation('x'.repeat(4094));
  chart.recovery.keepNavigation('x'.repeat(4095));
  const circle: unknown[] = [];
  circle.push(circle);
  chart.recovery.keepNavigation(circle);
  expect(core.sent).toEqual([['zavo:recovery:navigation-keep', `"${'x'.repeat(4094)}"`]]);

  const resumed = (value: unknown) => {
    core.answers = { 'zavo:recovery:navigation-resume': { status: 'ok', value } };
    return chart.recovery.resumeNavigation();
  };
  expect(await resumed('{"to":1}')).toEqual({ to: 1 });
  // Text that breaks off and an answer of null both resume nothing, and neither throws.
  expect(await resumed('{"to')).toBeNull();
  expect(await resumed(null)).toBeNull();
});

it('says that the page listens once it does, and no longer hears after the end', () => {
  const heard: unknown[] = [];
  const end = chart.chartLinks.subscribe((link: unknown) => heard.push(link));
  expect(core.sent).toEqual([['zavo:chart-link:ready']]);
  core.push('zavo:chart:link', 'dudariva://chart?c=1,2');
  end();
  core.push('zavo:chart:link', 'dudariva://chart?c=3,4');
  expect(heard).toEqual(['dudariva://chart?c=1,2']);
});

it('holds a file that is opened while the page shows no chart', () => {
  const heard: string[] = [];
  const open = (name: string) => core.push('zavo:file:opened', { name, text: '' });
  const listen = () => chart.openedFiles.subscribe(({ name }) => heard.push(name));
  const end = listen();
  open('a.gpx');
  end();
  open('b.gpx');
  open('c.gpx');
  expect(heard).toEqual(['a.gpx']);
  // Subscribes and ends at once: the two held files must be handed over during the subscription
  // itself, in the order in which they came.
  listen()();
  expect(heard).toEqual(['a.gpx', 'b.gpx', 'c.gpx']);
});

it('tells changes of the window’s shown state once each', () => {
  const heard: boolean[] = [];
  chart.windowShown.subscribe((shown: boolean) => heard.push(shown));
  // The state that the script asked for while loading got no answer, so it is unknown until the
  // first push.
  expect(chart.windowShown.shown()).toBeNull();
  // Of the four pushes only two are heard: the second true changes nothing, and 'no' is no
  // boolean.
  for (const shown of [true, true, 'no', false])
    core.push('zavo:visibility:window-changed', { shown });
  expect(heard).toEqual([true, false]);
  expect(chart.windowShown.shown()).toBe(false);
});

it('answers grant requests for the page’s user until the page stops', async () => {
  core.answers = { 'zavo:overnight:grant-reply': { status: 'ok', value: null } };
  const end = chart.overnight.serveGrants('u1', async (job: unknown) => {
    // Only the first job is known; the failure for the second must still lead to a reply, with
    // 'no-app'.
    if (JSON.stringify(job) !== '{"id":"j1"}') throw new Error('unknown');
    return { kind: 'grant' };
  });
  core.push('zavo:overnight:grant-request', { requestId: 1, job: { id: 'j1' } });
  core.push('zavo:overnight:grant-request', { requestId: 2, job: { id: 'j2' } });
  // The replies follow the handler's promise, so they come later than the pushes. Three entries
  // are the attach notice and both replies.
  await vi.waitFor(() => expect(core.sent).toHaveLength(3));
  end();
  expect(core.sent).toEqual([
    ['zavo:overnight:attach', 'u1'],
    ['zavo:overnight:grant-reply', { requestId: 1, answer: { kind: 'grant' } }],
    ['zavo:overnight:grant-reply', { requestId: 2, answer: { kind: 'no-app' } }],
    ['zavo:overnight:detach'],
  ]);
});

it('hands the Instruments window every kind of news as one event', () => {
  const heard: unknown[] = [];
  const end = instruments.subscribe((event: unknown) => heard.push(event));
  const pushAll = () => {
    core.push('zavo:nmea:changed', { kind: 'off' });
    core.push('zavo:nmea:sentences', 'not a list');
    core.push('zavo:instruments:chart-use-changed', null);
    core.push('zavo:nmea:inventory-changed', { sources: [] });
  };
  // The first round is heard and the second, after the end, is not, so four events remain. The
  // sentences that are not a list arrive as an empty one.
  pushAll();
  end();
  pushAll();
  expect(heard).toEqual([
    { kind: 'status', status: { kind: 'off' } },
    { kind: 'lines', lines: [] },
    { kind: 'chartUse', use: null },
    { kind: 'inventory', inventory: { sources: [] } },
  ]);
});

import { existsSync, readdirSync, readlinkSync } from 'node:fs';
import { PassThrough } from 'node:stream';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { GatewayFormat } from '../../../../src/instruments/feeds/feed-records.ts';
import { listening, PATIENCE_MS, until } from './feed-trial.fixture.ts';
import { NmeaSerialFeed, type NmeaSerialSurroundings } from './nmea-serial.ts';
import { PortsInUse } from './ports-in-use.ts';
import { hasPseudoTerminals, pseudoTerminal } from './pseudo-terminal.fixture.ts';
import { runCommand } from './run-command.ts';
import { enumerate, isPresent, parseWindowsDevices } from './serial-devices.ts';
import { lineSpeedCommand, openSerialPort, systemPath } from './serial-line.ts';

vi.setConfig({ testTimeout: 2 * PATIENCE_MS });

const GLL = '$GPGLL,4916.45,N,12311.12,W,225444,A,*1D';
const START = 1_000_000;
const adapter = { path: '/dev/ttyUSB0', label: 'GPS', usb: true };

let heard: ReturnType<typeof listening>;
let feed: NmeaSerialFeed;
let ports: PassThrough[];
let speeds: string[];

function make(path: string, around: Partial<NmeaSerialSurroundings> = {}, format?: GatewayFormat) {
  heard = listening();
  feed = new NmeaSerialFeed({ kind: 'serial', path, baud: 4800, format }, heard.events, {
    platform: 'linux',
    listDevices: async () => [{ ...adapter, path }],
    run: async (_file, args) => {
      speeds.push(args[2]!);
      return '';
    },
    openPort: async () => {
      ports.push(new PassThrough());
      return ports.at(-1)!;
    },
    ...around,
  });
}

const failing = (code: string) => async () => {
  throw Object.assign(new Error(code), { code });
};

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], now: START });
  ports = [];
  speeds = [];
});
afterEach(() => {
  feed?.stop();
  vi.useRealTimers();
});

/** How often this process has the device open. */
const handlesOf = (path: string): number =>
  readdirSync('/proc/self/fd').filter((handle) => {
    try {
      return readlinkSync(`/proc/self/fd/${handle}`) === path;
    } catch {
      return false;
    }
  }).length;

it.runIf(hasPseudoTerminals)('reads a real terminal line until it is unplugged', async () => {
  const gps = await pseudoTerminal();
  make(gps.path, { openPort: openSerialPort, run: runCommand });
  for (let opening = 0; opening < 3; opening++) {
    feed.start();
    await until(() => feed.status.kind === 'open');
    feed.stop();
    heard.drained();
  }
  feed.start();
  await until(() => feed.status.kind === 'open');
  // Only Linux lists them.
  if (existsSync('/proc/self/fd')) await until(() => handlesOf(gps.path) === 1);
  gps.write(`${GLL}\r\n`);
  await until(() => heard.told.length === 3);
  gps.unplug();
  await until(() => feed.status.kind === 'closed');
  expect(heard.drained()).toEqual([
    { kind: 'connecting', attempt: 1 },
    { kind: 'open', since: START },
    [GLL],
    { kind: 'closed', reason: 'unplugged', retryInMs: 2000 },
  ]);
});

it('gives up a line that makes no sense, and not one that once did and is silent now', async () => {
  make(adapter.path);
  feed.start();
  await until(() => feed.status.kind === 'open');
  expect(speeds).toEqual(['4800', '4800']);
  ports[0]!.write('\x00\xffnoise');
  vi.advanceTimersByTime(10_000);
  expect(feed.status).toEqual({ kind: 'closed', reason: 'noSentences', retryInMs: 1000 });
  expect(ports[0]!.destroyed).toBe(true);

  vi.advanceTimersByTime(1000);
  await until(() => feed.status.kind === 'open');
  ports[1]!.write(`${GLL}\r\n`);
  await until(() => feed.counters.forwarded === 1);
  ports[1]!.end();
  await until(() => feed.status.kind === 'closed');
  vi.advanceTimersByTime(2000);
  await until(() => feed.status.kind === 'open');
  vi.advanceTimersByTime(60_000);
  expect(feed.status).toMatchObject({ kind: 'open' });

  ports[2]!.end();
  await until(() => feed.status.kind === 'closed');
  vi.advanceTimersByTime(2000);
  await until(() => feed.status.kind === 'open');
  ports[3]!.write('\x00\xffnoise');
  await until(() => ports[3]!.readableLength === 0);
  vi.advanceTimersByTime(10_000);
  expect(feed.status).toMatchObject({ kind: 'closed', reason: 'noSentences' });
});

it('sets the speed anew when another program has changed it', async () => {
  make(adapter.path);
  feed.start();
  await until(() => feed.status.kind === 'open');
  ports[0]!.write(`${GLL}\r\n`);
  await until(() => feed.counters.forwarded === 1);
  ports[0]!.write('\x80\xf0~\x18'.repeat(8200));
  await until(() => feed.status.kind === 'closed');
  expect(feed.status).toEqual({ kind: 'closed', reason: 'noSentences', retryInMs: 1000 });
  vi.advanceTimersByTime(1000);
  await until(() => speeds.length === 4);
});

it('stays with a gateway that has nothing but its own state to tell', async () => {
  make(adapter.path, {}, 'ikonvert');
  feed.start();
  await until(() => feed.status.kind === 'open');
  ports[0]!.write('!PDGY,129025,2,3,255,62082.622,NnKaFgIauA0=\r\n');
  const state = '$PDGY,000000,4,,0,1,0,0,0\r\n';
  ports[0]!.write(state.repeat(1300));
  await until(() => feed.counters.forwarded === 1 && ports[0]!.readableLength === 0);
  expect(feed.status.kind).toBe('open');
});

it('closes a port that opens too late, or after the feed was stopped', async () => {
  let opens: (port: PassThrough) => void = () => {};
  const openPort = () =>
    new Promise<PassThrough>((resolve) => {
      opens = resolve;
    });
  make(adapter.path, { openPort });
  feed.start();
  await until(() => speeds.length === 1);
  vi.advanceTimersByTime(0);
  await until(() => vi.getTimerCount() === 1);
  vi.advanceTimersByTime(5000);
  await until(() => feed.status.kind === 'closed');
  expect(feed.status).toMatchObject({ reason: 'willNotOpen' });
  const late = new PassThrough();
  opens(late);
  await until(() => late.destroyed);

  vi.advanceTimersByTime(1000);
  await until(() => vi.getTimerCount() === 1);
  feed.stop();
  const unwanted = new PassThrough();
  opens(unwanted);
  await until(() => unwanted.destroyed);
  expect(feed.status).toEqual({ kind: 'off' });
});

it.each([
  ['EBUSY', 'busy', 1000],
  ['EACCES', 'refusedByOs', 1000],
  ['ENOENT', 'unplugged', 2000],
])('closes with %s as "%s"', async (code, reason, retryInMs) => {
  make(adapter.path, { openPort: failing(code) });
  feed.start();
  await until(() => feed.status.kind === 'closed');
  expect(feed.status).toEqual({ kind: 'closed', reason, retryInMs });
});

it('looks for an absent device every two seconds', async () => {
  make(adapter.path, { listDevices: async () => [] });
  feed.start();
  for (let attempt = 1; attempt <= 6; attempt++) {
    await until(() => feed.status.kind === 'closed');
    expect(feed.status).toEqual({ kind: 'closed', reason: 'unplugged', retryInMs: 2000 });
    vi.advanceTimersByTime(2000);
  }
});

it('reads no device twice, and finds the second of two alike', async () => {
  const byId = '/dev/serial/by-id/usb-GPS';
  let linked = '/dev/ttyUSB0';
  const resolve = async (path: string) => (path === byId ? linked : path);
  const inUse = new PortsInUse(resolve);
  make(byId, { ports: inUse });
  feed.start();
  await until(() => feed.status.kind === 'open');
  // The link leads to the device that was plugged in last.
  linked = '/dev/ttyUSB1';
  const list = folders({ '/dev/serial/by-id': ['usb-GPS'], '/dev': ['ttyUSB0', 'ttyUSB1'] });
  const devices = await enumerate('linux', { list, resolve });
  expect(devices.map(({ path }) => path)).toEqual([byId, '/dev/ttyUSB0']);
  expect(await inUse.withoutUsed(devices)).toEqual([
    { path: '/dev/ttyUSB1', label: 'ttyUSB1', usb: true },
  ]);
  await expect(inUse.claim('/dev/ttyUSB0', () => false)).rejects.toThrow('is being read');
  feed.stop();

  // Detection has it for a moment, and a feed that failed often doesn't wait long for that.
  let isOver = false;
  await inUse.claim('/dev/ttyUSB1', () => isOver);
  for (let attempt = 1; attempt <= 6; attempt++) {
    if (attempt === 1) feed.start();
    await until(() => feed.status.kind === 'closed');
    expect(feed.status).toEqual({ kind: 'closed', reason: 'busy', retryInMs: 2000 });
    isOver = attempt === 6;
    vi.advanceTimersByTime(2000);
  }
  await until(() => feed.status.kind === 'open');
});

it('finds a device under its other name', async () => {
  const listed = [{ ...adapter, path: '/dev/serial/by-id/usb-GPS' }];
  const resolve = async (path: string) => {
    if (path.startsWith('/dev/serial/')) return '/dev/ttyUSB0';
    if (path === '/dev/ttyUSB0') return path;
    throw new Error('ENOENT');
  };
  expect(await isPresent('/dev/ttyUSB0', listed, resolve)).toBe(true);
  expect(await isPresent('/dev/ttyUSB1', listed, resolve)).toBe(false);
});

const folders = (content: Record<string, string[]>) => async (folder: string) => {
  if (!content[folder]) throw new Error('ENOENT');
  return content[folder];
};

it.each([
  [
    'darwin',
    { '/dev': ['cu.Bluetooth-Incoming-Port', 'cu.modem', 'cu.usbserial-1420', 'tty.usbserial'] },
    ['/dev/cu.usbserial-1420 usbserial-1420 true', '/dev/cu.modem modem false'],
  ],
  [
    'linux',
    { '/dev/serial/by-id': ['usb-GPS'], '/dev': ['ttyUSB0', 'ttyACM0'] },
    ['/dev/serial/by-id/usb-GPS usb-GPS true', '/dev/ttyACM0 ttyACM0 true'],
  ],
  [
    'linux',
    { '/dev/serial/by-id': [], '/dev': ['ttyUSB10', 'ttyACM0', 'ttyS0'] },
    ['/dev/ttyACM0 ttyACM0 true', '/dev/ttyUSB10 ttyUSB10 true'],
  ],
  ['linux', {}, []],
  ['other', { '/dev': ['ttyUSB0'] }, []],
] as const)('lists the devices of %s: %j', async (platform, content, expected) => {
  const resolve = async () => '/dev/ttyUSB0';
  const devices = await enumerate(platform, { list: folders(content as never), resolve });
  expect(devices.map(({ path, label, usb }) => `${path} ${label} ${usb}`)).toEqual(expected);
});

it('reads the ports that Windows knows, and sets their speed', () => {
  const output = [
    '',
    'HKEY_LOCAL_MACHINE\\HARDWARE\\DEVICEMAP\\SERIALCOMM',
    '    \\Device\\Serial0    REG_SZ    COM1',
    '    \\Device\\VCP0    REG_SZ    COM7',
    '    \\Device\\USBSER000    REG_SZ    COM12',
    '    \\Device\\Other    REG_SZ    COM7',
    '',
  ].join('\r\n');
  const devices = parseWindowsDevices(output);
  expect(devices.map(({ path, usb }) => [path, usb])).toEqual([
    ['COM12', true],
    ['COM7', true],
    ['COM1', false],
  ]);
  expect(systemPath('win32', 'COM3')).toBe('\\\\.\\COM3');
  expect(systemPath('win32', '\\\\.\\COM12')).toBe('\\\\.\\COM12');
  expect(lineSpeedCommand('win32', '\\\\.\\COM12', 9600)?.args[2]).toMatch(
    /^COM12:baud=9600 parity=n /,
  );
});

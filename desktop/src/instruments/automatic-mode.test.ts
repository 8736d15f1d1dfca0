import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { NmeaSource } from '../../../src/instruments/feeds/feed-records.ts';
import type { SerialProbeResult } from './detection/serial-probe.ts';
import { Kept, launched, NO_FINDS } from './instrument-feeds.fixture.ts';

const START = 1_000_000;
const GGA = '$GPGGA,120000.00,4221.6,N,07103.0,W,1,10,0.9,12.0,M,,M,,';
const RMC = '$GPRMC,120000.00,A,4221.6,N,07103.0,W,5.0,90.0,010627,,,A';
const closed = (reason: string) => ({ kind: 'closed', reason, retryInMs: 5000 });

const usb = (...names: string[]) =>
  names.map((name) => ({ path: `/dev/${name}`, label: name, usb: true }));
const gps: SerialProbeResult = {
  state: 'identified',
  protocol: 'nmea0183',
  baud: 4800,
  sample: `${RMC}\r\n`,
};

beforeEach(() => {
  vi.useFakeTimers({ now: START });
});
afterEach(() => {
  vi.useRealTimers();
});

it('looks for instruments soon after the first launch, and reads them once it is asked to', async () => {
  const mode = new Kept(null);
  const { feeds, made, told, log } = await launched(new Kept(null), mode, {
    listSerial: async () => usb('ttyUSB0'),
    probeSerial: async () => gps,
  });
  expect(JSON.parse(mode.text!)).toEqual({
    mode: 'automatic',
    excluded: [],
    picked: [],
    remembered: [],
  });
  await vi.advanceTimersByTimeAsync(2999);
  expect(log).toEqual(['saved source at launch: none · mode: automatic']);
  await vi.advanceTimersByTimeAsync(1);
  expect(log[1]).toBe('detection can+serial: 1 identified of 1');
  expect(made.map(({ status }) => status.kind)).toEqual(['off']);
  expect(feeds.inventory.sources).toMatchObject([
    { id: 'serial:/dev/ttyUSB0', label: 'GPS receiver on USB (ttyUSB0)', state: 'identified' },
  ]);

  feeds.demand.hold('client');
  expect(feeds.status).toEqual(closed('noPositionFromSources'));
  made[0]!.say({ kind: 'open', since: START });
  made[0]!.events.onLines([GGA, RMC]);
  await vi.advanceTimersByTimeAsync(1000);
  const source = { id: 'serial:/dev/ttyUSB0', label: 'GPS receiver on USB (ttyUSB0)' };
  expect(feeds.status).toEqual({ kind: 'open', since: START, source });
  told.length = 0;
  made[0]!.events.onLines([RMC]);
  expect(told).toEqual([[RMC]]);

  made[0]!.say({ kind: 'closed', reason: 'unplugged', retryInMs: 2000 });
  const lost = { fromLabel: source.label, why: 'stopped' };
  expect(feeds.status).toEqual({ ...closed('positionLost'), lost });
  expect(log.slice(2)).toEqual([
    'automatic: closed (noPositionFromSources)',
    'automatic: chose → serial',
    'automatic: open',
    'automatic: lost (stopped) → nothing',
    'automatic: closed (positionLost)',
  ]);
});

it('says when there is nothing to read, or only what the user has not picked', async () => {
  let senders = [
    { host: '10.0.0.5', port: 10_110, protocol: 'nmea0183' as const, sample: `${RMC}\r\n` },
  ];
  const { feeds, made } = await launched(new Kept(null), new Kept(null), {
    probeUdp: async () => senders,
  });
  feeds.demand.hold('client');
  expect(feeds.status).toEqual(closed('noSourceFound'));
  expect(await feeds.lookOnNetwork()).toMatchObject({ found: 1, ended: 'complete' });
  expect(feeds.status).toEqual(closed('networkNotPicked'));
  await feeds.pick({ id: 'udp:10.0.0.5:10110', picked: true });
  expect(made).toMatchObject([{ source: { kind: 'udp' }, status: { kind: 'connecting' } }]);
  expect(feeds.mode.remembered).toMatchObject([{ id: 'udp:10.0.0.5:10110' }]);
  // The only GPS is in use now, and may answer nobody else.
  made[0]!.say({ kind: 'open', since: START });
  senders = [];
  expect(await feeds.lookOnNetwork()).toMatchObject({ found: 1 });
});

it('reads a GPS while it still listens to the silent device beside it', async () => {
  const { made } = await launched(new Kept(null), new Kept(null), {
    listSerial: async () => usb('ttyUSB0', 'ttyUSB1'),
    probeSerial: (path) => (path === '/dev/ttyUSB1' ? Promise.resolve(gps) : new Promise(() => {})),
  });
  await vi.advanceTimersByTimeAsync(3000);
  expect(made).toMatchObject([{ source: { path: '/dev/ttyUSB1' } }]);
});

it('reads eight sources at once', async () => {
  const names = Array.from({ length: 9 }, (_, index) => `ttyUSB${index}`);
  const { made } = await launched(new Kept(null), new Kept(null), {
    listSerial: async () => usb(...names),
    probeSerial: async () => gps,
  });
  await vi.advanceTimersByTimeAsync(3000);
  expect(made).toHaveLength(8);
});

it('looks again, ever more rarely, at a device that was silent or busy', async () => {
  const looks: number[] = [];
  let speaks = false;
  const { feeds, made } = await launched(new Kept(null), new Kept(null), {
    listSerial: async () => usb('ttyUSB0', 'ttyUSB1'),
    async probeSerial(path, _cut, isSecondLook) {
      if (path === '/dev/ttyUSB1') return { state: 'closed', reason: 'busy' };
      looks.push(Date.now() - START);
      expect(isSecondLook).toBe(looks.length > 1);
      return speaks ? gps : { state: 'silent' };
    },
  });
  await vi.advanceTimersByTimeAsync(1_240_000);
  const waits = looks.map((at, index) => (at - (looks[index - 1] ?? 0)) / 1000);
  expect(waits).toEqual([3, 10, 20, 40, 80, 160, 300, 300, 300]);
  speaks = true;
  await vi.advanceTimersByTimeAsync(300_000);
  expect(made).toMatchObject([{ source: { path: '/dev/ttyUSB0' } }]);
  await vi.advanceTimersByTimeAsync(600_000);
  expect(looks).toHaveLength(10);
  await feeds.setMode({ mode: 'off', excluded: [] });
  expect(vi.getTimerCount()).toBe(0);
});

it('lets go of a device that it is listening to before that is read by choice', async () => {
  const calls: string[] = [];
  const { feeds, made } = await launched(new Kept(null), new Kept(null), {
    listSerial: async () => usb('ttyUSB0'),
    probeSerial: (_path, cut) =>
      new Promise((resolve) =>
        cut.addEventListener('abort', async () => {
          await null;
          calls.push(`device closed, ${made.length} feeds`);
          resolve(gps);
        }),
      ),
  });
  feeds.demand.hold('client');
  await vi.advanceTimersByTimeAsync(3000);
  await feeds.setSource({ kind: 'serial', path: '/dev/ttyUSB0', baud: 4800 });
  expect(calls).toEqual(['device closed, 0 feeds']);
  expect(made).toMatchObject([{ status: { kind: 'connecting' } }]);
  expect(feeds.inventory.sources).toEqual([]);
});

it('goes on trying a gateway that the user picked, though a look finds it silent', async () => {
  const source: NmeaSource = { kind: 'tcp', host: '10.0.0.5', port: 10_110 };
  const id = 'tcp:10.0.0.5:10110';
  const mode = {
    mode: 'automatic',
    excluded: [],
    picked: [id],
    remembered: [{ id, label: 'plotter', source }],
  };
  const { host, port } = source;
  const silent = {
    kind: 'tcp',
    host,
    port,
    found: 'port',
    announcedAs: null,
    protocol: null,
  } as const;
  const { feeds, made } = await launched(new Kept(null), new Kept(JSON.stringify(mode)), {
    searchNetwork: async () => ({
      ...NO_FINDS,
      candidates: [{ ...silent, lines: [], notNmea: 0, bytes: 0 }],
    }),
  });
  feeds.demand.hold('client');
  await vi.advanceTimersByTimeAsync(3000);
  made[0]!.say({ kind: 'closed', reason: 'timeout', retryInMs: 1000 });
  await feeds.lookOnNetwork();
  expect(made).toMatchObject([{ source, status: { kind: 'closed' } }]);
});

const lineOf = (host: string) => ({
  host,
  port: 10_110,
  protocol: 'nmea0183' as const,
  sample: RMC,
});

it('leaves out the instrument of another boat, after a look and a restart, too, until it is put back', async () => {
  const id = 'udp:10.0.0.9:10110';
  const mode = new Kept(null);
  const machine = { probeUdp: async () => [lineOf('10.0.0.5'), lineOf('10.0.0.9')] };
  const { feeds, made } = await launched(new Kept(null), mode, machine);
  feeds.demand.hold('client');
  await vi.advanceTimersByTimeAsync(3000);
  await feeds.lookOnNetwork();
  await feeds.pick({ id: 'udp:10.0.0.5:10110', picked: true });
  await feeds.pick({ id, picked: true });
  const known = (now = feeds) => now.inventory.sources.map((source) => source.id);
  expect(known()).toContain(id);

  await feeds.setMode({ mode: 'automatic', excluded: [id] });
  await feeds.lookOnNetwork();
  await feeds.setMode({ mode: 'off', excluded: [id] });
  await feeds.setMode({ mode: 'automatic', excluded: [id] });
  await vi.advanceTimersByTimeAsync(3000);
  const restarted = await launched(new Kept(null), mode);
  await vi.advanceTimersByTimeAsync(3000);
  expect([known(), known(restarted.feeds)]).toEqual([
    ['udp:10.0.0.5:10110'],
    ['udp:10.0.0.5:10110'],
  ]);
  expect(made.map(({ status }) => status.kind)).toEqual(['connecting', 'off']);

  await feeds.setMode({ mode: 'automatic', excluded: [] });
  feeds.lookAgain();
  await vi.advanceTimersByTimeAsync(0);
  expect(made.at(-1)).toMatchObject({
    source: { host: '10.0.0.9' },
    status: { kind: 'connecting' },
  });
});

it('leaves out a device that was pressed away while a look was listening to it', async () => {
  let answer = (_: SerialProbeResult) => {};
  const { feeds, made } = await launched(new Kept(null), new Kept(null), {
    listSerial: async () => usb('ttyUSB0'),
    probeSerial: () => new Promise((resolve) => (answer = resolve)),
  });
  await vi.advanceTimersByTimeAsync(3000);
  await feeds.setMode({ mode: 'automatic', excluded: ['serial:/dev/ttyUSB0'] });
  answer(gps);
  await vi.advanceTimersByTimeAsync(0);
  expect([feeds.inventory.sources, made]).toEqual([[], []]);
});

it('fails a look whose search fails', async () => {
  const { feeds } = await launched(new Kept(null), new Kept(null), {
    searchNetwork: () => Promise.reject(new Error('no sockets left')),
  });
  await expect(feeds.lookOnNetwork()).rejects.toThrow('no sockets left');
});

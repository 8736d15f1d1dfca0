/*
 * Runs one detection pass, the polling watch and the user's network look against stubs, so no
 * device or socket is involved. The pass gets its listings and probe answers from a
 * `DetectionDeps` object and is judged by the ids, states and sources it returns. The watch and
 * the look take plain callbacks, and the tests count how often these are called. Time is faked
 * around each test, so periods and deadlines pass only when a test advances them.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { DiscoveryResult } from '../../../../src/instruments/feeds/feed-records.ts';
import { DetectionWatch, type WatchedKey } from './detection-watch.ts';
import { type DetectionDeps, type DetectionScope, detect } from './instrument-detect.ts';
import { type NetworkFinds, NetworkLook } from './network-look.ts';

const GLL = '$GPGLL,4916.45,N,12311.12,W,225444,A,*1D\r\n';
/**
 * A finished search without finds, to be spread and given candidates; `detect` reads just
 * `candidates` and `ended` from it.
 */
const found: DiscoveryResult = {
  networks: [],
  checked: 0,
  notChecked: 0,
  refusedByThisMachine: 0,
  announcementsDropped: 0,
  candidatesDropped: 0,
  durationMs: 0,
  ended: 'complete',
  candidates: [],
};
const tcp = (host: string, protocol: 'ydraw' | null) => ({
  kind: 'tcp' as const,
  host,
  port: 2000,
  found: 'port' as const,
  announcedAs: null,
  lines: [],
  notNmea: 0,
  bytes: 0,
  protocol,
});

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

it('finds sources of all kinds, and how each is read', async () => {
  const probed: string[] = [];
  const deps: DetectionDeps = {
    excluded: new Set(['can:can1']),
    live: new Set(['serial:/dev/ttyUSB1']),
    // `can1` is excluded and drops out at the final filter. `can2` is down but still reported, as
    // closed and with no source to open.
    listCan: async () => ['can0', 'can1', 'can2'].map((name) => ({ name, up: name !== 'can2' })),
    listSerial: async () =>
      ['ttyUSB0', 'ttyUSB1', 'ttyUSB2', 'ttyS0'].map((name) => ({
        path: `/dev/${name}`,
        label: name,
        usb: name !== 'ttyS0',
      })),
    // `ttyS0` is no USB device and `ttyUSB1` is live, so neither is probed. A device that answers
    // `readHere` joins `held` instead of the sources.
    async probeSerial(path) {
      probed.push(path);
      if (path === '/dev/ttyUSB2') return { state: 'readHere' };
      return { state: 'identified', protocol: 'nmea0183', baud: 38_400, sample: GLL };
    },
    probeUdp: async () => [{ host: '10.0.0.5', port: 10_110, protocol: null, sample: 'noise' }],
    async searchNetwork(onSample) {
      onSample('10.0.0.10', 2000, '11:45:30.505 R 09F80103 01 02 03 04 05 06 07 08\r\n');
      const signalK = {
        kind: 'signalk' as const,
        host: '10.0.0.2',
        port: 3000,
        announcedAs: 'boat',
        vesselName: null,
        vesselMmsi: null,
        software: null,
      };
      return { ...found, candidates: [signalK, tcp('10.0.0.10', 'ydraw'), tcp('10.0.0.2', null)] };
    },
  };
  const scope = new Set<DetectionScope>(['can', 'serial', 'network']);
  const pass = await detect(scope, deps, new AbortController().signal);
  expect(probed).toEqual(['/dev/ttyUSB0', '/dev/ttyUSB2']);
  expect(pass.held).toEqual(new Set(['serial:/dev/ttyUSB1', 'serial:/dev/ttyUSB2']));
  expect(
    pass.sources.map(({ id, tier, state, reason, source, summary }) => [
      ...[id, tier, reason ?? state, source, summary?.carries],
    ]),
  ).toEqual([
    ['can:can0', 'wired', 'identified', { kind: 'can', interface: 'can0' }, undefined],
    ['can:can2', 'wired', 'interfaceDown', null, undefined],
    [
      ...['serial:/dev/ttyUSB0', 'wired', 'identified'],
      { kind: 'serial', path: '/dev/ttyUSB0', baud: 38_400 },
      ['position'],
    ],
    [
      ...['tcp:10.0.0.10:2000', 'network', 'identified'],
      { kind: 'tcp', host: '10.0.0.10', port: 2000, format: 'ydraw' },
      ['position'],
    ],
    ['tcp:10.0.0.2:2000', 'network', 'silent', null, undefined],
    ['udp:10.0.0.5:10110', 'network', 'unreadable', null, undefined],
    [
      ...['signalk:10.0.0.2:3000', 'network', 'identified'],
      { kind: 'signalk', host: '10.0.0.2', port: 3000 },
      undefined,
    ],
  ]);
});

it('watches what is plugged in, with one loop for each kind', async () => {
  let devices = ['a', 'b'];
  let reads = 0;
  const asked: string[] = [];
  const keys: WatchedKey[] = [
    { scope: 'can', everyMs: 2000, read: async () => '' },
    {
      scope: 'serial',
      everyMs: 2000,
      async read() {
        reads++;
        return devices.join(' ');
      },
    },
  ];
  const watch = new DetectionWatch(keys, (scopes) => asked.push([...scopes].join('+')));
  watch.lookAgain();
  watch.start();
  // Stopping and starting again must not leave a second loop behind: two loops would make four
  // reads in the 4000 ms below, not two.
  watch.stop();
  watch.start();
  await vi.advanceTimersByTimeAsync(0);
  expect(asked.splice(0)).toEqual(['can+serial']);
  reads = 0;
  await vi.advanceTimersByTimeAsync(4000);
  expect([reads, asked]).toEqual([2, []]);
  // Only the serial reading changes, so only that scope is asked for; `lookAgain` then asks for
  // both without any change.
  devices = ['a'];
  await vi.advanceTimersByTimeAsync(2000);
  watch.lookAgain();
  expect(asked.splice(0)).toEqual(['serial', 'can+serial']);
  watch.stop();
  devices = [];
  await vi.advanceTimersByTimeAsync(10_000);
  expect(asked).toEqual([]);
});

it('looks on the network once for all who ask, and answers in time', async () => {
  let finish: (finds: NetworkFinds) => void = () => {};
  let runs = 0;
  const look = new NetworkLook(() => {
    runs++;
    return new Promise((resolve) => {
      finish = resolve;
    });
  });
  const both = Promise.all([look.look(), look.look()]);
  await vi.advanceTimersByTimeAsync(2000);
  // `finish` belongs to the latest run, which `look()` starts before it returns. Both callers get
  // this one answer.
  finish({ found: 1, isWhole: true });
  expect(await both).toEqual(Array(2).fill({ found: 1, ms: 2000, ended: 'complete' }));
  const cutShort = look.look();
  await vi.advanceTimersByTimeAsync(12_000);
  finish({ found: 0, isWhole: false });
  expect(await cutShort).toEqual({ found: 0, ms: 12_000, ended: 'timeLimit' });
  // This run is never finished, so the deadline answers for it with nothing found.
  const late = look.look();
  await vi.advanceTimersByTimeAsync(15_000);
  expect(await late).toEqual({ found: 0, ms: 15_000, ended: 'timeLimit' });
  expect(runs).toBe(3);
});

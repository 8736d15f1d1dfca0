// @vitest-environment happy-dom
import { afterEach, describe, expect, it, vi } from 'vitest';
import type { NmeaBridge, NmeaEvent } from '../../../desktop-bridge/desktop-bridge.ts';
import type { NmeaSource } from '../../../instruments/feeds/feed-records.ts';
import { readPreference, writePreference } from '../../preferences/preference-store.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { browserVoice } from '../words/browser-voice.ts';
import { automaticVoice, networkFeedVoice, serialFeedVoice } from '../words/feed-voices.ts';
import { signalKVoice } from '../words/signalk-voice.ts';
import { readBridgeDevices, readBridgeSource } from './core-feed.ts';
import { positionSourceFor, readPositionSource } from './position-source.ts';

const answer = vi.fn(async () => ({ status: 'ok' as const, value: null as unknown }));
const OLD: NmeaBridge = {
  endpoint: answer,
  setEndpoint: answer,
  status: answer,
  start: answer,
  stop: answer,
  subscribe: () => () => {},
};
const BRIDGE: NmeaBridge = {
  ...OLD,
  kinds: ['tcp', 'serial', 'signalk', 'udp'],
  setSource: answer,
  setMode: answer,
  inventory: answer,
  canInterfaces: answer,
};
const TCP: NmeaSource = { kind: 'tcp', host: '192.168.1.5', port: 10110 };
const signalK = (host: string): NmeaSource => ({ kind: 'signalk', host, port: 3000 });

afterEach(() => localStorage.clear());

it.each([
  { bridge: null, launch: 'permission', tickMs: 5000, voice: browserVoice },
  { bridge: BRIDGE, launch: 'remembered', tickMs: 5000, voice: browserVoice },
  { bridge: BRIDGE, automatic: true, launch: 'feed', tickMs: 1000, voice: automaticVoice },
  { bridge: OLD, automatic: true, launch: 'remembered', tickMs: 5000, voice: browserVoice },
  {
    bridge: BRIDGE,
    automatic: true,
    source: TCP,
    launch: 'feed',
    tickMs: 1000,
    voice: networkFeedVoice,
  },
  { bridge: null, source: TCP, launch: 'permission', tickMs: 5000, voice: browserVoice },
  {
    bridge: BRIDGE,
    source: { kind: 'can', interface: 'can0' } as const,
    launch: 'remembered',
    tickMs: 5000,
    voice: browserVoice,
  },
  {
    bridge: BRIDGE,
    source: signalK('8.8.8.8'),
    launch: 'feed',
    tickMs: 1000,
    voice: signalKVoice,
  },
  {
    bridge: OLD,
    source: signalK('boat.local'),
    launch: 'remembered',
    tickMs: 5000,
    voice: browserVoice,
  },
  {
    bridge: null,
    source: signalK('192.168.0.9'),
    launch: 'permission',
    tickMs: 1000,
    voice: signalKVoice,
  },
  {
    bridge: null,
    source: signalK('8.8.8.8'),
    launch: 'press',
    tickMs: 1000,
    voice: signalKVoice,
  },
])('the position of row %# comes by "$launch"', (row) => {
  const { bridge, source = null, automatic = false, launch, tickMs, voice } = row;
  const descriptor = positionSourceFor({ bridge, source, automatic });
  expect(descriptor).toMatchObject({ launch: { kind: launch }, tickMs });
  expect(descriptor.inForce.get().voice).toBe(voice);
});

describe('the choice kept on the device', () => {
  const stored = (source: unknown) => {
    localStorage.setItem('zavo.position.nmeaEndpoint', JSON.stringify(source));
    return readPreference(PREFERENCES.positionFeed);
  };

  it.each([
    [
      { host: ' boat ', port: 10110, format: null },
      { kind: 'tcp', host: 'boat', port: 10110 },
    ],
    [
      { kind: 'serial', path: ' /dev/ttyUSB0 ', baud: 4800, format: 'ydraw' },
      { kind: 'serial', path: '/dev/ttyUSB0', baud: 4800, format: 'ydraw' },
    ],
    [{ ...signalK('boat'), format: 'ydraw' }, signalK('boat')],
    [{ kind: 'serial', path: ' ', baud: 4800 }, null],
    [{ kind: 'serial', path: '/dev/ttyUSB0', baud: 0 }, null],
    [{ ...TCP, format: 'nmea0183' }, null],
    [{ ...signalK('boat'), port: 70_000 }, null],
    [{ ...TCP, kind: 'tape' }, null],
    ['tcp', null],
  ])('%j is read as %j', (source, expected) => {
    expect(stored(source)).toEqual(expected);
  });

  it('decides, and before it is made the window does', () => {
    const automatic = { ...BRIDGE, automatic: true };
    const voice = () => readPositionSource(automatic).inForce.get().voice;
    expect(voice()).toBe(automaticVoice);
    writePreference(PREFERENCES.automaticFeed, false);
    expect(localStorage.getItem('zavo.position.nmeaAutomatic')).toBe('0');
    expect(voice()).toBe(browserVoice);
    writePreference(PREFERENCES.positionFeed, TCP);
    expect(voice()).toBe(networkFeedVoice);
  });
});

it('knows which instrument speaks, whoever has changed that', async () => {
  let tell: (event: NmeaEvent) => void = () => {};
  const bridge: NmeaBridge = {
    ...BRIDGE,
    automatic: true,
    subscribe: (handler) => {
      tell = handler;
      return () => {};
    },
  };
  const { inForce, follow } = readPositionSource(bridge);
  const end = follow?.();
  const changed = vi.fn();
  inForce.subscribe(changed);
  const status = { kind: 'open', since: 1, source: { id: 'serial:/dev/ttyUSB0', label: 'GPS' } };
  for (let second = 0; second < 3; second++) tell({ kind: 'status', status });
  expect(inForce.get()).toMatchObject({ id: 'serial:/dev/ttyUSB0', voice: automaticVoice });
  expect(changed).toHaveBeenCalledTimes(1);
  // The same device, now by the user's own choice, goes on as it was; the loss of it is his.
  const serial = { kind: 'serial', path: '/dev/ttyUSB0', baud: 4800 } as const;
  writePreference(PREFERENCES.automaticFeed, false);
  writePreference(PREFERENCES.positionFeed, serial);
  const lost = { fromLabel: 'GPS', why: 'chosenStopped' };
  tell({ kind: 'status', status: { kind: 'connecting', attempt: 1, lost } });
  expect(inForce.get()).toEqual({
    id: 'serial:/dev/ttyUSB0',
    voice: serialFeedVoice,
    chosen: serial,
    isOff: false,
    signal: null,
    loss: lost,
  });
  writePreference(PREFERENCES.positionFeed, TCP);
  expect(inForce.get()).toMatchObject({ id: 'tcp:192.168.1.5:10110', voice: networkFeedVoice });
  end?.();
  writePreference(PREFERENCES.positionFeed, serial);
  expect(inForce.get().id).toBe('tcp:192.168.1.5:10110');
});

it('tells a feed that is not set from one that could not be read', async () => {
  const endpoint = { host: '192.168.1.5', port: 10110 };
  const saying = (value: unknown) => async () => ({ status: 'ok' as const, value });
  const read = (source: NmeaSource | null) => ({ kind: 'read', source });
  expect(await readBridgeSource({ ...OLD, endpoint: saying(endpoint) })).toEqual(read(TCP));
  expect(await readBridgeSource({ ...OLD, source: saying(signalK('boat')) })).toEqual(
    read(signalK('boat')),
  );
  expect(await readBridgeSource({ ...OLD, source: saying(null) })).toEqual(read(null));
  const refusing = async () => ({ status: 'error' as const, code: 'busy', message: 'busy' });
  const gone = () => Promise.reject(new Error('gone'));
  for (const source of [refusing, gone, saying({ kind: 'tape' })])
    expect(await readBridgeSource({ ...OLD, source })).toEqual({ kind: 'failed' });
  expect(await readBridgeDevices(OLD)).toEqual([]);
});

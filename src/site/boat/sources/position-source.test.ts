// @vitest-environment happy-dom
import { afterEach, describe, expect, it, vi } from 'vitest';
import { readPreference, writePreference } from '../../preferences/preference-store.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import type { NmeaBridge } from '../../sync/desktop-bridge.ts';
import type { NmeaSource } from '../../veverer/instruments/feed-records.ts';
import { browserVoice } from '../../veverer/position/words/browser-voice.ts';
import {
  automaticVoice,
  networkFeedVoice,
  serialFeedVoice,
} from '../../veverer/position/words/feed-voices.ts';
import { signalKVoice } from '../../veverer/position/words/signalk-voice.ts';
import { readBridgeDevices, readBridgeSource } from './core-feed.ts';
import { positionSourceFor, readPositionSource, voiceFor } from './position-source.ts';

/**
 * Shared by the bridge functions below: it succeeds with no value, as these tests look at which
 * functions and kinds a bridge has.
 */
const answer = vi.fn(async () => ({ status: 'ok' as const, value: null as unknown }));
/**
 * A bridge that knows only an endpoint: without `kinds`, `setSource` and `setMode` it can be given
 * neither a Signal K source nor the automatic choice.
 */
const OLD: NmeaBridge = {
  endpoint: answer,
  setEndpoint: answer,
  status: answer,
  start: answer,
  stop: answer,
  subscribe: () => () => {},
};
/**
 * "can" is missing from the kinds although `canInterfaces` exists; the row with a CAN source below
 * relies on that.
 */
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

// The preferences live in `localStorage`, so a choice left by one test would decide the next.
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
  // Compared by identity, as another voice with equal contents would pass a comparison by shape.
  expect(descriptor.voice).toBe(voice);
});

describe('the choice kept on the device', () => {
  // Writes the raw JSON directly, so that the reader meets values which typed code could not have
  // stored.
  const stored = (source: unknown) => {
    localStorage.setItem('zavo.position.nmeaEndpoint', JSON.stringify(source));
    return readPreference(PREFERENCES.positionFeed);
  };

  // A record without a kind is read as "tcp", and blanks around a host or path are trimmed. A null
  // format is left out, as is any format on a Signal K source. One bad field voids the whole
  // record: a blank path, a baud rate of 0, an unaccepted format, or port 70000, which is above
  // the highest possible port, 65535.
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
    // With nothing stored, the bridge's own `automatic` flag decides; the stored refusal then
    // overrules it, although the flag is still true.
    const automatic = { ...BRIDGE, automatic: true };
    expect(readPositionSource(automatic).voice).toBe(automaticVoice);
    writePreference(PREFERENCES.automaticFeed, false);
    expect(localStorage.getItem('zavo.position.nmeaAutomatic')).toBe('0');
    expect(readPositionSource(automatic).voice).toBe(browserVoice);
    writePreference(PREFERENCES.positionFeed, TCP);
    const descriptor = readPositionSource(automatic);
    // The source handed in picks the voice, not the one the descriptor was made for: the same
    // descriptor speaks for a serial device next. Without a bridge the serial source changes
    // nothing and the browser's voice stays.
    expect(voiceFor(descriptor, TCP)).toBe(networkFeedVoice);
    const serial = { kind: 'serial', path: 'COM4', baud: 4800 } as const;
    expect(voiceFor(descriptor, serial)).toBe(serialFeedVoice);
    expect(voiceFor(positionSourceFor({ bridge: null, automatic: false }), serial)).toBe(
      browserVoice,
    );
  });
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
  // This bridge has no `devices` function, so nothing is asked and the missing answer is read as
  // an empty list.
  expect(await readBridgeDevices(OLD)).toEqual([]);
});

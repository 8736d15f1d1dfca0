import { describe, expect, it } from 'vitest';
import {
  asAutomaticFeedSignal,
  asFeedSilence,
  asNmeaFeedStatus,
  asNmeaSource,
  asNmeaTransportCounters,
} from './feed-checks.ts';
import {
  asInstrumentMode,
  asNetworkLook,
  asNmeaCanInterfaces,
  asNmeaDiscoveryResult,
  asNmeaInventory,
  awaitsPick,
} from './inventory-checks.ts';
import { asChartPositionUse } from './position-use-check.ts';

const boat = { host: '10.0.0.5', port: 10_110 };

it.each([
  [boat, { kind: 'tcp', ...boat }],
  [
    { ...boat, kind: 'udp', format: 'ydraw', extra: 1 },
    { kind: 'udp', ...boat, format: 'ydraw' },
  ],
  [
    { ...boat, kind: 'signalk', format: 'ydraw' },
    { kind: 'signalk', ...boat },
  ],
  [{ ...boat, kind: 'signalk', format: 'nmea0183' }, null],
  [{ ...boat, port: 65_536 }, null],
  [{ ...boat, kind: null }, null],
  [
    { kind: 'serial', path: 'COM3', baud: 1 },
    { kind: 'serial', path: 'COM3', baud: 1 },
  ],
  [{ kind: 'serial', path: 'COM3', baud: 4800.5 }, null],
  [
    { kind: 'can', interface: 'can_0.1-b' },
    { kind: 'can', interface: 'can_0.1-b' },
  ],
  [{ kind: 'can', interface: 'can 0' }, null],
  [null, null],
])('reads the source %j', (value, source) => {
  expect(asNmeaSource(value)).toEqual(source);
});

it.each([
  [null, { kind: 'off' }],
  [{ kind: 'connecting' }, { kind: 'connecting', attempt: 1 }],
  [{ kind: 'closed' }, { kind: 'closed', reason: 'closed', retryInMs: null }],
  [
    { kind: 'open', quietSince: '5' },
    { kind: 'open', since: 0 },
  ],
  [
    { kind: 'open', since: 1, quietSince: 5, silence: { kind: 'otherSender' }, source: {} },
    { kind: 'open', since: 1, quietSince: 5, silence: { kind: 'otherSender' } },
  ],
  [
    { kind: 'open', since: 1, quietSince: 5, silence: { kind: 'firewallBlocks', networks: ['x'] } },
    { kind: 'open', since: 1, quietSince: 5 },
  ],
])('reads the status %j', (value, status) => {
  expect(asNmeaFeedStatus(value)).toStrictEqual(status);
});

describe('a page', () => {
  it('names the firewall’s networks once, in one order', () => {
    const networks = ['public', 'private', 'public', 'moon'];
    expect(asFeedSilence({ kind: 'firewallBlocks', networks })).toEqual({
      kind: 'firewallBlocks',
      networks: ['private', 'public'],
    });
  });

  it('takes all counters or none', () => {
    const counters = {
      forwarded: 1,
      badChecksum: 0,
      overlong: 0,
      rateDropped: 0,
      bufferDropped: 0,
      notSentences: 2,
    };
    expect(asNmeaTransportCounters({ ...counters, other: 7 })).toEqual(counters);
    expect(asNmeaTransportCounters({ ...counters, overlong: 2.5 })).toBeNull();
    expect(asNmeaTransportCounters({ forwarded: 1 })).toBeNull();
  });

  it('cuts what automatic mode says of its source', () => {
    const source = { id: 'i'.repeat(400), label: 'l'.repeat(400) };
    const disagree = { label: 'other', metres: Number.NaN };
    expect(asAutomaticFeedSignal({ source, switched: { fromLabel: 'x' }, disagree })).toEqual({
      source: { id: 'i'.repeat(300), label: 'l'.repeat(160) },
      switched: null,
      disagree: null,
    });
  });

  it('reads an inventory, and leaves out what it can’t', () => {
    const found = {
      id: 'tcp:10.0.0.5:10110',
      label: 'GPS',
      tier: 'network',
      state: 'identified',
      carries: { position: 5, depth: null },
      devices: Array.from({ length: 20 }, (_, index) => ({ words: `device ${index}` })),
      source: { kind: 'tcp', ...boat },
    };
    const sources = [{ ...found, state: 'lost' }, ...Array(40).fill(found)];
    const inventory = asNmeaInventory({ sources, chosen: { ais: 7 }, picked: ['a', 7] });
    expect(inventory?.sources).toHaveLength(31);
    expect(inventory?.sources[0]).toMatchObject({
      carries: { position: 5 },
      reason: null,
      source: { kind: 'tcp', ...boat },
    });
    expect(inventory?.sources[0]?.carries).not.toHaveProperty('depth');
    expect(inventory?.sources[0]?.devices).toHaveLength(16);
    expect(inventory).toMatchObject({ chosen: { position: null, ais: null }, picked: ['a'] });
    expect(awaitsPick({ picked: [] }, inventory!.sources[0]!)).toBe(true);
    expect(awaitsPick({ picked: [found.id] }, inventory!.sources[0]!)).toBe(false);
    expect(asNmeaInventory({})).toBeNull();
  });

  it('reads the mode, a look and the CAN interfaces', () => {
    expect(asInstrumentMode({ mode: 'ask' })).toBeNull();
    expect(
      asInstrumentMode({ mode: 'off', picked: Array(70).fill('tcp:a'), remembered: [] }),
    ).toEqual({ mode: 'off', excluded: [], picked: Array(64).fill('tcp:a') });
    expect(asNetworkLook({ found: 500, ms: 3, ended: 'stopped' })).toEqual({
      found: 64,
      ms: 3,
      ended: 'complete',
    });
    expect(asNetworkLook({ found: 1.5, ms: 3 })).toBeNull();
    const can = { name: 'can0', up: true, errors: { tx: 1, rx: -1 }, mode: 'fast' };
    expect(asNmeaCanInterfaces([{ name: 'a name' }, can])).toEqual([
      {
        name: 'can0',
        kind: null,
        virtual: false,
        up: true,
        bitrate: null,
        mode: null,
        state: null,
        errors: null,
      },
    ]);
    expect(asNmeaCanInterfaces([...Array(32).fill(null), can])).toEqual([]);
  });

  it('reads a search’s result, or none when a count is missing', () => {
    const counts = {
      checked: 4,
      notChecked: 0,
      refusedByThisMachine: 0,
      announcementsDropped: 0,
      candidatesDropped: 0,
    };
    const candidates = [
      { kind: 'signalk', ...boat, vesselMmsi: '2111234567' },
      { kind: 'tcp', ...boat, protocol: 'morse', lines: [{ at: 1, line: 'x'.repeat(600) }, {}] },
      { kind: 'tcp', host: '' },
    ];
    const result = asNmeaDiscoveryResult({ ...counts, candidates, durationMs: 12.4 });
    expect(result).toMatchObject({ networks: [], durationMs: 12, ended: 'complete' });
    expect(result?.candidates).toEqual([
      {
        kind: 'signalk',
        ...boat,
        announcedAs: '',
        vesselName: null,
        vesselMmsi: '211123456',
        software: null,
      },
      {
        kind: 'tcp',
        ...boat,
        found: 'port',
        announcedAs: null,
        notNmea: 0,
        bytes: 0,
        protocol: null,
        lines: [{ at: 1, line: 'x'.repeat(512) }],
      },
    ]);
    expect(asNmeaDiscoveryResult({ ...counts, candidates })).toBeNull();
  });

  it('reports its position use in known words', () => {
    const use = { source: 'instrument', stream: 'fixed', stale: 'yes', held: true, tier: 'good' };
    expect(asChartPositionUse(use)).toEqual({ ...use, stale: false, tier: null });
    expect(asChartPositionUse({ ...use, stream: 'flowing' })).toBeNull();
    expect(asChartPositionUse(null)).toBeNull();
  });
});

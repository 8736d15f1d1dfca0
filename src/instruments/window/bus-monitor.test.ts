import { describe, expect, it } from 'vitest';
import { bytesToHex, toHex } from '../../lib/hex.ts';
import { messageLine } from '../n2k/frame.ts';
import { n2kMessage } from '../n2k/n2k-message.fixture.ts';
import { SILENT_AFTER_MS } from '../silent-after.ts';
import { CanBusMonitor } from './bus-monitor.ts';

const START = 1_000_000;
const HOUR = 3_600_000;

function monitor(maxRows?: number) {
  const clock = { now: START };
  const bus = new CanBusMonitor({ now: () => clock.now, maxRows });
  return {
    bus,
    hear(ms: number, ...messages: Parameters<typeof messageLine>[0][]) {
      clock.now = START + ms;
      bus.accept(messages.map((message) => messageLine(message)!));
    },
    hearLines(ms: number, ...lines: string[]) {
      clock.now = START + ms;
      bus.accept(lines);
    },
    at(ms: number) {
      clock.now = START + ms;
      return bus.snapshot();
    },
  };
}

const wind = (source: number) => ({ ...n2kMessage(129026, {}, { source, bytes: 8 }), pgn: 130306 });
const gnss = (source: number) =>
  n2kMessage(129029, { latitude: 52.5, longitude: -4.25, method: 1 }, { source, bytes: 51 });
const ais = (mmsi: number) =>
  n2kMessage(129039, { userId: mmsi, latitude: 52, longitude: 4 }, { source: 7, bytes: 27 });

/** A message as the frames that carry it. */
function frames({ pgn, source, data }: ReturnType<typeof gnss>): string[] {
  const id = toHex(2 * 2 ** 26 + pgn * 256 + source, 8);
  const parts = [[0, data.length, ...data.subarray(0, 6)]];
  for (let at = 6; at < data.length; at += 7) {
    parts.push([parts.length, ...data.subarray(at, at + 7)]);
  }
  return parts.map((part) => `${id}#${bytesToHex(Uint8Array.from(part))}`);
}

it('tells who talks, of what, and what devices say they are', () => {
  const { hear, hearLines, at } = monitor();
  hear(0, n2kMessage(60928, { manufacturerCode: 1451 }, { source: 9 }));
  hear(0, n2kMessage(60928, { manufacturerCode: 2000 }, { source: 3 }));
  hear(0, n2kMessage(126996, { modelId: 'Compass 2' }, { source: 3 }));
  hear(1000, wind(3), wind(3), gnss(9));
  hearLines(2000, ...frames(gnss(9)), 'no line', '$GPRMC,1', '@2ZZZZZFF03#00');
  const snapshot = at(4000);
  expect(snapshot).toMatchObject({
    since: START,
    frames: 14,
    framesPerSecond: 14 / 4,
    lastFrameAt: START + 2000,
    sourcesNotListed: 0,
    addressesPresent: 2,
    other: { frames: 2, perSecond: 0.5 },
  });
  expect(snapshot.sources).toEqual([
    {
      address: 3,
      firstAt: START,
      lastAt: START + 1000,
      frames: 4,
      manufacturer: 'manufacturer code 2000',
      model: 'Compass 2',
      pgns: [expect.objectContaining({ pgn: 60928 }), expect.objectContaining({ pgn: 126996 })],
      other: { frames: 2, perSecond: 0.5, lastAt: START + 1000 },
    },
    expect.objectContaining({
      address: 9,
      manufacturer: 'ePropulsion (Guangdong ePropulsion Technology Lt',
      model: null,
      pgns: [
        expect.objectContaining({ pgn: 60928 }),
        {
          pgn: 129029,
          description: 'GNSS Position Data',
          verdict: 'read',
          messages: 2,
          perSecond: 0.5,
          lastAt: START + 2000,
        },
      ],
      other: null,
    }),
  ]);
});

it('lists the 64 addresses heard last, and forgets the silent', () => {
  const { hear, at } = monitor();
  for (let source = 0; source < 65; source++) hear(source, wind(source));
  expect(at(64)).toMatchObject({ sourcesNotListed: 1, addressesPresent: 65 });
  expect(at(64).sources.map(({ address }) => address)).toEqual(
    Array.from({ length: 64 }, (_, index) => index + 1),
  );
  hear(200_000, n2kMessage(60928, { manufacturerCode: 1857 }, { source: 1 }));
  expect(at(SILENT_AFTER_MS + 1 + 64)).toMatchObject({ addressesPresent: 1 });
  expect(at(300_002)).toMatchObject({
    sourcesNotListed: 1,
    addressesPresent: 0,
  });
  expect(at(300_065)).toMatchObject({
    sourcesNotListed: 64,
    sources: [{ address: 1, other: null, manufacturer: 'Simrad' }],
  });
});

describe('what messages give', () => {
  it('is the last fix', () => {
    const { hear, at } = monitor();
    hear(0, gnss(5), gnss(6));
    expect(at(100)).toMatchObject({
      cycle: { record: { outcome: 'fix', source: 5 }, sample: { latitude: 52.5 }, at: START },
      otherPositionSources: [6],
      rows: [
        {
          seq: 1,
          at: START,
          source: 5,
          pgn: 129029,
          kind: 'fix',
          verdict: 'read',
          subject: '52.5,-4.25',
        },
      ],
    });
    hear(1000, n2kMessage(129029, { method: 0 }, { source: 5 }));
    expect(at(1000)).toMatchObject({ cycle: { record: { outcome: 'noFix' }, sample: null } });
    expect(at(1000).rows.at(-1)).toMatchObject({ seq: 2, kind: 'noFix', subject: null });
  });

  it('is counted for AIS, and logged once a second for each address and PGN', () => {
    const { hear, at } = monitor();
    hear(0, ais(244_000_001), ais(244_000_002), ais(0));
    hear(0, { ...ais(1), pgn: 129041 }, { ...ais(1), pgn: 129793 });
    hear(999, ais(244_000_003));
    hear(1000, n2kMessage(129039, { aisTransceiverInformation: 2 }, { source: 7, bytes: 49 }));
    const { ais: counts, rows } = at(1000);
    expect(counts).toMatchObject({ targets: 3, ownShip: 1, refused: 1, notVessel: 1, unusable: 1 });
    expect(rows.map(({ kind, subject }) => [kind, subject])).toEqual([
      ['aisTarget', '244000001'],
      ['aisRefused', null],
      ['aisNotVessel', null],
      ['aisOwnShip', null],
    ]);
    expect(rows.map(({ raw }) => raw.length)).toEqual([54, 54, 54, 97]);
  });

  it('stays in a log of its size', () => {
    const { hear, at, bus } = monitor(2);
    for (let second = 0; second < 5; second++) hear(second * 1000, ais(244_000_001));
    expect(at(5000)).toMatchObject({ rows: [{ seq: 4 }, { seq: 5 }], rowsDropped: 3 });
    bus.reset();
    expect(at(5000)).toMatchObject({ since: START + 5000, frames: 0, rows: [], rowsDropped: 0 });
  });

  it('is not joined across a lost connection', () => {
    const { hearLines, at, bus } = monitor();
    const [first, ...rest] = frames(ais(244_000_001));
    hearLines(0, first!);
    bus.connectionLost();
    hearLines(0, ...rest);
    expect(at(0)).toMatchObject({ frames: 4, ais: { targets: 0, fastPacket: { orphaned: 3 } } });
  });
});

it('goes on counting and logging when the clock is set back an hour', () => {
  const { hear, at } = monitor();
  hear(0, wind(1), ais(244_000_001));
  for (let second = 0; second < 20; second++) hear(second * 1000 - HOUR, ais(244_000_001));
  const snapshot = at(20_000 - HOUR);
  expect(snapshot).toMatchObject({
    addressesPresent: 1,
    sources: [{ address: 1 }, { address: 7 }],
  });
  expect(snapshot.rows).toHaveLength(21);
  expect(snapshot.framesPerSecond).toBeCloseTo(1, 0);
  expect(at(300_001 - HOUR).sources.map(({ address }) => address)).toEqual([7]);
});

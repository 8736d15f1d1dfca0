import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { classBPosition } from '../../../services/instruments/ais-sentences.ts';
import { packetWords } from '../../../services/instruments/bus-lines.ts';
import { moored } from '../../../services/instruments/tracks.ts';
import type {
  FeedLineBatch,
  TaggedFeedStatus,
} from '../../../src/instruments/feeds/feed-records.ts';
import { whereOf } from '../../../src/instruments/feeds/feed-records.ts';
import { messageLine, type N2kMessage } from '../../../src/instruments/n2k/frame.ts';
import { n2kMessage } from '../../../src/instruments/n2k/n2k-message.fixture.ts';
import type { DetectedSource } from './detection/instrument-detect.ts';
import type { ReadableSource } from './feeds/feed-for.ts';
import { TrialFeed } from './instrument-feeds.fixture.ts';
import { InstrumentRegistry } from './instrument-registry.ts';
import { LiveSources } from './live-sources.ts';

const USB: ReadableSource = { kind: 'serial', path: '/dev/ttyUSB0', baud: 4800 };
const TCP: ReadableSource = { kind: 'tcp', host: '10.0.0.5', port: 10_110 };
const AIS: ReadableSource = { kind: 'serial', path: '/dev/ttyUSB1', baud: 38_400 };
const VESSEL = '!AIVDM,1,1,,A,15M,0';
const OWN_WAY = '$GPVTG,90.0,T,,M,5.0,N,,K';

/** A fix that states 10 m, so many metres north of the first one. */
const fix = (northM = 0) => [
  `$GPGST,120000.00,,,,,${(5 / Math.SQRT2).toFixed(3)},${(5 / Math.SQRT2).toFixed(3)},9`,
  `$GPRMC,120000.00,A,42${(21.6 + northM / 1852).toFixed(5)},N,07103.0000,W,5.0,90.0,010627,,,A`,
];

let feeds: TrialFeed[];
let told: TaggedFeedStatus[];
let passedOn: FeedLineBatch[];
let unused: FeedLineBatch[];
let registry: InstrumentRegistry;
let live: LiveSources;

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 });
  feeds = [];
  told = [];
  passedOn = [];
  unused = [];
  registry = new InstrumentRegistry();
  live = new LiveSources({
    registry,
    feedFor(source, events) {
      feeds.push(new TrialFeed(source, events));
      return feeds.at(-1)!;
    },
    picked: () => ['tcp:10.0.0.5:10110'],
    output: {
      onStatus: (status) => told.push(status),
      onLines: (lines) => passedOn.push(lines),
      onUnused: (lines) => unused.push(lines),
      onChoice: () => {},
    },
  });
});
afterEach(() => {
  vi.useRealTimers();
});

function find(...sources: ReadableSource[]) {
  registry.apply({
    scope: new Set(['serial', 'network']),
    held: new Set(),
    sources: sources.map(detected),
  });
  live.sync();
}

function detected(source: ReadableSource): DetectedSource {
  const where = whereOf(source);
  const tier = source.kind === 'serial' ? 'wired' : 'network';
  return {
    id: `${source.kind}:${where}`,
    transport: source.kind,
    tier,
    where,
    source,
    state: 'identified',
    reason: null,
    protocol: 'nmea0183',
    summary: null,
  };
}

type Sent = ReadonlyMap<ReadableSource, readonly string[]>;

/** Lets so many seconds pass, in each of which the sources send these lines. */
function hear(seconds: number, sent: Sent) {
  for (let second = 0; second < seconds; second++) {
    for (const [source, lines] of sent) feedOf(source).events.onLines(lines);
    vi.advanceTimersByTime(1000);
  }
}
const feedOf = (source: ReadableSource) => feeds.findLast((feed) => feed.source === source)!;
const open = (...sources: ReadableSource[]) => {
  for (const source of sources) feedOf(source).say({ kind: 'open', since: Date.now() });
};

it('lets be heard what instruments say while none gives a position', () => {
  find(USB);
  live.start();
  open(USB);
  const searching = ['$GPRMC,120000.00,V,,,,,,,010627,,,N'];
  hear(1, new Map([[USB, searching]]));
  expect([passedOn, unused]).toEqual([[], [searching]]);
  hear(3, new Map([[USB, fix()]]));
  const before = unused.length;
  hear(1, new Map([[USB, fix()]]));
  expect([passedOn.at(-1), unused.length]).toEqual([fix(), before]);
});

it('puts the next best source in the place of an unplugged one at once, and says so for 30 s', () => {
  find(TCP, USB);
  live.start();
  open(TCP, USB);
  const both = new Map<ReadableSource, string[]>([
    [TCP, fix()],
    [USB, fix()],
  ]);
  hear(2, both);
  const usb = { id: 'serial:/dev/ttyUSB0', label: 'NMEA 0183 feed on USB (ttyUSB0)' };
  expect(live.status).toEqual({ kind: 'open', since: 1_000_000, source: usb });

  told.length = 0;
  feedOf(USB).say({ kind: 'closed', reason: 'unplugged', retryInMs: 2000 });
  const switched = { fromLabel: usb.label, why: 'stopped' };
  expect(told).toMatchObject([{ source: { id: 'tcp:10.0.0.5:10110' }, switched }]);
  const tcpOnly = new Map([[TCP, fix()]]);
  hear(30, tcpOnly);
  expect(told).toHaveLength(31);
  expect(told.at(-1)).toMatchObject({ switched });
  hear(5, tcpOnly);
  expect(told).toHaveLength(32);
  expect(told.at(-1)).not.toHaveProperty('switched');

  feedOf(TCP).say({ kind: 'closed', reason: 'reset', retryInMs: 1000 });
  expect(live.status).toMatchObject({ reason: 'positionLost', lost: { why: 'stopped' } });
});

it('leaves a source that says it has no fix before a page hears of that, but not its vessels', () => {
  find(USB, TCP);
  live.start();
  open(USB, TCP);
  hear(
    3,
    new Map<ReadableSource, readonly string[]>([
      [USB, [...fix(), VESSEL]],
      [TCP, fix()],
    ]),
  );
  passedOn.length = 0;
  const none = '$GPRMC,120000.00,V,,,,,,,010627,,,N';
  hear(
    2,
    new Map<ReadableSource, readonly string[]>([
      [USB, [none, VESSEL]],
      [TCP, fix(5)],
    ]),
  );
  expect(passedOn.flat().filter((line) => line === none)).toHaveLength(1);
  expect(passedOn.flat().filter((line) => line === VESSEL)).toHaveLength(2);
  expect(passedOn.flat()).toEqual(expect.arrayContaining(fix(5)));
});

it('says how far two sources disagree for as long as they do', () => {
  find(TCP, USB);
  live.start();
  open(TCP, USB);
  const apart = (metres: number): Sent =>
    new Map<ReadableSource, string[]>([
      [USB, fix()],
      [TCP, fix(metres)],
    ]);
  hear(2, apart(120));
  const label = 'NMEA 0183 feed on the network at 10.0.0.5:10110';
  expect(told.at(-1)).toMatchObject({ disagree: { label, metres: 120 } });
  hear(1, apart(5));
  expect(told.at(-1)).not.toHaveProperty('disagree');
});

it('leaves an instrument that jumps away, however fast it speaks', () => {
  find(USB, AIS);
  live.start();
  open(USB, AIS);
  const tell = (northM: number) => {
    for (let fifth = 0; fifth < 15; fifth++) {
      feedOf(USB).events.onLines(fix(northM));
      if (fifth % 5 === 0) feedOf(AIS).events.onLines(fix());
      vi.advanceTimersByTime(200);
    }
  };
  tell(0);
  expect(live.status).toMatchObject({ source: { id: 'serial:/dev/ttyUSB0' } });
  tell(20_000);
  expect(live.status).toMatchObject({
    source: { id: 'serial:/dev/ttyUSB1' },
    switched: { why: 'held' },
  });
});

it('takes the other vessels from the receiver plugged in, until that is gone', () => {
  find(TCP, AIS);
  live.start();
  open(TCP, AIS);
  hear(
    1,
    new Map<ReadableSource, string[]>([
      [TCP, [...fix(), VESSEL]],
      [AIS, [VESSEL]],
    ]),
  );
  expect(registry.snapshot().chosen).toEqual({
    position: 'tcp:10.0.0.5:10110',
    ais: 'serial:/dev/ttyUSB1',
  });
  passedOn.length = 0;
  feedOf(AIS).events.onLines([VESSEL, OWN_WAY]);
  feedOf(TCP).events.onLines([...fix(), VESSEL]);
  feedOf(TCP).events.onLines([VESSEL]);
  expect(passedOn.splice(0)).toEqual([[VESSEL], fix()]);

  feedOf(AIS).say({ kind: 'closed', reason: 'unplugged', retryInMs: 2000 });
  feedOf(TCP).events.onLines([VESSEL]);
  expect(passedOn).toEqual([[VESSEL]]);
});

/** As a bus carries it: no frame but the last one completes it. */
const framesOf = (message: N2kMessage): string[] =>
  packetWords(message, 1).map((words) => words.replace(' ', '#').replaceAll(' ', ''));
const ownReport = n2kMessage(
  129039,
  { userId: 338_123_456, latitude: 42.36, longitude: -71.05, aisTransceiverInformation: 2 },
  { bytes: 28 },
);

/** Some pass on what they send. */
const echo = [true, false].flatMap((isOwn) => {
  const station = { mmsi: 338_123_456, name: '' };
  return classBPosition({ station, motion: moored([0, 0])(0), second: 0 }, isOwn);
});

it.each([
  ['NMEA 0183', VESSEL.replace('VDM', 'VDO'), [VESSEL.replace('VDM', 'VDO')]],
  ['NMEA 0183, as if it had heard itself,', echo[0]!, echo],
  ['NMEA 2000', messageLine(ownReport)!, framesOf(ownReport)],
])(
  'hears ships by the receiver on the network while the transponder on %s speaks of the boat alone',
  (_, own, sent) => {
    find(TCP, USB);
    live.start();
    open(TCP, USB);
    hear(2, new Map([[USB, [...fix(), ...sent]]]));
    expect(registry.snapshot().chosen.ais).toBe('serial:/dev/ttyUSB0');
    passedOn.length = 0;
    const both = new Map<ReadableSource, readonly string[]>([
      [TCP, [VESSEL]],
      [USB, sent],
    ]);
    hear(1, both);
    hear(300, new Map([[USB, [...fix(), ...sent]]]));
    hear(1, both);
    expect(passedOn.flat().filter((line) => line === VESSEL)).toHaveLength(2);
    expect(passedOn.flat().filter((line) => line === own)).toHaveLength(302);
  },
);

it('has room for a GPS that is plugged in, whatever servers the network invents', () => {
  find(...Array.from({ length: 40 }, (_, index): ReadableSource => ({ ...TCP, port: index + 1 })));
  registry.apply({ scope: new Set(['serial']), held: new Set(), sources: [detected(USB)] });
  registry.remember([{ id: 'tcp:10.0.0.5:10110', label: 'GPS', source: TCP }]);
  const { sources } = registry.snapshot();
  expect(sources).toHaveLength(32);
  expect(sources.slice(-2).map(({ id }) => id)).toEqual([
    ...['serial:/dev/ttyUSB0', 'tcp:10.0.0.5:10110'],
  ]);
});

it('passes every vessel on, however rarely one comes by', () => {
  find(USB, AIS);
  live.start();
  open(USB, AIS);
  for (let message = 0; message < 5; message++) {
    feedOf(AIS).events.onLines([VESSEL]);
    hear(61, new Map([[USB, fix()]]));
  }
  expect(passedOn.flat().filter((line) => line === VESSEL)).toHaveLength(5);
});

it('finds a place for what is plugged in, and reads a device as it is found now', () => {
  const ports = Array.from({ length: 9 }, (_, index): ReadableSource => {
    return { kind: 'serial', path: `/dev/ttyUSB${index + 2}`, baud: 4800 };
  });
  find(TCP, ...ports.slice(0, 7));
  live.start();
  expect(feeds).toHaveLength(8);
  find(TCP, ...ports);
  expect(feeds.filter(({ status }) => status.kind !== 'off')).toHaveLength(8);
  expect(feedOf(TCP).status).toEqual({ kind: 'off' });

  find(USB);
  find({ ...USB, baud: 9600 });
  expect(feeds.at(-1)).toMatchObject({ source: { baud: 9600 }, status: { kind: 'connecting' } });
  live.stop();
  told.length = 0;
  live.stop();
  expect(told).toEqual([]);
});

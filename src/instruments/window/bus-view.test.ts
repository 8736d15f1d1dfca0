/*
 * Checks the finished view of an NMEA 2000 network from end to end. Messages are encoded into
 * lines, fed to a real bus monitor, and its snapshot is described, so a failure can lie in any of
 * these steps. The monitor and the view share one clock variable that the tests move by hand.
 * Within a test the order of hearing, moving the clock and looking matters, because the monitor
 * keeps what it has heard.
 */
import { beforeEach, expect, it } from 'vitest';
import type { CanInterfaceInfo, NmeaFeedStatus } from '../feeds/feed-records.ts';
import { messageLine } from '../n2k/frame.ts';
import { n2kMessage } from '../n2k/n2k-message.fixture.ts';
import { SILENT_AFTER_MS } from '../silent-after.ts';
import { busLogRow } from './bus-log-row.ts';
import { CanBusMonitor } from './bus-monitor.ts';
import { type BusViewInput, describeBus, isBusSource } from './bus-view.ts';

const START = 1_000_000;
const OPEN: NmeaFeedStatus = { kind: 'open', since: START };
const GATEWAY = { kind: 'tcp', host: '10.0.0.5', port: 1456, format: 'ydraw' } as const;
const CAN = { kind: 'can', interface: 'can0' } as const;

let now: number;
let bus: CanBusMonitor;
// The monitor reads the variable through a closure, so a later change of the clock reaches it at
// once. A new monitor for each test keeps counts and receivers from leaking into the next.
beforeEach(() => {
  now = START;
  bus = new CanBusMonitor({ now: () => now });
});

/**
 * Takes a new snapshot on every call. The given fields are spread last and win; a time given here
 * reaches the description but doesn't move the monitor's clock.
 */
const view = (given: Partial<BusViewInput> = {}) =>
  describeBus({
    now,
    bus: bus.snapshot(),
    status: OPEN,
    source: GATEWAY,
    canInterface: null,
    countersAtStart: null,
    counters: null,
    chartUse: null,
    ...given,
  });
/**
 * The assertion holds as long as the messages can be encoded; a null line would otherwise reach
 * the monitor.
 */
const hear = (...messages: ReturnType<typeof n2kMessage>[]) =>
  bus.accept(messages.map((message) => messageLine(message)!));
/**
 * A position with a fix from address 3 unless told otherwise. The values are spread last, so one
 * field such as the method can be changed alone.
 */
const gnss = (source = 3, values = {}) =>
  n2kMessage(
    129029,
    { latitude: 42.36, longitude: -71.05, method: 1, hdop: 0.9, numberOfSvs: 10, ...values },
    { source, bytes: 43 },
  );

// A gateway counts as a network by its format: the same host and port without one does not.
it.each([
  [null, false],
  [CAN, true],
  [GATEWAY, true],
  [{ ...GATEWAY, format: undefined }, false],
  [{ kind: 'signalk', host: 'boat', port: 3000 } as const, false],
])('%j is a network: %s', (source, expected) => {
  expect(isBusSource(source)).toBe(expected);
});

it('says what the network is doing', () => {
  const headline = (given?: Partial<BusViewInput>) => view(given).banner.headline;
  // The limit itself still counts as waiting; one millisecond more, in the next check, turns it
  // into silence.
  expect(headline({ now: START + SILENT_AFTER_MS })).toBe('LISTENING · NOTHING HEARD YET');
  expect(view({ now: START + SILENT_AFTER_MS + 1, source: CAN }).banner.body).toMatch(
    /^Nothing has arrived on can0 in \d[\d.]* s. A working NMEA 2000 backbone is never silent./,
  );
  // One frame over the following second gives the rate of 1.0, and the single sender gives the
  // singular "address".
  hear(gnss());
  now += 1000;
  expect(view().banner.body).toBe('1.0 frames a second from 1 address.');
  // The last frame is now 1000 ms older than the limit. The stopped headline must win although the
  // feed also reports itself closed.
  now += SILENT_AFTER_MS;
  expect(
    view({ status: { kind: 'closed', reason: 'interfaceDown', retryInMs: null } }),
  ).toMatchObject({ banner: { headline: 'NETWORK STOPPED', tone: 'alarm' } });
});

it('tells of a receiver without a fix, which automatic mode doesn’t use, from a dead network', () => {
  hear(gnss(3, { method: 0 }));
  // The feed is closed because the position was lost, while frames are still current. The view
  // must therefore blame the missing fix, and must not say that the network isn't being read.
  const lost = { fromLabel: 'NMEA 2000 backbone on can0', why: 'noFix' };
  const status = { kind: 'closed', reason: 'positionLost', retryInMs: 5000, lost } as const;
  const seen = view({ source: CAN, status });
  expect(seen.banner.headline).toBe('NO INSTRUMENT IS SENDING A POSITION');
  expect(seen.banner.advice).toContain('a clear view of the sky');
  expect(seen.connection.map(({ text }) => text)).not.toContain('NOT READING');
  expect(seen.using[0]?.source).toContain('The receiver says it has no fix: method 0');
});

it('names each device by what it says of itself', () => {
  hear(n2kMessage(60928, { manufacturerCode: 1857 }, { source: 3, bytes: 8 }), gnss());
  const [device] = view().talkers;
  expect(device).toMatchObject({
    talker: 'ADDRESS 3',
    note: 'Simrad — as it describes itself',
    sendsPositions: true,
  });
  // The second part of each text is the verdict. The expected order follows the PGN numbers, 60928
  // before 129029, not the order of arrival.
  expect(device?.formatters.map(({ verdict, text }) => [verdict, text.split(' · ')[1]])).toEqual([
    ['notRead', 'NOT READ'],
    ['read', 'READ'],
  ]);
});

/**
 * A healthy interface; each row of the table below changes a few of its settings.
 */
const info: CanInterfaceInfo = {
  name: 'can0',
  kind: 'can',
  virtual: false,
  up: true,
  bitrate: 250_000,
  mode: 'listenOnly',
  state: 'ERROR-ACTIVE',
  errors: null,
};
it.each<[Partial<CanInterfaceInfo> | null, [string, string][]]>([
  [
    {},
    [
      ['UP · 250 000 BIT/S · LISTEN-ONLY', 'quiet'],
      ['ERROR-ACTIVE', 'quiet'],
    ],
  ],
  [
    { bitrate: 500_000, mode: null, state: 'BUS-OFF', errors: { tx: 1, rx: 2 } },
    [
      ["UP · 500000 BIT/S · NOT NMEA 2000'S 250 000 · MODE NOT READABLE", 'alarm'],
      ['BUS-OFF · ERRORS TX 1 · RX 2', 'alarm'],
    ],
  ],
  [{ up: false, state: null }, [['DOWN · 250 000 BIT/S · LISTEN-ONLY', 'alarm']]],
  [{ virtual: true }, [['UP', 'quiet']]],
  [null, [['NOT READ', 'quiet']]],
])('an interface set up as %j', (settings, expected) => {
  // Null stays null, which stands for an interface that wasn't read; anything else is laid over
  // the healthy one.
  const canInterface = settings && { ...info, ...settings };
  const lines = view({ source: CAN, canInterface }).connection;
  // Keeps the lines about the interface: what follows the first line and comes before the
  // connection. This relies on the connection line being there, since an index of -1 would cut
  // from the end instead.
  const known = lines.slice(
    1,
    lines.findIndex(({ label }) => label === 'CONNECTION'),
  );
  expect(known.map(({ text, tone }) => [text, tone])).toEqual(expected);
});

it('tells which message of which device each figure came from', () => {
  // Reference 1 is reported as magnetic, so the course is withheld while the speed is used: 2.5
  // m/s is 4.86 kn, shown as 4.9.
  const motion = { cogReference: 1, cog: 1, sog: 2.5 };
  hear(n2kMessage(129026, motion, { bytes: 8 }), gnss(3, { numberOfSvs: 0 }));
  const [place, speed, course, accuracy] = view().using;
  // 0.36 of a degree is 21.6 minutes and 0.05 is 3, hence 21.600′ and 03.000′.
  expect(place).toMatchObject({
    value: '42°21.600′ N 071°03.000′ W',
    source: 'From PGN 129029, address 3.',
  });
  expect(speed?.value).toBe('4.9 kn');
  expect(course?.value).toBe('NOT READ — SENT AGAINST MAGNETIC NORTH');
  expect(accuracy?.source).toContain('HDOP 0.9 · 0 SV AS SENT · NOT USED: a geometry figure');

  hear(gnss(3, { method: 0 }));
  expect(view().using[0]).toMatchObject({
    value: 'NO POSITION',
    source: 'The receiver says it has no fix: method 0, from PGN 129029, address 3.',
  });

  // Another address sends positions with no values in them. After the second one, 5 seconds on,
  // the report names address 4 and no longer address 3.
  const empty = n2kMessage(129025, {}, { source: 4, bytes: 8 });
  hear(empty);
  now += 5000;
  hear(empty);
  expect(view().using[0]).toMatchObject({
    value: 'NO POSITION',
    source: 'The receiver says it has no fix: empty positions, from PGN 129025, address 4.',
  });
});

it('warns of a second receiver, and logs what each message led to', () => {
  // Three receivers with a fix: the first one heard stays in use and the other two are named in
  // the warning.
  hear(gnss(3), gnss(5), gnss(9));
  expect(view().warning).toMatch(
    /^Address 5, address 9 are also sending positions; the one in use is address 3. /,
  );
  expect(busLogRow(bus.snapshot().rows[0]!)).toMatchObject({
    talker: 'ADDRESS 3',
    formatter: '129029',
    verdictText: 'READ',
    detail: 'a position the chart can use: 42°21.600′ N 071°03.000′ W',
  });
});

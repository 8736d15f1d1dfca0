import { beforeEach, describe, expect, it } from 'vitest';
import type { NmeaFeedStatus, NmeaSource } from '../feeds/feed-records.ts';
import { SILENT_AFTER_MS } from '../silent-after.ts';
import { duration, position, rate } from './formats.ts';
import { InstrumentMonitor } from './instrument-monitor.ts';
import { describeInstruments, type InstrumentsViewInput } from './instruments-view.ts';
import { logRow } from './log-row.ts';

const START = 1_000_000;
const TCP: NmeaSource = { kind: 'tcp', host: '10.0.0.5', port: 10_110, format: 'ydraw' };
const OPEN: NmeaFeedStatus = { kind: 'open', since: START - 60_000 };
const GGA = '$GPGGA,120000.00,4221.6,N,07103.0,W,1,10,0.9,12.0,M,,M,,';
const RMC = '$GPRMC,120000.00,A,4221.6,N,07103.0,W,5.0,90.0,010627,,,A';
const NONE_REFUSED = {
  forwarded: 5,
  badChecksum: 0,
  overlong: 0,
  rateDropped: 0,
  bufferDropped: 0,
  notSentences: 0,
};

let now: number;
let monitor: InstrumentMonitor;
beforeEach(() => {
  now = START;
  monitor = new InstrumentMonitor({ now: () => now });
});

const view = (given: Partial<InstrumentsViewInput> = {}) =>
  describeInstruments({
    now,
    monitor: monitor.snapshot(),
    status: OPEN,
    source: TCP,
    chartUse: null,
    countersAtStart: NONE_REFUSED,
    counters: NONE_REFUSED,
    ...given,
  });
const hear = (seconds: number, ...lines: string[]) => {
  for (let second = 0; second < seconds; second++) {
    monitor.accept(lines);
    now += 1000;
  }
};

describe('the banner of a feed from which nothing has come', () => {
  const closed = (reason: string, retryInMs: number | null): NmeaFeedStatus => {
    return { kind: 'closed', reason, retryInMs };
  };
  it.each<[Partial<InstrumentsViewInput>, string, string]>([
    [{ status: null }, 'THE FEED CANNOT BE READ HERE', 'a fault in this copy of the app'],
    [{ source: null, status: { kind: 'off' } }, 'NO FEED IS SET', 'Set one in the chart'],
    [
      { source: null, status: closed('noSourceFound', 5000) },
      'NO FEED IS SET',
      'press LOOK ON THE NETWORK',
    ],
    [
      { source: null, status: closed('noPositionFromSources', 5000) },
      'NO INSTRUMENT IS SENDING A POSITION',
      'none of them is sending a position yet',
    ],
    [{ source: { kind: 'signalk', host: 'a', port: 1 } }, 'A SIGNAL K SERVER IS SET', 'directly'],
    [{ status: { kind: 'off' } }, 'NOT CONNECTED', 'its connection is not open'],
    [
      { status: { kind: 'connecting', attempt: 1 } },
      'CONNECTING',
      'Opening the connection to 10.0.0.5 : 10110 · NMEA 2000 · YD RAW.',
    ],
    [{ status: { kind: 'connecting', attempt: 11 } }, 'CONNECTING', ' Attempt 10+.'],
    [{ status: closed('refused', 400) }, 'NOT CONNECTED', 'port wrong. Trying again in 1 s.'],
    [{ status: closed('unheard of', null) }, 'NOT CONNECTED', 'could not be opened.'],
    [
      { now: START + SILENT_AFTER_MS },
      'CONNECTED · WAITING FOR A SENTENCE',
      'No sentence has come',
    ],
    [
      { now: START + SILENT_AFTER_MS + 1 },
      'CONNECTED · NOTHING ARRIVING',
      `no sentence has come through it in ${duration(SILENT_AFTER_MS)}`,
    ],
    [
      {
        now: START + SILENT_AFTER_MS + 1,
        counters: { ...NONE_REFUSED, badChecksum: 9, notSentences: 2 },
      },
      'CONNECTED · NOTHING ARRIVING',
      'being refused before they reach DUDAriva: 9 with a checksum that did not match (damage on the cable or the bridge is the usual cause) · 2 that were not NMEA 0183 sentences.',
    ],
  ])('%j', (given, headline, words) => {
    const { banner, title } = view(given);
    expect(banner.headline).toBe(headline);
    expect(banner.body).toContain(words);
    expect(title).toBe(`Instruments · ${headline}`);
  });
});

it.each([
  ['noPositionFromSources', null],
  ['positionLost', TCP],
])(
  'tells what a GPS without a fix says, which automatic mode doesn’t use (%s)',
  (reason, source) => {
    hear(10, '$GPRMC,120000.00,V,,,,,,,010627,,,N');
    const seen = view({ source, status: { kind: 'closed', reason, retryInMs: 5000 } });
    expect(seen.banner.headline).toBe('NO INSTRUMENT IS SENDING A POSITION');
    expect(seen.banner.advice).toContain('a clear view of the sky');
    expect(seen.usingNote).toContain('The receiver says it has no fix: RMC status V');
    expect(seen.connection.map(({ text }) => text)).not.toContain('CLOSED');
  },
);

it('names the one instrument that is plugged in and can’t be read, and what to do about it', () => {
  const gps = { id: 'serial:a', label: 'GPS mouse', tier: 'wired', state: 'closed' } as const;
  const source = { ...gps, reason: 'refusedByOs', carries: {}, devices: [], source: null };
  const { banner } = view({
    source: null,
    status: { kind: 'closed', reason: 'noSourceFound', retryInMs: 5000 },
    found: { sources: [source], chosen: { position: null, ais: null }, picked: [] },
  });
  expect(banner.headline).toBe('NO INSTRUMENT IS SENDING A POSITION');
  expect(banner.body).toBe('GPS mouse: this computer refused access to it.');
  expect(banner.advice).toContain('add your account to it');
});

it('says how much arrives, and that what stopped is history', () => {
  hear(5, GGA, RMC);
  expect(view()).toMatchObject({
    banner: { tone: 'live', body: '2.0 a second from 1 talker.' },
    logNote: null,
  });
  now += SILENT_AFTER_MS - 1000;
  expect(view().banner.headline).toBe('SENTENCES ARRIVING');
  now += 1;
  const garbled = { ...NONE_REFUSED, badChecksum: 40 };
  expect(view({ status: { kind: 'closed', reason: 'unplugged', retryInMs: 2000 } })).toMatchObject({
    banner: { headline: 'FEED STOPPED', tone: 'alarm' },
    logNote: 'The feed has stopped. Every row below is history.',
  });
  const said = view({ countersWhenHeard: NONE_REFUSED, counters: garbled }).banner.body;
  expect(said).toMatch(
    /^No sentence has arrived for \d[\d.]* s. .* being refused .*: 40 with a checksum/,
  );
});

it.each<[string, Partial<InstrumentsViewInput>, RegExp | null]>([
  ['that works', {}, null],
  ['whose cable is damaged', { counters: { ...NONE_REFUSED, badChecksum: 9 } }, /^Check the cable/],
  [
    'that sends too much',
    { counters: { ...NONE_REFUSED, badChecksum: 9, rateDropped: 900 } },
    /switch off what nobody needs/,
  ],
  [
    'of which little is refused',
    { counters: { ...NONE_REFUSED, forwarded: 100, badChecksum: 9 } },
    null,
  ],
  [
    'that was refused',
    { status: { kind: 'closed', reason: 'refused', retryInMs: null } },
    /then its address and port/,
  ],
  ['that is silent', { now: START + 60_000 }, /switched on, and that this computer is on the boat/],
  [
    'whose cable was pulled',
    {
      source: null,
      status: {
        kind: 'closed',
        reason: 'positionLost',
        retryInMs: 5000,
        lost: { fromLabel: 'GPS', why: 'stopped' },
      },
    },
    /its cable plugged in at both ends/,
  ],
  [
    'that lost its satellites',
    {
      source: null,
      status: {
        kind: 'closed',
        reason: 'positionLost',
        retryInMs: 5000,
        lost: { fromLabel: 'GPS', why: 'noFix' },
      },
    },
    /a clear view of the sky/,
  ],
  [
    'whose port the system keeps closed',
    {
      source: { kind: 'serial', path: '/dev/ttyUSB0', baud: 4800 },
      status: { kind: 'closed', reason: 'refusedByOs', retryInMs: 1000 },
    },
    /add your account to it once/,
  ],
  [
    'of which the reason says it all',
    { status: { kind: 'closed', reason: 'unplugged', retryInMs: null } },
    null,
  ],
])('says what to do about a feed %s', (_, given, advice) => {
  hear(1, RMC);
  const { banner } = view({ countersLately: NONE_REFUSED, ...given });
  if (advice) expect(banner.advice).toMatch(advice);
  else expect(banner.advice).toBeNull();
  if (banner.headline === 'SENTENCES ARRIVING')
    expect(banner.tone).toBe(advice ? 'caution' : 'live');
});

it('counts what was refused since it began, also over a new connection', () => {
  const before = { ...NONE_REFUSED, badChecksum: 10, overlong: 1 };
  const refused = (counters: typeof before | null) =>
    view({ countersAtStart: before, counters }).connection.at(-1);
  expect(refused({ ...before, forwarded: 900 })?.text).toBe('NONE SINCE THIS WINDOW OPENED');
  expect(refused({ ...before, badChecksum: 3 })).toMatchObject({ tone: 'caution' });
  expect(refused({ ...before, badChecksum: 3 })?.text).toMatch(/^3 with a checksum/);
  expect(refused(null)?.text).toBe('UNKNOWN');
});

describe('what the application is using', () => {
  const using = () => view().using.map(({ value }) => value);

  it('comes with the sentence that it came from', () => {
    hear(2, GGA, '$GPGST,120000.00,,,,,3.0,4.0,9', '$HEHDT,90.0,T', RMC);
    expect(using()).toEqual([
      ...['42°21.600′ N 071°03.000′ W', '5.0 kn', '090.0° T', '±10 m', 'NOT USED'],
    ]);
    const [place, speed, , accuracy, heading] = view().using;
    expect(place?.source).toBe('From RMC, sent as GP.');
    expect(speed?.source).toMatch(/^From RMC, sent as GP. The device's own figure/);
    expect(accuracy?.source).toContain('stated 3.0 m north–south and 4.0 m east–west (1σ).');
    expect(heading?.source).toMatch(/ HDT sent as HE is arriving and not read.$/);
  });

  it.each([
    [
      RMC.replace(',,,A', ',,,S'),
      /simulated, not a fix: RMC mode indicator S, sent as GP, 1.0 s ago/,
    ],
    [RMC.replace(',A,', ',V,'), /^The receiver says it has no fix: RMC status V, sent as GP/],
  ])('is nothing when the receiver has no fix: %s', (line, note) => {
    hear(1, GGA, RMC);
    hear(2, line);
    expect(view().usingNote).toMatch(note);
    expect(using()[0]).toBe('UNKNOWN');
  });

  it('is nothing without a connection, or when the fix is old', () => {
    hear(1, RMC);
    const off = view({ status: { kind: 'off' } });
    expect(off.usingNote).toBe('Not connected, so there is no current fix.');
    hear(SILENT_AFTER_MS / 1000, '$IIDPT,4.0,0.4');
    expect(view().usingNote).toMatch(/^No fix for \d[\d.]* s. Nothing here is current.$/);
  });
});

it('lists who sends what, and warns of two receivers', () => {
  hear(2, RMC, RMC.replace('GP', 'GN'), '$PGRMZ,1,f,3', '$IIXDR,A,1', 'garbled');
  const { talkers, warning } = view();
  expect(talkers.map(({ talker, note, sendsPositions }) => [talker, note, sendsPositions])).toEqual(
    [
      ['GN', '', true],
      ['GP', '', true],
      ['II', '', false],
      ['PGRM', "a maker's own sentences (maker code GRM)", false],
    ],
  );
  expect(talkers[0]?.formatters).toEqual([
    { formatter: 'RMC', verdict: 'read', text: 'RMC · 1.0/s' },
  ]);
  expect(talkers[2]?.formatters[0]?.text).toBe('Other types · NOT READ · 1.0/s');
  expect(warning).toMatch(/^More than one talker is sending positions: GN, GP. /);
  hear(SILENT_AFTER_MS / 1000, RMC);
  now += 1;
  expect(view().warning).toBeNull();
  const lastHeard = expect.stringMatching(/^SILENT \d[\d.]* s$/);
  expect(view().talkers[0]).toMatchObject({ lastHeard, tone: 'alarm' });
});

it.each<[string, string]>([
  [RMC, 'A · 42°21.600′ N 071°03.000′ W · SOG 5.0 kn · COG 090.0° T'],
  ['$GPRMC,,V,,,,,,,,,,N', 'V · the receiver says it has no fix'],
  [
    RMC.replace(',,,A', ',,,E'),
    'A · mode E · the receiver says this position is dead reckoning, not a fix',
  ],
  ['$GPGGA,,,,,,0,0,,,M,,M,,', 'fix-quality code 0 · the receiver says it has no fix'],
  ['$GPVTG,,T,,M,5.0,N,,K', 'no course · SOG 5.0 kn'],
  ['$GPRMC,1*00', 'its checksum does not match its contents'],
])('the log says of %s: %s', (line, detail) => {
  monitor.accept([line]);
  expect(logRow(monitor.snapshot().rows[0]!)).toMatchObject({ detail, raw: line });
});

it.each([
  ['instrument', { stale: true, held: true }, 'NOT UPDATING', 'alarm'],
  ['instrument', { tier: 'unusable' }, 'POSITION NOT SHOWN', 'caution'],
  ['signalk', {}, 'DRAWING FROM THIS FEED', 'live'],
  ['browser', {}, 'NOT USING THIS FEED', 'alarm'],
] as const)('the chart by its %s, %j: %s', (source, others, state, tone) => {
  const use = {
    source,
    stream: 'fixed',
    stale: false,
    held: false,
    tier: null,
    ...others,
  } as const;
  const { chart } = view({ chartUse: use });
  expect(chart.text.split(' — ')[0]).toBe(state);
  expect(chart.tone).toBe(tone);
});

it.each([
  [duration(-1), '0.0 s'],
  [duration(9960), '10.0 s'],
  [duration(119_600), '120 s'],
  [duration(120_000), '2 min'],
  [rate(9.96), '10.0'],
  [rate(10.4), '10'],
  [position(-0.5, 0), '00°30.000′ S 000°00.000′ E'],
  [position(41.999_999_9, -70), '42°00.000′ N 070°00.000′ W'],
])('writes %s', (written, expected) => {
  expect(written).toBe(expected);
});

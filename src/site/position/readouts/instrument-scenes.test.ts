// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import {
  Kept,
  launched,
  type TrialFeed,
} from '../../../../desktop/src/instruments/instrument-feeds.fixture.ts';
import { positionSentences } from '../../../../services/instruments/sentences.ts';
import { through } from '../../../../services/instruments/tracks.ts';
import type { NmeaBridge, NmeaEvent } from '../../../desktop-bridge/desktop-bridge.ts';
import type { NmeaSource } from '../../../instruments/feeds/feed-records.ts';
import { writePreference } from '../../preferences/preference-store.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { POSITION_NOT_UPDATING } from '../words/silent-gps-words.ts';
import { AUTOMATIC_SWITCH_WORDS } from '../words/source-change-words.ts';
import '../sources/desktop-feed-source.ts';
import { toLat, toLon } from '../../../../sample-harbour/frame.ts';
import { feedAdvice } from '../../../instruments/feeds/feed-advice.ts';
import { asNmeaFeedStatus } from '../../../instruments/feeds/feed-checks.ts';
import '../../../instruments/feeds/n2k-readers.ts';
import { messageLine } from '../../../instruments/n2k/frame.ts';
import { n2kMessage } from '../../../instruments/n2k/n2k-message.fixture.ts';
import { liveBearingAndRange } from '../../../instruments/position-fix/live-bearing.ts';
import { KNOTS_PER_MPS } from '../../../lib/geodesy.ts';
import { BoatLocator } from '../boat-locator.ts';
import { PositionReader } from '../position-reader.ts';
import { measuringPoint, usableFix } from '../position-reading.ts';
import { readPositionSource, signalKSourceDescriptor } from '../sources/position-source.ts';
import '../sources/page-signalk.ts';
import { positionNoticeBody } from '../words/position-words.ts';
import { liveStateLine } from '../words/stopped-bearing-words.ts';
import { positionNotices } from './position-notices.ts';

/** What the helmsman reads over the chart while instruments come, go and contradict each other. */

const USB = '/dev/ttyUSB0';
const PLOTTER: NmeaSource = { kind: 'tcp', host: '10.0.0.5', port: 10_110 };
const NO_AERIAL = '$GPRMC,,V,,,,,,,,,,N*53';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2027, 5, 1, 12) });
  localStorage.clear();
  sessionStorage.clear();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** What an instrument says in a second: the boat's position there, so many metres to the east. */
type Says = (position: (eastMetres?: number) => string[], second: number) => string[];
const GPS: Says = (position) => position();

/** A boat at six knots to the north whose instruments the test speaks for, second by second. */
async function aboard(chosen: NmeaSource | null = null, mode: object | null = null) {
  writePreference(PREFERENCES.positionFeed, chosen);
  const devices: string[] = [];
  const modeFile = new Kept(mode && JSON.stringify(mode));
  const core = await launched(new Kept(chosen && JSON.stringify(chosen)), modeFile, {
    listSerial: async () => devices.map((path) => ({ path, label: path, usb: true })),
    probeSerial: async () => {
      const sample = `${NO_AERIAL}\r\n`;
      return { state: 'identified', protocol: 'nmea0183', baud: 4800, sample };
    },
  });
  const { feeds } = core;
  const ok = async () => ({ status: 'ok' as const, value: feeds.status });
  const bridge: NmeaBridge = {
    automatic: chosen === null,
    endpoint: ok,
    setEndpoint: ok,
    status: ok,
    stop: ok,
    setSource: ok,
    setMode: ok,
    inventory: ok,
    start: () => {
      feeds.demand.hold('client');
      return ok();
    },
    subscribe(handler: (event: NmeaEvent) => void) {
      feeds.news.on('status', (status) => handler({ kind: 'status', status }));
      feeds.news.on('lines', (lines) => handler({ kind: 'lines', lines: [...lines] }));
      return () => {};
    },
  };
  const locator = new BoatLocator(readPositionSource(bridge));
  locator.start();
  // Automatic mode begins to look after a while.
  await vi.advanceTimersByTimeAsync(4000);

  let second = 0;
  const read = () => {
    const reading = locator.get();
    const notices = positionNotices(reading, locator.inForce.get(), 'metric');
    return { reading, rows: notices.map(({ row }) => row) };
  };
  const feedOf = (where: string) =>
    core.made.findLast((feed: TrialFeed) => JSON.stringify(feed.source).includes(where))!;
  return {
    feeds,
    feedOf,
    async plugIn(path: string) {
      devices.push(path);
      feeds.lookAgain();
      await vi.advanceTimersByTimeAsync(0);
    },
    /** Lets seconds pass in which the feeds send their lines; answers all that stood over the chart. */
    async pass(seconds: number, instruments: Readonly<Record<string, Says>>) {
      const rows = new Set<string>();
      let withoutBoat = 0;
      for (const last = second + seconds; second < last; second += 1) {
        const position = (eastMetres = 0) =>
          positionSentences(through([eastMetres, 0], 0, 0, 6)(second), new Date()).reverse();
        for (const [where, says] of Object.entries(instruments)) {
          const feed = feedOf(where);
          if (feed.status.kind === 'connecting') feed.say({ kind: 'open', since: Date.now() });
          const sent = says(position, second);
          if (sent.length > 0) feed.events.onLines(sent);
        }
        await vi.advanceTimersByTimeAsync(1000);
        const now = read();
        for (const row of now.rows) rows.add(row);
        if (!usableFix(now.reading)) withoutBoat += 1;
      }
      return { rows: [...rows], withoutBoat };
    },
    /** The boat's speed and course as the chart has them. */
    motion() {
      const { speedMps = null, courseDegreesTrue = null } = usableFix(read().reading) ?? {};
      const knots = speedMps === null ? null : Number((speedMps * KNOTS_PER_MPS).toFixed(1));
      return { knots, course: courseDegreesTrue === null ? null : Math.round(courseDegreesTrue) };
    },
    /** Why no way back to a mark is shown; null while it is. */
    stopped() {
      const { fix, ...standing } = measuringPoint(locator.get());
      const mark = { latitude: 42, longitude: -71 };
      return liveStateLine(liveBearingAndRange(mark, fix, Date.now(), standing).live);
    },
    body() {
      const { state, quality, stale, gate, voice } = locator.get();
      return positionNoticeBody(state, quality, stale, 'metric', gate, voice);
    },
  };
}

it('keeps the boat beside an AIS unit without an aerial on the same line', async () => {
  const boat = await aboard(PLOTTER);
  const both: Says = (position) => [...position(), NO_AERIAL];
  expect(await boat.pass(600, { '10.0.0.5': both })).toEqual({ rows: [], withoutBoat: 0 });
  const { rows } = await boat.pass(10, { '10.0.0.5': () => [NO_AERIAL] });
  expect(rows).toEqual(['NO POSITION FROM THE FEED']);
});

it('has the position of the computer itself until a GPS is plugged in', async () => {
  const coords = { latitude: 42.36, longitude: -71.03, accuracy: 30 };
  const watchPosition = (found: (position: object) => void) =>
    setInterval(() => found({ coords, timestamp: Date.now() }), 1000);
  vi.stubGlobal('navigator', { geolocation: { watchPosition, clearWatch: clearInterval } });
  // As the first page leaves it.
  writePreference(PREFERENCES.ownPosition, true);
  const boat = await aboard();
  const { rows, withoutBoat } = await boat.pass(60, {});
  expect(rows).toEqual(['NO POSITION · LOOKING FOR INSTRUMENTS']);
  expect(withoutBoat).toBeLessThan(20);
  await boat.plugIn(USB);
  const taken = await boat.pass(10, { [USB]: GPS });
  expect(taken).toEqual({ rows: [AUTOMATIC_SWITCH_WORDS.switchedRow], withoutBoat: 0 });
  // The computer's own place would hide that the GPS has failed.
  boat.feedOf(USB).say({ kind: 'closed', reason: 'unplugged', retryInMs: 2000 });
  expect((await boat.pass(30, {})).withoutBoat).toBe(30);
});

it('changes to the GPS that is plugged in without losing the boat for a second', async () => {
  const id = 'tcp:10.0.0.5:10110';
  const remembered = [{ id, label: 'Plotter', source: PLOTTER }];
  const boat = await aboard(null, { mode: 'automatic', picked: [id], remembered });
  await boat.pass(10, { '10.0.0.5': GPS });
  await boat.plugIn(USB);
  const both = { '10.0.0.5': GPS, [USB]: (position) => position(400) } satisfies Record<
    string,
    Says
  >;
  expect(await boat.pass(60, both)).toEqual({
    rows: ['TWO POSITION SOURCES DISAGREE BY 400 M', AUTOMATIC_SWITCH_WORDS.switchedRow],
    withoutBoat: 0,
  });
});

it('tells a cable that was pulled from a GPS that sees no sky', async () => {
  const boat = await aboard();
  await boat.plugIn(USB);
  await boat.pass(10, { [USB]: GPS });
  const advice = (source: NmeaSource | null = null) =>
    feedAdvice(asNmeaFeedStatus(boat.feeds.status), source);
  boat.feedOf(USB).say({ kind: 'closed', reason: 'unplugged', retryInMs: 2000 });
  expect((await boat.pass(5, {})).rows).toEqual([
    AUTOMATIC_SWITCH_WORDS.lostRow,
    'NO POSITION · LOOKING FOR INSTRUMENTS',
  ]);
  expect(advice({ kind: 'serial', path: USB, baud: 4800 })).toMatch(/plugged in at both ends\.$/);
  expect(advice(PLOTTER)).toMatch(/another address now: press LOOK ON THE NETWORK/);
  boat.feedOf(USB).say({ kind: 'connecting', attempt: 2 });
  await boat.pass(10, { [USB]: GPS });
  await boat.pass(5, { [USB]: () => [NO_AERIAL] });
  expect(advice()).toMatch(/a clear view of the sky/);
});

it('speaks of a network GPS that the user has chosen as of that one alone', async () => {
  const boat = await aboard();
  await boat.feeds.setSource(PLOTTER);
  writePreference(PREFERENCES.automaticFeed, false);
  writePreference(PREFERENCES.positionFeed, PLOTTER);
  expect((await boat.pass(10, { '10.0.0.5': GPS })).rows).toEqual([]);
  boat.feedOf('10.0.0.5').say({ kind: 'closed', reason: 'idle', retryInMs: 1000 });
  expect((await boat.pass(5, {})).rows).toEqual([
    AUTOMATIC_SWITCH_WORDS.chosenLostRow,
    'NO POSITION · WAITING FOR THE FEED',
  ]);
  expect(boat.body()).toContain('It is the only feed DUDAriva will use');
});

it.each([
  { reads: 'chosen by the user', chosen: PLOTTER, where: '10.0.0.5' },
  { reads: 'that was found', chosen: null, where: USB },
])('says what is missing from an instrument $reads that sends GLL alone', async (row) => {
  const boat = await aboard(row.chosen);
  if (!row.chosen) await boat.plugIn(USB);
  const gll: Says = () => ['$GPGLL,4221.60000,N,07103.00000,W,120000.00,A,A'];
  const { rows } = await boat.pass(20, { [row.where]: gll });
  expect(rows.at(-1)).toBe('NO POSITION · INSTRUMENT SENDS NEITHER RMC NOR GGA');
  expect(boat.body()).toContain('switch on one of them');
  await boat.pass(2, { [row.where]: GPS });
  expect((await boat.pass(10, { [row.where]: GPS })).rows).toEqual([]);
});

it('leads back to a mark only from where the boat is known to be', async () => {
  const boat = await aboard(PLOTTER);
  await boat.pass(10, { '10.0.0.5': GPS });
  await boat.pass(4, {});
  expect(boat.stopped()).toBeNull();
  await boat.pass(12, {});
  expect(boat.stopped()).toBe('BEARING AND RANGE STOPPED · LAST POSITION 17 s AGO');
  const vague: Says = (position) =>
    position().map((line) => line.replace(',10,0.9,', ',10,25,').split('*')[0]!);
  await boat.pass(5, { '10.0.0.5': vague });
  expect(boat.stopped()).toMatch(/^NO BEARING OR RANGE YET/);
});

it('says that fixes are not believed, and not that none arrive', async () => {
  const boat = await aboard(PLOTTER);
  await boat.pass(60, { '10.0.0.5': GPS });
  const scattered: Says = (position, second) => position(second * 10_000);
  const { rows } = await boat.pass(30, { '10.0.0.5': scattered });
  expect(rows.filter((row) => !row.startsWith('POSITION HELD'))).toEqual([]);
  expect((await boat.pass(10, {})).rows.at(-1)).toBe(POSITION_NOT_UPDATING);
});

const fields = (line: string) => line.split('*')[0]!.split(',');
/** An RMC of another talker, with or without speed and course. */
const rmcOf = (talker: string, line: string, isMoving = true) =>
  fields(line)
    .map((field, index) => (!isMoving && (index === 7 || index === 8) ? '' : field))
    .join(',')
    .replace('$GP', `$${talker}`);

/** What a device on an NMEA 2000 bus says in a second. */
function device(source: number, second: number, says: { hasFix?: boolean; isMoving?: boolean }) {
  const { hasFix = true, isMoving = true } = says;
  const { at } = through([0, 0], 0, 0, 6)(second);
  const position = { latitude: toLat(at[1]), longitude: toLon(at[0]) };
  const sky = { method: hasFix ? 1 : 0, numberOfSvs: hasFix ? 9 : 0, hdop: 0.9 };
  const motion = { cogReference: 0, cog: 0, sog: 6 / KNOTS_PER_MPS };
  return [
    n2kMessage(129025, position, { source, bytes: 8 }),
    ...(isMoving ? [n2kMessage(129026, motion, { source, bytes: 8 })] : []),
    n2kMessage(129029, { ...position, ...sky }, { source, bytes: 43 }),
  ].map((message) => messageLine(message)!);
}

it.each<{ scene: string; says: Says }>([
  {
    scene: 'the RMC of a GPS ends, its GGA goes on beside the motion of a plotter',
    says: (position, second) => {
      const [gga = '', rmc = ''] = position();
      const vtg = '$GPVTG,0.0,T,,M,6.0,N,11.1,K';
      return second < 20 ? [vtg, gga, rmc] : [vtg, gga];
    },
  },
  {
    scene: 'one of two receivers on a line sends neither speed nor course',
    says: (position) => {
      const [gga = '', rmc = ''] = position();
      return [gga, rmcOf('II', rmc), rmcOf('GP', rmc, false)];
    },
  },
  {
    scene: 'the first device on the bus has no fix, and repeats its last place',
    says: (_, second) => [...device(1, second, { hasFix: false }), ...device(2, second, {})],
  },
  {
    scene: 'the device that is read loses its fix, and goes on sending',
    says: (_, second) => [...device(1, second, { hasFix: second < 20 }), ...device(2, second, {})],
  },
  {
    scene: 'the device that is read sends neither speed nor course',
    says: (_, second) => [...device(1, second, { isMoving: false }), ...device(2, second, {})],
  },
])('keeps the boat and her course when $scene', async ({ says }) => {
  const boat = await aboard(PLOTTER);
  await boat.pass(10, { '10.0.0.5': says });
  for (let minute = 0; minute < 3; minute += 1) {
    expect(await boat.pass(20, { '10.0.0.5': says })).toEqual({ rows: [], withoutBoat: 0 });
    expect(boat.motion()).toEqual({ knots: 6, course: 0 });
  }
});

it('changes to the GPS that tells her course, of two that are plugged in', async () => {
  const boat = await aboard();
  const still: Says = (position) => {
    const [gga = '', rmc = ''] = position();
    return [gga, rmcOf('GP', rmc, false)];
  };
  await boat.plugIn(USB);
  await boat.pass(5, { [USB]: still });
  expect(boat.motion()).toEqual({ knots: null, course: null });
  await boat.plugIn('/dev/ttyUSB1');
  const { rows, withoutBoat } = await boat.pass(20, { [USB]: still, '/dev/ttyUSB1': GPS });
  expect([rows, withoutBoat]).toEqual([[AUTOMATIC_SWITCH_WORDS.switchedRow], 0]);
  expect(boat.motion()).toEqual({ knots: 6, course: 0 });
});

it('goes on with another source of a Signal K server when the first has no fix any more', async () => {
  const sockets: WebSocket[] = [];
  class ServerSocket {
    send() {}
    close() {}
    constructor() {
      sockets.push(this as unknown as WebSocket);
    }
  }
  vi.stubGlobal('WebSocket', ServerSocket);
  const reader = new PositionReader(
    signalKSourceDescriptor({ host: '10.0.0.5', port: 3000 }, true),
  );
  reader.start();
  await vi.advanceTimersByTimeAsync(0);
  const [socket] = sockets;
  socket?.onopen?.(new Event('open'));
  const say = ($source: string, values: object) => {
    const entries = Object.entries(values).map(([name, value]) => ({
      path: `navigation.${name}`,
      value,
    }));
    const updates = [{ $source, timestamp: String(Date.now()), values: entries }];
    socket?.onmessage?.(new MessageEvent('message', { data: JSON.stringify({ updates }) }));
  };
  const position = { latitude: 42.3, longitude: -71 };
  const motion = { speedOverGround: 3, courseOverGroundTrue: 0 };
  for (let second = 0; second < 60; second += 1) {
    // The first sends no motion; its aerial is gone after half a minute.
    say('gps', { position: second < 30 ? position : null });
    say('plotter', { position, ...motion });
    await vi.advanceTimersByTimeAsync(1000);
    const fix = usableFix(reader.get());
    if (second > 1) expect(fix).toMatchObject({ speedMps: 3, courseDegreesTrue: 0 });
  }
  reader.stop();
});

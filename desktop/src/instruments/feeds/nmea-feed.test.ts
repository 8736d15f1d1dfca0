/*
 * Tries the TCP feed against a real server on the local machine. Sockets work in real time while
 * timeouts and the date stand still, so each test first waits with `until` for the network and
 * then advances the clock to bring on silence, idleness or the next try. The server keeps its side
 * of each connection in `clients`, in order of arrival, and the tests write to the feed through
 * these.
 */
import { type AddressInfo, createServer, type Server, type Socket } from 'node:net';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SILENT_AFTER_MS } from '../../../../src/instruments/silent-after.ts';
import { listening, PATIENCE_MS, until } from './feed-trial.fixture.ts';
import { closeReason, NmeaFeed } from './nmea-feed.ts';

vi.setConfig({ testTimeout: 2 * PATIENCE_MS });

const GLL = '$GPGLL,4916.45,N,12311.12,W,225444,A,*1D';
const START = 1_000_000;

let server: Server;
let clients: Socket[];
let port: number;
let feed: NmeaFeed;
let heard: ReturnType<typeof listening>;

beforeEach(async () => {
  clients = [];
  // A socket error without a listener would be thrown and end the test run.
  server = createServer((client) => clients.push(client.on('error', () => {})));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  port = (server.address() as AddressInfo).port;
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], now: START });
  heard = listening();
  feed = new NmeaFeed({ kind: 'tcp', host: '127.0.0.1', port }, heard.events);
});

afterEach(() => {
  feed.stop();
  vi.useRealTimers();
  // `server.close` only stops new connections and waits for the open ones, so these are destroyed
  // first.
  for (const client of clients) client.destroy();
  server.close();
});

/**
 * The feed can see its connection open before the server has accepted it, so both sides are
 * awaited before a test uses `clients`.
 */
const opened = (connections = 1) =>
  until(() => feed.status.kind === 'open' && clients.length === connections);

it('connects, passes whole lines on, and starts anew when the server ends the connection', async () => {
  feed.start();
  // A second start changes nothing: one connecting status follows, and one client.
  feed.start();
  await opened();
  // The cut sentence must not be completed by the line end that opens the next connection; only
  // the whole sentence after it may come through.
  clients[0]!.write(`${GLL}\r\n$GPGLL,cut`);
  await until(() => heard.told.length === 3);
  expect(heard.drained()).toEqual([
    { kind: 'connecting', attempt: 1 },
    { kind: 'open', since: START },
    [GLL],
  ]);
  clients[0]!.end();
  await until(() => feed.status.kind === 'closed');
  vi.advanceTimersByTime(1000);
  await opened(2);
  clients[1]!.write(`\r\n${GLL}\r\n`);
  await until(() => heard.told.length === 4);
  expect(heard.drained()).toEqual([
    { kind: 'closed', reason: 'closed', retryInMs: 1000 },
    { kind: 'connecting', attempt: 1 },
    { kind: 'open', since: START + 1000 },
    [GLL],
  ]);
});

it('says when an open connection is silent, gives it up, and tries again ever later', async () => {
  feed.start();
  await opened();
  vi.advanceTimersByTime(SILENT_AFTER_MS);
  expect(feed.status).toEqual({ kind: 'open', since: START, quietSince: START });
  // Silence is told first and the connection kept; at 20 seconds in all without data it is given
  // up as idle.
  vi.advanceTimersByTime(20_000 - SILENT_AFTER_MS);
  expect(feed.status).toEqual({ kind: 'closed', reason: 'idle', retryInMs: 1000 });
  heard.drained();
  vi.advanceTimersByTime(1000);
  await opened(2);
  // The silence is the same one.
  expect(heard.drained()).toEqual([
    { kind: 'connecting', attempt: 2 },
    { kind: 'open', since: START + 21_000, quietSince: START },
  ]);
  // Bytes without a line end are enough to end the silence, but not to forget the failures: the
  // wait below has doubled to 2000 ms.
  clients[1]!.write('noise');
  await until(() => heard.told.length === 1);
  expect(heard.drained()).toEqual([{ kind: 'open', since: START + 21_000 }]);
  vi.advanceTimersByTime(20_000);
  expect(feed.status).toEqual({ kind: 'closed', reason: 'idle', retryInMs: 2000 });
});

it('stays with an AIS receiver that hears no ships, until it sends more than ships', async () => {
  feed.start();
  await opened();
  clients[0]!.write('!AIVDM,1,1,,B,13njCt031t0DA=lN2:jKmad60l1p,0*12\r\n');
  await until(() => feed.counters.forwarded === 1);
  // An hour without data would be far past the idle limit, but so far only AIS has been heard, so
  // the connection is merely called quiet.
  vi.advanceTimersByTime(3_600_000);
  expect(feed.status).toMatchObject({ kind: 'open', quietSince: START });
  clients[0]!.write(`${GLL}\r\n`);
  await until(() => feed.counters.forwarded === 2);
  // The position sentence shows that the sender has more than ships to report, so the 20 seconds
  // apply again.
  vi.advanceTimersByTime(20_000);
  expect(feed.status).toMatchObject({ kind: 'closed', reason: 'idle' });
});

it('waits longer after each refusal, up to half a minute', async () => {
  server.close();
  feed.start();
  const waits = [];
  for (let attempt = 1; attempt <= 7; attempt++) {
    await until(() => feed.status.kind === 'closed');
    expect(feed.status).toMatchObject({ reason: 'refused' });
    const wait = feed.status.kind === 'closed' ? feed.status.retryInMs! : 0;
    waits.push(wait);
    vi.advanceTimersByTime(wait);
  }
  // The wait doubles from one second; the sixth would be 32 seconds and is cut to 30.
  expect(waits).toEqual([1000, 2000, 4000, 8000, 16_000, 30_000, 30_000]);
});

it('opens nothing more once it is stopped, whatever was under way', async () => {
  feed.start();
  // The connection is still being made at this point, and no open status may follow the stop.
  feed.stop();
  expect(heard.drained()).toEqual([{ kind: 'connecting', attempt: 1 }, { kind: 'off' }]);

  server.close();
  feed.start();
  await until(() => feed.status.kind === 'closed');
  feed.stop();
  heard.drained();
  // Longer than the longest wait between tries, so a retry left behind by the stop would show.
  vi.advanceTimersByTime(60_000);
  expect(heard.told).toEqual([]);
});

it('keeps its quiet wait when the clock is set back', async () => {
  feed.start();
  await opened();
  // The wait is carried by a timer and not worked out from the date, so it ends on time, and the
  // silence keeps the start it was given.
  vi.setSystemTime(START - 3_600_000);
  vi.advanceTimersByTime(SILENT_AFTER_MS);
  expect(feed.status).toMatchObject({ kind: 'open', quietSince: START });
});

it('keeps its memory small under a stream without line ends', async () => {
  feed.start();
  await opened();
  const chunk = 'x'.repeat(1 << 16);
  // 200 chunks of 65,536 characters make about 13 million before the first line end. The sentence
  // after that must still be read, and the overlong line isn't counted among `notSentences`.
  for (let sent = 0; sent < 200; sent++) clients[0]!.write(chunk);
  clients[0]!.write(`\n${GLL}\n`);
  await until(() => feed.counters.forwarded === 1);
  expect(feed.counters).toMatchObject({ forwarded: 1, notSentences: 0 });
});

// The same code can get another reason on another platform, and a code that isn't known becomes
// "failed".
it.each([
  ['EHOSTUNREACH', 'darwin', 'unreachableOrNotAllowed'],
  ['EHOSTUNREACH', 'linux', 'unreachable'],
  ['EAI_AGAIN', 'linux', 'unknownHost'],
  ['EWHATEVER', 'linux', 'failed'],
] as const)('%s on %s is "%s"', (code, platform, reason) => {
  expect(closeReason(Object.assign(new Error(), { code }), platform)).toBe(reason);
});

import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { PatientFetch } from './patient-fetch.ts';

const TILE = 'https://t.example/v1/tiles/NOAA_ENC/1/0/0.mvt';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2026-07-01T12:00:00Z') });
  vi.spyOn(Math, 'random').mockReturnValue(0);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

type Reply = number | Error | [status: number, retryAfter: string];

/** Answers one reply after the other, the last one for good. */
function server(...replies: Reply[]) {
  return vi.fn<typeof fetch>(async () => {
    const reply = (replies.length > 1 ? replies.shift() : replies[0])!;
    if (reply instanceof Error) throw reply;
    const [status, after] = typeof reply === 'number' ? [reply, null] : reply;
    return new Response(null, { status, headers: after === null ? {} : { 'retry-after': after } });
  });
}

const lost = new TypeError('Failed to fetch');
const aborted = new DOMException('gone', 'AbortError');

it.each<{ name: string; replies: Reply[]; end: number | Error; tries: number; seconds: number }>([
  { name: 'an empty tile', replies: [204], end: 204, tries: 1, seconds: 0 },
  { name: 'a missing tile', replies: [404], end: 404, tries: 1, seconds: 0 },
  { name: 'a refused token', replies: [401], end: 401, tries: 1, seconds: 0 },
  { name: 'a passing error', replies: [503, 200], end: 200, tries: 2, seconds: 0.5 },
  { name: 'a lasting error', replies: [500], end: 500, tries: 3, seconds: 2.5 },
  { name: 'a broken line', replies: [lost, 429, lost], end: lost, tries: 3, seconds: 2.5 },
  {
    name: 'a server that asks for less',
    replies: [[429, '1'], 200],
    end: 200,
    tries: 2,
    seconds: 1,
  },
  { name: 'a server that asks for much', replies: [[503, '30']], end: 503, tries: 3, seconds: 20 },
  {
    name: 'a server that names a time',
    replies: [[503, 'Wed, 01 Jul 2026 12:00:04 GMT'], 200],
    end: 200,
    tries: 2,
    seconds: 4,
  },
  { name: 'an aborted request', replies: [aborted], end: aborted, tries: 1, seconds: 0 },
])('$name', async ({ replies, end, tries, seconds }) => {
  const fetcher = server(...replies);
  const startedAt = Date.now();
  const outcome = new PatientFetch(fetcher).fetch(new Request(TILE)).then(
    ({ status }) => status,
    (failure: unknown) => failure,
  );
  await vi.runAllTimersAsync();
  expect(await outcome).toBe(end);
  expect(fetcher).toHaveBeenCalledTimes(tries);
  expect(Date.now() - startedAt).toBe(seconds * 1000);
});

it('asks again for a tile that breaks off half-way', async () => {
  const broken = new ReadableStream({
    pull(stream) {
      stream.enqueue(new Uint8Array(9));
      stream.error(lost);
    },
  });
  const replies = [new Response(broken), new Response('a whole tile')];
  const answer = new PatientFetch(async () => replies.shift()!).fetch(new Request(TILE));
  await vi.runAllTimersAsync();
  expect(await (await answer).text()).toBe('a whole tile');
});

it('gives up a dead connection, and lets a slow one go on', async () => {
  const given: string[] = [];
  /** Sends a byte every 20 seconds on the slow line, nothing on the others. */
  const fetcher: typeof fetch = (request, init) => {
    const { url } = request as Request;
    const { signal } = init as { signal: AbortSignal };
    const ended = new Promise<never>((_, reject) => {
      signal.addEventListener('abort', () => {
        given.push(url);
        reject(signal.reason);
      });
    });
    if (url !== TILE) return ended;
    let left = 4;
    const body = new ReadableStream({
      async pull(stream) {
        await Promise.race([ended, new Promise((resolve) => setTimeout(resolve, 20_000))]);
        stream.enqueue(new Uint8Array(1));
        left -= 1;
        if (left === 0) stream.close();
      },
    });
    return Promise.resolve(new Response(body));
  };
  const patient = new PatientFetch(fetcher);
  const slow = patient.fetch(new Request(TILE));
  const dead = patient.fetch(new Request(`${TILE}?dead`)).catch(({ name }) => name);
  await vi.advanceTimersByTimeAsync(80_000);
  expect((await slow).status).toBe(200);
  expect(given).toEqual([]);
  await vi.advanceTimersByTimeAsync(35_000);
  expect(await dead).toBe('TimeoutError');
  expect(given).toHaveLength(1);
});

it('lets six tiles wait for a retry and 32 for their turn, and gives up the rest at once', async () => {
  const patient = new PatientFetch(server(503));
  const ended = vi.fn();
  const all = Array.from({ length: 40 }, () => patient.fetch(new Request(TILE)).then(ended));
  await vi.advanceTimersByTimeAsync(0);
  expect(ended).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(2_500);
  expect(ended).toHaveBeenCalledTimes(2 + 6);
  await vi.runAllTimersAsync();
  await Promise.all(all);
  // Every slot came back: six more may wait.
  const next = Array.from({ length: 6 }, () => patient.fetch(new Request(TILE)).then(ended));
  await vi.advanceTimersByTimeAsync(0);
  expect(ended).toHaveBeenCalledTimes(40);
  await vi.runAllTimersAsync();
  await Promise.all(next);
});

it('ends its waiting when tiles are no longer wanted, which makes room for the next', async () => {
  const fetcher = server(503);
  const patient = new PatientFetch(fetcher);
  const leaving = new AbortController();
  const unwanted = Array.from({ length: 6 }, () =>
    patient.fetch(new Request(TILE, { signal: leaving.signal })),
  );
  await vi.advanceTimersByTimeAsync(100);
  leaving.abort();
  expect((await Promise.all(unwanted)).map(({ status }) => status)).toEqual(Array(6).fill(503));
  expect(fetcher).toHaveBeenCalledTimes(6);
  expect(vi.getTimerCount()).toBe(0);
  const next = patient.fetch(new Request(TILE));
  await vi.advanceTimersByTimeAsync(500);
  expect(fetcher).toHaveBeenCalledTimes(6 + 2);
  await vi.runAllTimersAsync();
  await next;
});

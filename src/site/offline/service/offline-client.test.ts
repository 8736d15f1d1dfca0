/*
 * Drives the offline service's requests, token reading, outline fetching and pack downloads with
 * made-up answers and a fake clock. Requests to the account server and the offline service go
 * through the endpoints that serviceWith builds, while downloads call the global fetch, which
 * those tests replace. Where a call has to wait, the test starts it without awaiting it, moves the
 * clock, and only then looks at the outcome. Awaiting it first would hang, since nothing else
 * moves the time.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { OfflineEndpoints } from './endpoints.ts';
import { classifyOfflineFailure } from './http-error.ts';
import { listOfflineCatalogue } from './offline-client.ts';
import { readTokenByteBudget } from './offline-token.ts';
import { createOfflineTransport } from './offline-transport.ts';
import { downloadWithStall } from './ranged-download.ts';
import { fetchRegionOutlines, type OutlineBundle } from './region-outlines.ts';

/**
 * Only the middle part carries anything. It is base64url, as readTokenByteBudget expects, and the
 * outer parts just make up the required three.
 */
const tokenOf = (claims: object) =>
  `h.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.s`;

/**
 * Keys are pieces of an address, matched with includes, so '/regions/A/' doesn't catch region A2.
 */
type Answers = Record<string, (init?: RequestInit) => Response | Promise<Response>>;

/** A dead line behind a living router: nothing comes, and nothing fails. */
const silence: Answers[string] = (init) =>
  new Promise((_, reject) => {
    // The request's own signal is the one way out, so a call that ends here shows that its caller
    // set a limit or passed on an abort.
    init?.signal?.addEventListener('abort', () => reject(init.signal?.reason));
  });

/** The first path that the address holds answers; what was asked is noted. */
function serviceWith(answers: Answers) {
  const asked: string[] = [];
  // The odd name puts both a minus and an underscore into the encoded claims. atob rejects these,
  // so the budget of 500 is found only when they are first turned into plus and slash.
  const token = tokenOf({ byte_budget_remaining: 500, name: '~~~???' });
  // Given answers are spread last, so a test can replace the ordinary token with a refusal or with
  // silence.
  const all: Answers = { 'mint-mirl-offline-token': () => Response.json({ token }), ...answers };
  const endpoints: OfflineEndpoints = {
    functionsUrl: 'https://b.example/functions/v1',
    anonKey: 'k',
    accessToken: async () => 'me',
    deviceId: async () => 'd',
    offlineBaseUrl: 'https://o.example',
    fetch: async (url, init) => {
      const path = Object.keys(all).find((each) => String(url).includes(each));
      asked.push(path ?? String(url));
      // An address that no key matches gets a 404, which the outline tests count on for regions
      // without an answer of their own.
      return all[path ?? '']?.(init) ?? new Response(null, { status: 404 });
    },
  };
  return { endpoints, asked };
}

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it('lists what can be taken along, and how much of it', async () => {
  const { endpoints } = serviceWith({ '/v1/regions': () => Response.json({ regions: [] }) });
  expect(await listOfflineCatalogue(endpoints)).toMatchObject({ bundles: [], byteBudget: 500 });
  // The first three hold no valid count: negative, broken, absent. 'a.b' has too few parts, and
  // the claims in 'a.b.c' are a single character, which atob can't decode.
  const budgets = [{ byte_budget_remaining: -1 }, { byte_budget_remaining: 1.5 }, {}].map(tokenOf);
  expect([...budgets, 'a.b', 'a.b.c'].map(readTokenByteBudget)).toEqual(Array(5).fill(null));
});

it.each([
  [404, 'missing'],
  [500, 'indeterminate'],
])('tells a service that lacks regions from one that fails: %i', async (status, kind) => {
  const { endpoints } = serviceWith({ '/v1/regions': () => new Response(null, { status }) });
  const failure = await listOfflineCatalogue(endpoints).catch((error: unknown) => error);
  expect(failure).toMatchObject({ message: `regions failed (${status})`, status });
  expect(classifyOfflineFailure(failure)).toBe(kind);
});

it('passes on why a token or a pack was refused, and waits when it is told how long', async () => {
  const said = (status: number, error: string, headers = {}) =>
    Response.json({ error }, { status, headers });
  // The space in the region's name must arrive as %20. The first try is told to wait 2 seconds,
  // and the second succeeds.
  const busy = serviceWith({
    '/v1/bundles/north%201': vi
      .fn(() => Response.json({ bytes: 1 }))
      .mockReturnValueOnce(said(429, 'slow_down', { 'retry-after': '2' })),
  });
  const answer = createOfflineTransport(busy.endpoints, 'u').bundle('north 1', 'pmtiles');
  await vi.advanceTimersByTimeAsync(1_900);
  // The token and the first try make two. The second try is due at 2,000 ms, so at 1,900 it must
  // not have gone out.
  expect(busy.asked).toHaveLength(2);
  await vi.advanceTimersByTimeAsync(100);
  expect(await answer).toEqual({ bytes: 1 });

  const refusing = async (answers: Answers) => {
    const { endpoints } = serviceWith(answers);
    return createOfflineTransport(endpoints, 'u')
      .bundle('A', 'pmtiles')
      .catch((error) => error);
  };
  // Without a retry-after header there is no wait, so this fails without the clock being moved.
  // Text that isn't shaped like a code comes through as null.
  expect(await refusing({ '/v1/bundles/A': () => said(429, 'Slow Down') })).toMatchObject({
    message: 'bundle failed (429)',
    status: 429,
    code: null,
  });
  expect(
    await refusing({ 'mint-mirl-offline-token': () => said(401, 'invalid_session') }),
  ).toMatchObject({
    message: 'mint failed (401)',
    status: 401,
    code: 'invalid_session',
  });
});

it.each([
  ['the account server', 'mint-mirl-offline-token'],
  ['the offline service', '/v1/bundles/A'],
])('gives up when nothing is heard of %s, and at once when it is told to', async (_, path) => {
  const { endpoints } = serviceWith({ [path]: silence });
  const { bundle } = createOfflineTransport(endpoints, 'u');
  const outcome = vi.fn();
  void bundle('A', 'pmtiles').catch(outcome);
  // Together with the next step this pins the limit: still waiting at 14.9 seconds, given up at
  // 15.
  await vi.advanceTimersByTimeAsync(14_900);
  expect(outcome).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(100);
  expect(outcome).toHaveBeenCalledOnce();

  const pause = new AbortController();
  void bundle('A', 'pmtiles', pause.signal).catch(outcome);
  await vi.advanceTimersByTimeAsync(100);
  pause.abort('paused');
  // Moves no time, but lets the rejection travel through the promises to the catch.
  await vi.advanceTimersByTimeAsync(0);
  expect(outcome).toHaveBeenLastCalledWith('paused');
});

it('ends the wait that the service asked for when the download is paused', async () => {
  const busy = () => new Response(null, { status: 429, headers: { 'retry-after': '600' } });
  const { endpoints, asked } = serviceWith({ '/v1/bundles/A': busy });
  const pause = new AbortController();
  const answer = createOfflineTransport(endpoints, 'u').bundle('A', 'pmtiles', pause.signal);
  // The expectation is attached before the abort, so the rejection already has a handler when it
  // happens.
  const ended = expect(answer).rejects.toBe('paused');
  await vi.advanceTimersByTimeAsync(60_000);
  pause.abort('paused');
  await ended;
  // Goes past the 600 seconds that the service asked for. The count stays at the token and one
  // try, so the pause has also dropped the second request.
  await vi.advanceTimersByTimeAsync(600_000);
  expect(asked).toHaveLength(2);
});

const outline = {
  type: 'Feature',
  geometry: null,
  properties: {
    schema: 'zavo.offline-outline/1',
    region: 'A',
    build_id: 'b1',
    cells: [],
    cells_without_coverage: [],
  },
};
/**
 * The checksum 'd' is what the digest below gives for whatever bytes it gets; any other value
 * stands for a mismatch.
 */
const published = (region: string, sha256 = 'd'): OutlineBundle => ({
  region,
  buildId: 'b1',
  outline: {
    href: `/v1/regions/${region}/outline`,
    bytes: 1,
    sha256,
    bbox: null,
    cellCount: 0,
    cellsWithoutCoverage: 0,
  },
});
const digest = async () => 'd';

it('judges each outline by what came', async () => {
  // 'soon' isn't a number of seconds, so the wait falls back to the window of 10 seconds, which is
  // how far the clock is moved below.
  const busy = vi
    .fn(() => Response.json(outline))
    .mockReturnValueOnce(new Response(null, { status: 429, headers: { 'retry-after': 'soon' } }));
  const { endpoints, asked } = serviceWith({
    '/regions/A/': busy,
    '/regions/B/': () => Response.json(outline),
    '/regions/C/': () => Response.json(outline, { headers: { 'x-zavo-build-id': 'b0' } }),
    '/regions/D/': () => new Response(null, { status: 503 }),
    '/regions/E/': () => Promise.reject(new TypeError('Failed to fetch')),
  });
  const none = { region: 'Z', buildId: 'b1', outline: null };
  expect([...(await fetchRegionOutlines(endpoints, [none])).values()]).toEqual([
    { kind: 'unpublished' },
  ]);
  // With nothing published there is no reason to ask even for a token.
  expect(asked).toEqual([]);

  const bundles = [...'ABCDEF'].map((region) => published(region));
  const fetching = fetchRegionOutlines(endpoints, [...bundles, published('A2', 'x')], { digest });
  await vi.advanceTimersByTimeAsync(10_000);
  // B gets the outline of region A, and C names another build in its header, so both are refused.
  // D and E fail as requests. F and A2 match no key and get a 404, so A2's wrong checksum is never
  // looked at.
  expect([...(await fetching)].map(([region, { kind }]) => region + kind).sort()).toEqual([
    ...['A2unpublished', 'Adrawn', 'Brefused', 'Crefused', 'Dunreadable', 'Eunreadable'],
    'Funpublished',
  ]);
});

it('asks for eight outlines in ten seconds', async () => {
  const { endpoints } = serviceWith({});
  const known: string[] = [];
  const bundles = Array.from({ length: 17 }, (_, i) => published(`r${i}`));
  const fetching = fetchRegionOutlines(endpoints, bundles, {
    onEach: (region) => known.push(region),
  });
  // 17 regions go out as 8, 8 and 1. Each round looks 1 ms into a window, then moves on to its
  // end.
  for (const count of [8, 16, 17]) {
    await vi.advanceTimersByTimeAsync(1);
    expect(known).toHaveLength(count);
    await vi.advanceTimersByTimeAsync(9_999);
  }
  expect((await fetching).size).toBe(17);

  const view = new AbortController();
  const given = fetchRegionOutlines(endpoints, bundles, { signal: view.signal });
  await vi.advanceTimersByTimeAsync(1);
  view.abort();
  // The wait between windows doesn't listen to the signal, so the window has to run out before the
  // call returns with the first 8.
  await vi.advanceTimersByTimeAsync(9_999);
  expect((await given).size, 'nothing more once nobody looks').toBe(8);
});

/** A body that ends with its request. */
const sending =
  (body: ReadableStream) =>
  async (_: unknown, { signal }: RequestInit) =>
    new Response(body.pipeThrough(new TransformStream(), { signal: signal ?? undefined }));

it('waits for a slow line as long as something comes', async () => {
  const taken: number[] = [];
  const drops = new ReadableStream<Uint8Array>({
    start(stream) {
      // The whole takes twice the 30 seconds allowed for silence, but no gap is longer than 20, so
      // the timer is renewed in time.
      for (const second of [20, 40, 60]) {
        setTimeout(() => stream.enqueue(new Uint8Array(1)), second * 1000);
      }
      setTimeout(() => stream.close(), 61_000);
    },
  });
  vi.stubGlobal('fetch', sending(drops));
  const request = { resumeFrom: 0, total: 3, open: async () => {}, sink: async () => {} };
  const done = downloadWithStall('https://p', { ...request, onProgress: (at) => taken.push(at) });
  await vi.advanceTimersByTimeAsync(61_000);
  await done;
  expect(taken).toEqual([1, 2, 3]);
});

it('ends a download of which nothing more comes, and writes nothing that belongs elsewhere', async () => {
  const request = {
    resumeFrom: 5,
    total: 9,
    open: vi.fn(async () => {}),
    sink: async () => {},
    onProgress: () => {},
  };
  vi.stubGlobal('fetch', sending(new ReadableStream()));
  const whole = { ...request, resumeFrom: 0 };
  const failure = downloadWithStall('https://p', whole).catch((error: unknown) => error);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await failure).toMatchObject({
    name: 'AbortError',
    message: 'no data arrived for 30 seconds',
  });
  // The stalled download did open its target, so that call is forgotten before counting those of
  // the refused answers.
  request.open.mockClear();
  // Byte 5 of 9 is wanted. The answers name no start, start at 4, have the wrong length for a
  // whole file, or give no length; each must be refused before the target is opened.
  const answers: [number, Record<string, string>][] = [
    [206, { 'content-range': 'bytes */9' }],
    [206, { 'content-range': 'bytes 4-8/9' }],
    [200, { 'content-length': '41' }],
    [200, {}],
  ];
  for (const [status, headers] of answers) {
    vi.stubGlobal('fetch', async () => new Response('x', { status, headers }));
    await expect(downloadWithStall('https://p', request)).rejects.toThrow('in the place of');
  }
  expect(request.open).not.toHaveBeenCalled();
});

import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { ReachQuestion, SessionReach } from '../auth/session-reach.ts';
import { TileTokenBroker } from './tile-token-broker.ts';

const LIVE = { kind: 'live', session: { access_token: 'user', user: { id: 'u' } } } as SessionReach;
const TOKEN = { token: 't', expires_at: 5000, build_tag: 'a1' };

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

interface Case {
  answer?: typeof fetch;
  offline?: boolean;
  reach?: SessionReach | ((question: ReachQuestion) => SessionReach);
  functionsUrl?: string | null;
  userId?: string;
}

/** Mints against a broker that always answers the same; waits are skipped. */
async function mint({
  answer = json(TOKEN),
  offline = false,
  reach = LIVE,
  userId = 'u',
  ...rest
}: Case) {
  const send = vi.fn<typeof fetch>(answer);
  const around = {
    functionsUrl: rest.functionsUrl === undefined ? 'https://b.example/functions/v1/' : null,
    anonKey: 'public',
    isOffline: () => offline,
    readSessionReach: async (question: ReachQuestion) =>
      typeof reach === 'function' ? reach(question) : reach,
    isStillHere: (id: string) => id === 'under way',
    fetch: send,
  };
  const startedAt = Date.now();
  const broker = new TileTokenBroker(around);
  const outcome = broker.mintTileTokenWithRetry({ userId, region: 'NOAA_ENC' }).then(
    (token) => token,
    ({ code, message, status }) => ({ code, message, status }),
  );
  await vi.runAllTimersAsync();
  return { outcome: await outcome, send, tries: send.mock.calls.length, startedAt };
}

const json =
  (body: unknown, status = 200) =>
  async () =>
    new Response(typeof body === 'string' ? body : JSON.stringify(body), { status });

it('asks the broker as the signed-in user', async () => {
  const { outcome, send } = await mint({
    answer: json({ ...TOKEN, build_tags: { ZAVO_LAND: 'b2', ZAVO_BASE: '', 'bad-id': 'x' } }),
  });
  expect(outcome).toEqual({
    token: 't',
    expiresAt: 5000,
    buildTag: 'a1',
    buildTags: { NOAA_ENC: 'a1', ZAVO_LAND: 'b2' },
    region: 'NOAA_ENC',
  });
  const [url, init] = send.mock.calls[0]!;
  expect(url).toBe('https://b.example/functions/v1/mint-mirl-tile-token');
  expect(init).toMatchObject({
    method: 'POST',
    body: '{"region":"NOAA_ENC"}',
    headers: { apikey: 'public', Authorization: 'Bearer user' },
  });
});

it('renews a session that the broker takes for expired, and asks once more', async () => {
  const renewed = {
    kind: 'live',
    session: { access_token: 'renewed', user: { id: 'u' } },
  } as SessionReach;
  const { outcome, send } = await mint({
    reach: ({ refused }) => (refused === 'user' ? renewed : LIVE),
    answer: (_url, init) =>
      new Headers(init?.headers).get('authorization') === 'Bearer renewed'
        ? json(TOKEN)()
        : json({ error: 'invalid_session' }, 401)(),
  });
  expect(outcome).toMatchObject({ token: 't' });
  expect(send).toHaveBeenCalledTimes(2);
});

const OFFLINE = 'This device has no network connection.';
const UNREACHABLE = 'The DUDAriva session could not be refreshed without a network.';
const SIGN_IN = 'Sign in to DUDAriva to view charts.';
const MALFORMED = 'The broker returned a malformed body';

it.each<[string, Case, { tries: number; code: string; message: string; status?: number }]>([
  [
    'no backend',
    { functionsUrl: null },
    {
      tries: 0,
      code: 'unexpected_response',
      message: 'The DUDAriva project is not configured in this build.',
    },
  ],
  ['an offline device', { offline: true }, { tries: 0, code: 'network_error', message: OFFLINE }],
  [
    'a session out of reach',
    { reach: { kind: 'unreachable', user: { id: 'u' } } },
    { tries: 0, code: 'network_error', message: UNREACHABLE },
  ],
  [
    'nobody signed in',
    { reach: { kind: 'none' } },
    { tries: 0, code: 'missing_auth', message: SIGN_IN, status: 401 },
  ],
  [
    'a sign-in that has ended elsewhere',
    { reach: { kind: 'none' }, userId: 'under way' },
    { tries: 0, code: 'network_error', message: UNREACHABLE },
  ],
  [
    'somebody else signed in',
    { userId: 'another' },
    { tries: 0, code: 'missing_auth', message: SIGN_IN, status: 401 },
  ],
  [
    'a refused session',
    { answer: json({ error: 'invalid_session' }, 401) },
    { tries: 1, code: 'missing_auth', message: SIGN_IN, status: 401 },
  ],
  [
    'a used-up quota',
    { answer: json({ error: 'upstream_quota_exceeded' }, 429) },
    {
      tries: 1,
      code: 'tile_quota_exceeded',
      message: "DUDAriva's monthly chart quota is exhausted.",
      status: 429,
    },
  ],
  [
    'a refusal without words',
    { answer: json('', 403) },
    { tries: 1, code: 'unexpected_response', message: 'Broker HTTP 403', status: 403 },
  ],
  [
    'an unknown 401',
    { answer: json('<html>', 401) },
    { tries: 1, code: 'missing_auth', message: 'Not signed in.', status: 401 },
  ],
  [
    'a broker in trouble',
    { answer: json({ error: 'no idea' }, 503) },
    { tries: 3, code: 'network_error', message: 'Broker HTTP 503', status: 503 },
  ],
  [
    'a time given as text',
    { answer: json({ ...TOKEN, expires_at: '5000' }) },
    { tries: 1, code: 'unexpected_response', message: MALFORMED, status: 200 },
  ],
  [
    'a broken connection',
    { answer: () => Promise.reject(new TypeError('Failed to fetch')) },
    { tries: 3, code: 'network_error', message: 'Failed to fetch' },
  ],
  [
    'a login page in its place',
    { answer: async () => new Response('<!doctype html><title>Marina WiFi</title>') },
    { tries: 3, code: 'network_error', message: 'A login page of this network answered' },
  ],
  [
    'a token cut off on its way',
    { answer: cutOff },
    { tries: 3, code: 'network_error', message: 'network error' },
  ],
])('%s', async (_name, given, { tries, ...failure }) => {
  const minted = await mint(given);
  expect(minted.outcome).toEqual({ status: undefined, ...failure });
  expect(minted.tries).toBe(tries);
});

it('gives up a broker that is silent for ten seconds', async () => {
  const silent: typeof fetch = (_url, init) =>
    new Promise((_resolve, reject) => {
      init?.signal?.addEventListener('abort', () => reject(init.signal?.reason));
    });
  const { outcome, startedAt } = await mint({ answer: silent as () => Promise<Response> });
  expect(outcome).toMatchObject({
    code: 'network_error',
    message: 'mint-mirl-tile-token timed out after 10000 ms',
  });
  expect(Date.now() - startedAt).toBe(3 * 10_000 + 500 + 1_500);
});

async function cutOff(): Promise<Response> {
  const body = new ReadableStream({
    pull: (stream) => stream.error(new TypeError('network error')),
  });
  return new Response(body);
}

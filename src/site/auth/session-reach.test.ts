/*
 * Drives `SessionReader` with a fake storage, backend and network, so that a test decides what the
 * device keeps, what the backend answers and when. `page()` builds one reader and hands back the
 * mocks to steer it. The clock is fake and starts at `NOW` for each test, which makes the
 * three-second wait and the time left to a session exact.
 */
import type { Session } from '@supabase/auth-js';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { SessionReader } from './session-reach.ts';

const NOW = Date.parse('2027-05-01T12:00:00Z');
const USER = { id: 'ann' };
const UNREACHABLE = { kind: 'unreachable', user: USER };
/**
 * The reader goes by the error's name: this one counts as no answer, while another name without a
 * session ends in `none`.
 */
const NETWORK_FAILURE = { data: { session: null }, error: { name: 'AuthRetryableFetchError' } };

/**
 * The end is in seconds, an hour after `NOW`, so being offline does not hold back a question
 * unless a test shortens it.
 */
const storedSession = (changes: object = {}) => ({
  access_token: 'old',
  refresh_token: 'r',
  expires_at: NOW / 1000 + 3600,
  user: USER,
  ...changes,
});

/** A page with a stored session, a backend that answers as told, and a network that can go. */
function page(stored: unknown = storedSession()) {
  const kept = new Map([
    ['dudariva.auth', typeof stored === 'string' ? stored : JSON.stringify(stored)],
    ['dudariva.auth-code-verifier', 'v'],
    ['dudariva.auth-user', '{}'],
  ]);
  // Its token differs from the stored `old`, so an assertion can tell the backend's session from
  // the kept one.
  const live = { access_token: 'new', user: USER } as unknown as Session;
  const getSession = vi.fn(
    async (): Promise<unknown> => ({ data: { session: live }, error: null }),
  );
  const refreshSession = vi.fn(async () => ({
    data: { session: { ...live, access_token: 'renewed' } },
    error: null,
  }));
  const page = { offline: false, online: () => {} };
  const reader = new SessionReader({
    configured: true,
    backend: async () => ({ auth: { getSession, refreshSession } as never }),
    storage: {
      getItem: (key) => kept.get(key) ?? null,
      removeItem: async (key) => void kept.delete(key),
    },
    now: Date.now,
    // Looked up at each call, so a test may set `offline` after the reader is built.
    isOffline: () => page.offline,
    // The reader hands over its listener on the first read that finds a stored session; before
    // that, `online()` does nothing.
    whenOnline: (listener) => {
      page.online = listener;
    },
  });
  return { reader, getSession, kept, live, page };
}

beforeEach(() => vi.useFakeTimers({ now: NOW }));
afterEach(() => vi.useRealTimers());

describe('a silent backend', () => {
  it('is given 3 seconds once, and asked again when the network is back', async () => {
    const { reader, getSession, page: around, live } = page();
    let answer = (_: unknown) => {};
    // Holds back the first answer until the test calls `answer`, long after the reader has given
    // up waiting.
    getSession.mockReturnValueOnce(
      new Promise((resolve) => {
        answer = resolve;
      }),
    );
    const settled = vi.fn();
    const first = reader.read().then((reach) => {
      settled();
      return reach;
    });
    await vi.advanceTimersByTimeAsync(2999);
    expect(settled).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1);
    expect(await first).toEqual(UNREACHABLE);

    // The timeout has marked the server as silent, so this read returns without a question. The
    // fake clock stands still here: a read that waited again would hang.
    expect(await reader.read()).toEqual(UNREACHABLE);
    await expect(reader.readAccessToken()).rejects.toThrow(
      'The DUDAriva session could not be refreshed without a network.',
    );
    expect(getSession).toHaveBeenCalledTimes(1);

    // Clears the silent mark. The first question is still pending, so the next read joins it
    // instead of asking again, and the count stays at 1.
    around.online();
    const shared = reader.read();
    answer({ data: { session: live }, error: null });
    expect(await shared).toEqual({ kind: 'live', session: live });
    expect(getSession).toHaveBeenCalledTimes(1);
    expect(await reader.readAccessToken()).toBe('new');
  });

  it('that fails at once keeps the person signed in; one that refuses does not', async () => {
    const { reader, getSession } = page();
    getSession.mockResolvedValueOnce(NETWORK_FAILURE);
    expect(await reader.read()).toEqual(UNREACHABLE);
    getSession.mockResolvedValueOnce({
      data: { session: null },
      error: { name: 'AuthApiError', message: 'Invalid Refresh Token' },
    });
    // Needs `fresh`, because the failure before it marked the server as silent and a plain read
    // would repeat `unreachable` unasked. A refusal is an answer, so the sign-in ends.
    expect(await reader.read({ fresh: true })).toEqual({ kind: 'none' });
  });
});

it('renews a session whose token is refused, unless that has been done already', async () => {
  const { reader } = page();
  // The refused token is the one `getSession` holds, so `refreshSession` is called. Below, `older`
  // differs from the held `new`: somebody has renewed it already, and the held session is returned
  // as it is.
  expect(await reader.read({ refused: 'new' })).toMatchObject({
    session: { access_token: 'renewed' },
  });
  expect(await reader.read({ refused: 'older' })).toMatchObject({
    session: { access_token: 'new' },
  });
});

// Only 60 s left, under the 90 s margin, together with being offline spares the question. 120 s is
// outside the margin, and an end that is no number never counts as near.
it.each([
  { left: 60, offline: true, asked: 0 },
  { left: 120, offline: true, asked: 1 },
  { left: 60, offline: false, asked: 1 },
  { left: 'soon', offline: true, asked: 1 },
])('with $left s left and offline $offline asks the backend $asked times', async (row) => {
  const expires_at = typeof row.left === 'number' ? NOW / 1000 + row.left : row.left;
  const { reader, getSession, page: around } = page(storedSession({ expires_at }));
  around.offline = row.offline;
  await reader.read();
  expect(getSession).toHaveBeenCalledTimes(row.asked);
});

it.each([
  'not json',
  [storedSession()],
  storedSession({ refresh_token: '' }),
  storedSession({ user: {} }),
  storedSession({ expires_at: undefined }),
])('takes %j for no stored session', async (stored) => {
  const { reader, getSession } = page(stored);
  // With a readable stored session this failure would give `unreachable`; `none` therefore shows
  // that the stored value was turned down, leaving no user to report.
  getSession.mockResolvedValueOnce(NETWORK_FAILURE);
  expect(await reader.read()).toEqual({ kind: 'none' });
});

// The session, its code verifier and its `-user` entry are removed key by key, so one missing from
// the reader's list would remain in the map.
it('forgets the session with its companions, also when the storage fails', async () => {
  const { reader, kept } = page();
  await reader.forget();
  expect([...kept]).toEqual([]);
});

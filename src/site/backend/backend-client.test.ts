/*
 * Runs `configureBackend` with a stubbed `fetch` and storage in memory, and watches how the real
 * auth and table clients take late, refusing or misleading answers. A test that needs a signed-in
 * person puts the session under `dudariva.auth` before it builds the client, which finds it there.
 * Fake timers stand in for waits, renewals and retries. The session tests end by stopping the
 * automatic refresh, and the shared cleanup then restores mocks, globals and clock.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { createIdbKeyValue } from '../storage/idb-key-value.ts';
import { configureBackend } from './backend-client.ts';
import { createMirroredStorage } from './session-storage.ts';

const storage = createMirroredStorage(null, createIdbKeyValue(undefined));
/**
 * Shaped like a JWT, of which only the middle part is decoded when the role is checked; the outer
 * parts are fillers.
 */
const keyOf = (claims: object) =>
  `h.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.s`;

function storageWith(session: object) {
  const kept = new Map([['dudariva.auth', JSON.stringify(session)]]);
  const local = {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => void kept.set(key, value),
    removeItem: (key: string) => void kept.delete(key),
  };
  return createMirroredStorage(local, createIdbKeyValue(undefined));
}

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

it('gives a build with both settings a client and one slash in every base', () => {
  const key = keyOf({ role: 'anon' });
  const backend = configureBackend('https://b.example//', key, storage);
  expect(backend).toMatchObject({
    mirlAuthConfigured: true,
    mirlRestUrl: 'https://b.example/rest/v1/',
    mirlFunctionsUrl: 'https://b.example/functions/v1/',
    mirlAnonKey: key,
  });
  expect(backend.mirlClient).not.toBeNull();
});

it('refuses a key that opens the whole backend, and says which setting holds it', () => {
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {});
  // The claims are chosen so that their text holds "-" and "_", which plain base64 does not know.
  const key = keyOf({ role: 'service_role', x: '~~~???>>>ÿÿÿ' });
  // Guards the test itself: without both characters in the key, it would pass even if their
  // translation to plain base64 were lost.
  expect(key).toMatch(/-.*_|_.*-/);
  // The addresses depend only on both settings being filled, so they stay while the client and the
  // key are withheld.
  expect(configureBackend('https://b.example', key, storage)).toMatchObject({
    mirlAuthConfigured: true,
    mirlRestUrl: 'https://b.example/rest/v1/',
    mirlClient: null,
    mirlAnonKey: null,
  });
  expect(complaint).toHaveBeenCalledWith(
    '[mirl-auth] MIRL_SUPABASE_ANON_KEY is a service_role key. Refusing to build a client. Use the anon/publishable key.',
  );
});

it('is quietly absent from a build without settings', () => {
  const complaint = vi.spyOn(console, 'error');
  // The values come in the order in which the result is built: the flag first, then the four that
  // are null.
  expect(Object.values(configureBackend('https://b.example', '', storage))).toEqual([
    false,
    null,
    null,
    null,
    null,
  ]);
  expect(complaint).not.toHaveBeenCalled();
});

it('takes the login page of a network for no answer', async () => {
  const headers = { 'content-type': 'text/html; charset=utf-8' };
  // The status is 200, so only the content type gives the page away. The client's `fetch` then
  // throws, which the table client reports as status 0 with the error's message.
  vi.stubGlobal('fetch', async () => new Response('<!doctype html>', { headers }));
  const local = { getItem: () => null, setItem() {}, removeItem() {} };
  const own = createMirroredStorage(local, createIdbKeyValue(undefined));
  const { mirlClient } = configureBackend('https://b.example', keyOf({ role: 'anon' }), own);
  const { error, status } = await mirlClient!.from('profiles').upsert({ id: 'a' });
  expect([status, error?.message]).toEqual([0, expect.stringContaining('login page')]);
});

it('renews a session once, however fast the clock of the device is', async () => {
  const serverNow = Date.parse('2027-05-01T12:00:00Z') / 1000;
  const session = {
    access_token: 'a',
    refresh_token: 'r',
    token_type: 'bearer',
    user: { id: 'a' },
  };
  // The end is right by the server's clock. The client is given this answer without `expires_at`,
  // and reckons the end from its own clock and `expires_in`.
  const renewed = { ...session, expires_in: 3600, expires_at: serverNow + 3600 };
  const server = vi.fn(async () => Response.json(renewed));
  vi.stubGlobal('fetch', server);
  // Two hours fast, the device sees a session that ended an hour ago, so the first question renews
  // it. Had the server's end been kept, the renewed one would look expired too, and every question
  // would renew again.
  vi.useFakeTimers({ now: (serverNow + 2 * 3600) * 1000 });
  const own = storageWith(renewed);
  const { mirlClient } = configureBackend('https://b.example', keyOf({ role: 'anon' }), own);
  const tokenAfter = async (minutes: number) => {
    await vi.advanceTimersByTimeAsync(minutes * 60_000);
    return (await mirlClient?.auth.getSession())?.data.session?.access_token;
  };
  // After 50 of the 60 minutes the session still holds, so the server has been asked once.
  expect([await tokenAfter(0), await tokenAfter(50)]).toEqual(['a', 'a']);
  expect(server).toHaveBeenCalledTimes(1);
  // This brings the total to 60 minutes, the full length of the session, and a second renewal is
  // due.
  await tokenAfter(10);
  expect(server).toHaveBeenCalledTimes(2);
  await mirlClient?.auth.stopAutoRefresh();
});

// The first two answers are turned into a 503, which the client takes for a dead line and keeps
// the session. The 400 in JSON reaches it unchanged, as a verdict on the refresh token, and the
// session is removed.
it.each([
  { answers: 'its limit for one line', status: 429, type: 'application/json', isKept: true },
  { answers: "a harbour's login page", status: 403, type: 'text/html', isKept: true },
  { answers: 'no', status: 400, type: 'application/json', isKept: false },
])('ends a sign-in only when the service refuses it: $answers', async (given) => {
  vi.useFakeTimers();
  const headers = { 'content-type': given.type };
  vi.stubGlobal('fetch', async () => new Response('{}', { status: given.status, headers }));
  // An end one second into 1970 is long past, so asking for the session forces a renewal.
  const session = { access_token: 'a', refresh_token: 'r', expires_at: 1, user: { id: 'a' } };
  const own = storageWith(session);
  const { mirlClient } = configureBackend('https://b.example', keyOf({ role: 'anon' }), own);
  const asked = mirlClient!.auth.getSession();
  // The client repeats a renewal that met a dead line, with growing pauses; a minute of fake time
  // lets it give up.
  await vi.advanceTimersByTimeAsync(60_000);
  // Null in all three cases, so only the stored text tells a kept sign-in from an ended one.
  expect((await asked).data.session).toBeNull();
  expect((await own.getItem('dudariva.auth')) !== null).toBe(given.isKept);
  await mirlClient!.auth.stopAutoRefresh();
});

it('never signs somebody out by the late answer to an earlier sign-out', async () => {
  vi.useFakeTimers();
  const sessionOf = (id: string) => {
    const end = Date.now() / 1000 + 3600;
    return { access_token: id, refresh_token: id, expires_at: end, user: { id } };
  };
  let answer = (_: Response) => {};
  vi.stubGlobal(
    'fetch',
    () =>
      new Promise<Response>((resolve) => {
        answer = resolve;
      }),
  );
  const own = storageWith(sessionOf('ann'));
  const { mirlClient } = configureBackend('https://b.example', keyOf({ role: 'anon' }), own);
  const leaving = mirlClient!.auth.signOut({ scope: 'local' });
  // Longer than the 2.5 s allowed for a sign-out: by now the client has been given a 503 in place
  // of the pending answer.
  await vi.advanceTimersByTimeAsync(3_000);
  // Ben signs in on the same device while the server still owes its answer about Ann.
  await own.setItem('dudariva.auth', JSON.stringify(sessionOf('ben')));
  // Comes after the wait was settled, so the client never sees this 204 and does not clear the
  // storage that now holds Ben's session.
  answer(new Response(null, { status: 204 }));
  expect((await leaving).error).not.toBeNull();
  expect((await mirlClient!.auth.getSession()).data.session?.user.id).toBe('ben');
  await mirlClient!.auth.stopAutoRefresh();
});

/*
 * Runs the whole backend once and talks to it as its users do: through the client library, by
 * following the links in its letters, and with plain requests where the client would not send what
 * is needed. The tests share that one backend, so they keep apart by using addresses of their own.
 * Time is moved instead of waited for, which lets limits of seconds and of a day be checked alike.
 */
import { randomUUID } from 'node:crypto';
import { get } from 'node:http';
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';
import { verifyPass } from '../../desktop/src/host-mode/pairing/device-pass.ts';
import { testPhone } from '../../desktop/src/host-mode/phone.fixture.ts';
import { DevicePasses } from './device-passes.ts';
import { linksInNewestMail } from './index.ts';
import { codeBehind, follow, PASSWORD, SITE, startTrial, TILE_TOKENS } from './trial.ts';

let trial: Awaited<ReturnType<typeof startTrial>>;
beforeAll(async () => {
  trial = await startTrial();
});
afterAll(() => trial.end());
// Each call of later adds to the clock as it already stands, so without this one test's hours
// would carry over into the next.
afterEach(() => vi.useRealTimers());

/** Moves the clock of this process, and with it that of the backend and its database. */
const later = (seconds: number) => vi.setSystemTime(Date.now() + seconds * 1000);

const api = (path: string, body: unknown, headers: Record<string, string> = {}) =>
  fetch(`${trial.url}${path}`, {
    method: 'POST',
    headers: { apikey: trial.anonKey, ...headers },
    body: JSON.stringify(body),
  });

it('opens an account only through the link of its letter', async () => {
  const { auth } = trial.client();
  const email = 'Ann@Example.com';
  const emailRedirectTo = `${SITE}/auth/callback`;
  const options = { emailRedirectTo, data: { full_name: 'Ann Bea' } };
  const signedUp = await auth.signUp({ email, password: PASSWORD, options });
  // No error, but no session either: signing up alone lets nobody in.
  expect(signedUp).toMatchObject({ error: null, data: { session: null } });
  expect(trial.log.at(-1)).toMatch(/^mail: .*ann@example\.com\.txt$/);
  const again = () => auth.signUp({ email, password: PASSWORD, options: { emailRedirectTo } });
  // A second may tick over between the two calls, so 50 to 60 are accepted as the remaining wait.
  expect((await again()).error).toMatchObject({
    status: 429,
    code: 'over_email_send_rate_limit',
    message: expect.stringMatching(/^For security purposes, .* after (60|5\d) seconds\.$/),
  });
  // One second past the limit of a minute.
  later(61);
  // Whoever asks for the letter again needn't say their name again.
  expect((await again()).error).toBeNull();
  // The right password doesn't help before the address is confirmed.
  const early = await auth.signInWithPassword({ email, password: PASSWORD });
  expect(early.error?.code).toBe('email_not_confirmed');

  const [link] = await linksInNewestMail(trial.dataDir, email);
  const page = await follow(link!);
  expect(page.origin + page.pathname).toBe(`${SITE}/auth/callback`);
  // Must be the client that signed up, because it holds the verifier to the challenge it sent.
  const { data } = await auth.exchangeCodeForSession(page.searchParams.get('code')!);
  // The name survives the second request, which carried no data.
  expect(data.user?.user_metadata).toEqual({ full_name: 'Ann Bea' });
  expect((await auth.getUser()).data.user?.email).toBe('ann@example.com');

  // Following the link spent it.
  const twice = await follow(link!);
  expect(twice.searchParams.get('error_code')).toBe('otp_expired');
  const wrong = await auth.signInWithPassword({ email, password: 'sea-room 8' });
  expect(wrong.error).toMatchObject({ status: 400, code: 'invalid_credentials' });
  expect((await auth.signInWithPassword({ email, password: PASSWORD })).error).toBeNull();
  // A second sign-up looks like the first, sends nothing and changes nothing.
  const letters = trial.log.length;
  // Comes with another password, and the address belongs to a confirmed account by now.
  const second = await auth.signUp({ email, password: 'stranger' });
  expect(second).toMatchObject({ error: null, data: { user: { email: 'ann@example.com' } } });
  expect(trial.log).toHaveLength(letters);
});

it('confirms the password of the link, not of whoever signed up last', async () => {
  const email = 'owner@example.com';
  await trial.client().auth.signUp({ email, password: PASSWORD });
  // The letter holds two links; the second carries a token_hash that works without the browser
  // that signed up. It has to be read before the next sign-up sends a newer letter.
  const [, anywhere] = await linksInNewestMail(trial.dataDir, email);
  later(61);
  await trial.client().auth.signUp({ email, password: 'stranger' });
  const token_hash = new URL(anywhere!).searchParams.get('token_hash')!;
  // A fresh client, which never signed up and holds no verifier.
  const { auth } = trial.client();
  expect((await auth.verifyOtp({ token_hash, type: 'email' })).data.session).toBeTruthy();
  expect((await auth.verifyOtp({ token_hash, type: 'email' })).error?.code).toBe('otp_expired');
  // The later sign-up must not have slipped its password into the account that the first letter
  // confirms.
  expect((await auth.signInWithPassword({ email, password: 'stranger' })).error).toBeTruthy();
  expect((await auth.signInWithPassword({ email, password: PASSWORD })).error).toBeNull();
});

it('resets a forgotten password and puts the other devices out', async () => {
  const email = 'forgetful@example.com';
  // A second device, signed in before the reset.
  const elsewhere = await trial.member(email);
  const { auth } = trial.client();
  const redirectTo = `${SITE}/reset-password`;
  expect((await auth.resetPasswordForEmail(email, { redirectTo })).error).toBeNull();
  // An unknown address gets the same answer as a known one, and only the absence of a letter shows
  // the difference.
  expect((await trial.client().auth.resetPasswordForEmail('nobody@example.com')).error).toBeNull();
  expect(await linksInNewestMail(trial.dataDir, 'nobody@example.com')).toEqual([]);
  const page = await follow((await linksInNewestMail(trial.dataDir, email))[0]!);
  expect(page.href).toContain(redirectTo);
  const { data } = await auth.exchangeCodeForSession(page.searchParams.get('code')!);
  expect(data).toMatchObject({ redirectType: 'recovery' });

  // The two refusals come first and must leave the password as it was, or the change after them
  // would prove nothing.
  expect((await auth.updateUser({ password: 'short' })).error?.code).toBe('weak_password');
  expect((await auth.updateUser({ password: PASSWORD })).error?.code).toBe('same_password');
  expect((await auth.updateUser({ password: 'new sea-room' })).error).toBeNull();
  // The other device's session is gone, while the one that changed the password goes on.
  expect((await elsewhere.auth.refreshSession()).error).toBeTruthy();
  expect((await auth.refreshSession()).error).toBeNull();
  expect((await auth.signInWithPassword({ email, password: PASSWORD })).error).toBeTruthy();
});

it('takes a refresh token again for a moment, and as a theft later', async () => {
  const { auth } = await trial.member('robbed@example.com');
  // Gives back either the error code or the next token, so that one comparison covers both
  // outcomes.
  const refresh = async (refresh_token: string) => {
    const answer = await api('/auth/v1/token?grant_type=refresh_token', { refresh_token });
    const { code, refresh_token: next } = (await answer.json()) as Record<string, string>;
    return code ?? next!;
  };
  const first = (await auth.getSession()).data.session!.refresh_token;
  const second = await refresh(first);
  // Far beyond the ten seconds, so only the unused successor can explain the answer below.
  later(600);
  // Its answer may have been lost: nobody has used the successor.
  expect(await refresh(first)).toBe(second);
  // Spends the second token, and its ten seconds start here.
  const third = await refresh(second);
  // Two tabs of one device may come with the same token at once.
  later(5);
  // The third token is still unused and has the second as parent, so it is handed out again.
  expect(await refresh(second)).toBe(third);
  // Now the successor is spent too, and from here only the ten seconds protect the second token.
  await refresh(third);
  // Five seconds after its first use the second token gets one more child, which is spent at once.
  // No unused token has the second as its parent any longer.
  await refresh(await refresh(second));
  // Sixteen seconds now lie between the first use of the second token and its next one.
  later(11);
  expect(await refresh(second)).toBe('refresh_token_already_used');
  // The session was deleted with the theft, so even a token that was properly handed out is
  // unknown.
  expect(await refresh(third)).toBe('refresh_token_not_found');
  // The access token hasn't run out, but bearer no longer finds its session.
  expect((await auth.getUser()).error).toBeTruthy();
});

it('hands out nothing that lasts for ever', async () => {
  const email = 'patient@example.com';
  const { auth } = await trial.member(email);
  const { access_token } = (await auth.getSession()).data.session!;
  const readProfile = async () => {
    const headers = { apikey: trial.anonKey, authorization: `Bearer ${access_token}` };
    return (await fetch(`${trial.url}/rest/v1/profiles`, { headers })).status;
  };
  // All letters and the code are made at the start, so every limit below counts from nearly the
  // same moment.
  await auth.resetPasswordForEmail(email);
  const [reset] = await linksInNewestMail(trial.dataDir, email);
  const newcomer = trial.client().auth;
  const signUp = async (address: string) => {
    await newcomer.signUp({ email: address, password: PASSWORD });
    return (await linksInNewestMail(trial.dataDir, address))[0]!;
  };
  // Two letters, because a link works once and each is to be opened at a different age.
  const [tonight, nextWeek] = [
    await signUp('tonight@example.com'),
    await signUp('late@example.com'),
  ];
  // This link is followed right away, and only the exchange of its code comes too late.
  const code = await codeBehind(await signUp('slow@example.com'));

  // After 301 seconds the code is gone, while the access token still opens the profile.
  later(301);
  const exchanged = await newcomer.exchangeCodeForSession(code);
  expect(exchanged.error?.code).toBe('flow_state_not_found');
  expect(await readProfile()).toBe(200);
  // In all 3,901 seconds have passed: more than the hour of the access token, and too much for the
  // reset link.
  later(3600);
  expect(await readProfile()).toBe(401);
  expect((await follow(reset!)).searchParams.get('error_code')).toBe('otp_expired');
  // A letter of sign-up may lie for a day.
  later(20 * 3600);
  // About 21 hours old, and still good.
  expect((await follow(tonight)).searchParams.get('error_code')).toBeNull();
  // Brings the age to about 25 hours, just past the day.
  later(4 * 3600);
  expect((await follow(nextWeek)).searchParams.get('error_code')).toBe('otp_expired');
});

it('signs out this device and leaves the others', async () => {
  const email = 'two-devices@example.com';
  const phone = (await trial.member(email)).auth;
  const { auth } = trial.client();
  await auth.signInWithPassword({ email, password: PASSWORD });
  // Kept aside before signing out, since the client forgets it then.
  const old = (await auth.getSession()).data.session!.access_token;
  expect((await auth.signOut({ scope: 'local' })).error).toBeNull();
  // The token itself has not expired; it fails because its session is closed.
  expect((await trial.client().auth.getUser(old)).data.user).toBeNull();
  expect((await phone.refreshSession()).error).toBeNull();
});

it('signs in with a provider, on the web and over the loopback address', async () => {
  const { auth } = trial.client();
  const email = 'pat@example.com';
  // Plays the person at the page where an account is chosen: the parameters of the sign-in address
  // go back as form fields, together with the choice made.
  const choose = async (redirectTo: string, choice: Record<string, string>) => {
    const { data } = await auth.signInWithOAuth({ provider: 'google', options: { redirectTo } });
    const form = new URLSearchParams(new URL(data.url!).search);
    for (const [name, value] of Object.entries(choice)) form.set(name, value);
    return follow(`${trial.url}/auth/v1/callback`, { method: 'POST', body: form });
  };
  const loopback = 'http://127.0.0.1:53111/auth/callback';
  const page = await choose(loopback, { email, name: 'Pat "<b>" Doe' });
  // Only the part before the query is compared, as the code is added behind it.
  expect(page.href.split('?')[0]).toBe(loopback);
  const { data } = await auth.exchangeCodeForSession(page.searchParams.get('code')!);
  expect(data.user).toMatchObject({ email, user_metadata: { full_name: 'Pat "<b>" Doe' } });

  const start = await auth.signInWithOAuth({ provider: 'google' });
  // The name chosen above is offered again, with its quotes and angle brackets escaped so that
  // they can't become markup.
  expect(await (await fetch(start.data.url!)).text()).toContain('Pat &#34;&#60;b&#62;&#34; Doe');
  // A known person is sent as address and name in one field, parted by the first space.
  const back = await choose(`${SITE}/auth/callback`, { known: `${email} Pat Doe` });
  const again = await auth.exchangeCodeForSession(back.searchParams.get('code')!);
  // Same address, same account, though the name differs this time.
  expect(again.data.user?.id).toBe(data.user?.id);
  // Refusing leads back to the page too, with an error in place of a code.
  expect((await choose(loopback, { cancel: '1' })).searchParams.get('error')).toBe('access_denied');
  // The code is worth nothing without the verifier of the page that asked.
  const stolen = await choose(`${SITE}/auth/callback`, { email, name: 'Pat' });
  const thief = { auth_code: stolen.searchParams.get('code'), code_verifier: 'guessed' };
  expect((await api('/auth/v1/token?grant_type=pkce', thief)).status).toBe(400);
});

// Near misses of an allowed address, among others. What stands before an @ is only user
// information, so the second leads to evil.example although it begins with SITE, and 0x08080808 is
// the host 8.8.8.8.
it.each([
  'https://evil.example/auth/callback',
  `${SITE}@evil.example/`,
  `${SITE}.evil.example/`,
  'http://127.0.0.1:5000/other',
  'http://127.0.0.1.evil.example:80/auth/callback',
  'http://127.0.0.1:x@0x08080808/auth/callback?state=a',
  'http://dudariva.localhost/auth/callback',
  'javascript:alert(1)',
])('never sends a code to %s', async (redirectTo) => {
  // Each row needs an address of its own, or the second sign-up would meet the limit on letters.
  const email = `${randomUUID()}@example.com`;
  const { auth } = trial.client();
  await auth.signUp({ email, password: PASSWORD, options: { emailRedirectTo: redirectTo } });
  const [link] = await linksInNewestMail(trial.dataDir, email);
  const forged = new URL(link!);
  // The target is tried twice: in the sign-up, and written into the finished link.
  forged.searchParams.set('redirect_to', redirectTo);
  const page = await follow(forged.href);
  // The link still works, but it ends at the site itself.
  expect(page.origin).toBe(SITE);
  expect(page.searchParams.get('code')).toBeTruthy();
});

it('mints tokens for tiles and for packs, for members only', async () => {
  const member = await trial.member('navigator@example.com');
  const mint = (body: object) => member.functions.invoke('mint-mirl-tile-token', { body });
  const { data } = await mint({});
  const build_tags = { NOAA_ENC: 'enc-1', ZAVO_LAND: 'land-1' };
  expect(data).toMatchObject({ region: 'NOAA_ENC', build_tag: 'enc-1', build_tags });
  const { id } = (await member.auth.getUser()).data.user!;
  expect(TILE_TOKENS.open(data.token)).toMatchObject({ region: 'NOAA_ENC', userId: id });
  // Tile tokens last 900 seconds; the minute of tolerance is for the time the calls take.
  expect(Math.abs(data.expires_at - Date.now() / 1000 - 900)).toBeLessThan(60);
  // A plain object answers to __proto__ without having it as a key, so a careless lookup would
  // take it for a region.
  expect((await mint({ region: '__proto__' })).error.context.status).toBe(404);
  await api('/__control/token-life', { tileSeconds: 5 });
  // With 5 seconds instead of 900 the new end lies about 895 earlier, and 800 leaves room for slow
  // calls.
  expect((await mint({})).data.expires_at).toBeLessThan(data.expires_at - 800);

  const offline = await member.functions.invoke('mint-mirl-offline-token', {
    body: { regions: ['A', 'B'], device_id: 'd' },
  });
  expect(offline.data).toEqual({ token: 'may take A,B' });

  const { jkt } = testPhone();
  const phone = await member.functions.invoke('mint-mirl-device-pass', { body: { jkt } });
  // The pass is checked as the desktop does it, with the public keys from the backend's folder,
  // and must name both the member and the phone's key.
  const keys = JSON.parse(DevicePasses.fromFolder(trial.dataDir).publicKeys);
  const verdict = verifyPass(phone.data.pass, keys, Date.now() / 1000);
  expect(verdict).toMatchObject({ ok: true, claims: { sub: id, cnf: { jkt } } });

  const refused = async (headers: Record<string, string>) => {
    const answer = await api('/functions/v1/mint-mirl-tile-token', {}, headers);
    return [answer.status, await answer.json()];
  };
  // No token, an unreadable one and the anon key are told apart, each by its own error.
  expect(await refused({})).toEqual([401, { error: 'missing_session' }]);
  expect(await refused({ authorization: 'Bearer a.b.c' })).toEqual([
    401,
    { error: 'invalid_session' },
  ]);
  const anon = { authorization: `Bearer ${trial.anonKey}` };
  expect(await refused(anon)).toEqual([401, { error: 'anonymous_session' }]);
});

it('refuses what it cannot keep, and what would lock an account out', async () => {
  const member = await trial.member('chatty@example.com');
  const tell = async (about: string) =>
    (await member.auth.updateUser({ data: { about } })).error?.status;
  // Postgres can't store a NUL character in text, and 5,000 bytes are over the limit of 4,000.
  expect([await tell('a\0b'), await tell('x'.repeat(5_000))]).toEqual([400, 400]);
  expect(await tell('x'.repeat(3_000))).toBeUndefined();
  // Would fit alone, but the 3,000 characters stored under about count as well.
  const more = await member.auth.updateUser({ data: { more: 'x'.repeat(3_000) } });
  expect(more.error?.status).toBe(400);
  // After the refusals the token still works, as the data it carries has stayed small enough.
  expect((await member.auth.getUser()).error).toBeNull();
  const signUp = { email: 'a\0@example.com', password: PASSWORD };
  expect((await api('/auth/v1/signup', signUp)).status).toBe(400);
});

it('answers to no other name than its own', async () => {
  const { port } = new URL(trial.url);
  const statusFor = (host: string) =>
    new Promise((resolve) => {
      // The host header is set by hand, so the connection goes to localhost whatever name is
      // claimed.
      const headers = { host, apikey: trial.anonKey };
      get({ host: 'localhost', port, path: '/auth/v1/health', headers }, (answer) => {
        // Lets the unread body drain, so that the connection isn't held open.
        answer.resume();
        resolve(answer.statusCode);
      });
    });
  expect(await statusFor(`127.0.0.1:${port}`)).toBe(200);
  // The name only begins with localhost; 421 says that the request reached a server not meant for
  // it.
  expect(await statusFor(`localhost.evil.example:${port}`)).toBe(421);
});

it('answers pages of the site and the desktop, and no others', async () => {
  const allowed = async (origin: string) => {
    // Asks as a browser does before a request with the apikey header. An origin that isn't allowed
    // gets no allow-origin header, and the browser then blocks the page.
    const headers = { origin, 'access-control-request-headers': 'apikey' };
    const answer = await fetch(`${trial.url}/auth/v1/user`, { method: 'OPTIONS', headers });
    return answer.headers.get('access-control-allow-origin');
  };
  expect(await allowed(SITE)).toBe(SITE);
  expect(await allowed('http://dudariva.localhost')).toBe('http://dudariva.localhost');
  expect(await allowed('https://evil.example')).toBeNull();
  expect(await codeBehind(`${trial.url}/auth/v1/verify?token=x&type=signup`)).toBe('');
});

/*
 * These tests drive the real server over loopback, with HTTPS requests and WebSocket streams, and
 * compare what phones get with what the shared services were told. `host` wires a fresh set of
 * services into a server and hands both back, so a test can publish on one side and read on the
 * other. `pair` makes a paired phone without the network, `ask` sends one request with its token,
 * and `listen` opens its stream and collects the messages. Each server is noted in `running` and
 * closed after its test, even when the test has failed.
 */
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { request as httpsRequest } from 'node:https';
import { text as allOf } from 'node:stream/consumers';
import { connect } from 'node:tls';
import { afterEach, expect, it } from 'vitest';
import { WebSocket } from 'ws';
import { isRecord, parseJson } from '../../../../src/lib/unknown-values.ts';
import { HostCourse } from '../commands/hub-course.ts';
import { HostRecording } from '../commands/hub-recording.ts';
import { b64url, sha256 } from '../hub-encoding.ts';
import { createHubIdentity } from '../hub-identity.ts';
import { HubPairing } from '../pairing/hub-pairing.ts';
import { passIssuer, testPhone } from '../phone.fixture.ts';
import { HostPositionFeed } from '../position/hub-device-gps.ts';
import { HubFixTap } from '../position/hub-fix-tap.ts';
import { type HubServer, startHubServer } from './hub-server.ts';
import { pathMatches } from './path-pattern.ts';
import { ROUTES } from './phone-rights.ts';

/**
 * Stands for the host's account and the owner at once, so a phone that pairs with it becomes
 * captain. `pair()` without an account gives a crew member.
 */
const OWNER = '11111111-2222-4333-8444-555555555555';
/**
 * One identity serves all tests. Port 0 lets the system choose a free port, which the tests then
 * read from `server.bound`.
 */
const identity = createHubIdentity({ now: Date.now(), random: randomBytes, port: 0 });
const running: HubServer[] = [];
// `splice(0)` empties the list while it hands the servers over, so the next test starts with none.
// A test may also have closed its server itself, since closing twice is harmless.
afterEach(() => Promise.all(running.splice(0).map((server) => server.close())));

/**
 * Without options the caller counts as coming from an approved network. `isPeer: false` makes the
 * server drop each connection.
 */
async function host({ isPeer = true } = {}) {
  const tap = new HubFixTap();
  const feed = new HostPositionFeed(tap);
  const course = new HostCourse();
  const recording = new HostRecording({ load: () => null, save: () => {} });
  const { hubId, pin } = identity;
  const pairing = new HubPairing({
    hubId,
    pin,
    jwks: { keys: [passIssuer.jwk] },
    hostAccount: () => OWNER,
    owner: () => OWNER,
  });
  // The server and the test hold the same objects: what a test publishes on `course` is what the
  // server's subscriptions hear.
  const served = { identity, feed, course, recording, pairing, hubVersion: '1.2.3' };
  const log: string[] = [];
  const server = await startHubServer({
    ...served,
    log: (line) => log.push(line),
    addresses: ['127.0.0.1'],
    peerAllowed: () => isPeer,
  });
  running.push(server);
  const { port } = server.bound[0]!;
  // Pairs straight through `HubPairing`. The proof covers the hub's id, its pin and a fresh
  // challenge, and the code is opened just before use. A refusal throws, so a test can't go on
  // with a phone that has no token.
  const pair = (account?: string) => {
    const phone = testPhone(account);
    const proof = phone.proof(hubId, pin, pairing.challenge().challenge);
    const { code } = pairing.openCode();
    const body = { code, deviceName: 'Anna', pass: phone.pass(Date.now()), proof };
    const paired = pairing.pairWithCode(body, '');
    if (!paired.ok) throw new Error(paired.fail.error);
    return paired.value;
  };
  // Sends one request on a connection of its own and gives back the status, the parsed body, the
  // headers and the pin of the key that the server showed. The given headers come last, so a test
  // can override the content type.
  const ask = (
    method: string,
    path: string,
    { token, headers, body }: { token?: string; headers?: object; body?: unknown } = {},
  ) =>
    new Promise<{ status: number; body: unknown; headers: Record<string, unknown>; pin: string }>(
      (resolve, reject) => {
        // A string goes out as it is, which lets tests send broken JSON. An absent body stays
        // undefined, and the request then ends without one.
        const text = typeof body === 'string' ? body : JSON.stringify(body);
        const request = httpsRequest(
          {
            host: '127.0.0.1',
            port,
            path,
            method,
            rejectUnauthorized: false,
            agent: false,
            headers: {
              ...(token && { authorization: `Bearer ${token}` }),
              ...(body !== undefined && { 'content-type': 'application/json' }),
              ...headers,
            },
          },
          async (response) => {
            const chunks: Buffer[] = [];
            const socket = response.socket as import('node:tls').TLSSocket;
            // The pin is the SHA-256 of the public key in its DER form, written in base64url.
            // Certificate checks are off for the connection, so comparing this value is what shows
            // that the right key answered.
            const key = socket.getPeerX509Certificate()?.publicKey;
            const spki = key?.export({ type: 'spki', format: 'der' });
            for await (const chunk of response) chunks.push(chunk as Buffer);
            resolve({
              status: response.statusCode ?? 0,
              body: parseJson(Buffer.concat(chunks).toString()),
              headers: response.headers,
              pin: spki ? b64url(sha256(spki)) : '',
            });
          },
        );
        // A connection that the server cuts ends up here as a rejection, which the test of the
        // unapproved network counts on.
        request.on('error', reject);
        request.end(text);
      },
    );
  return { ...served, log, tap, server, port, pair, ask };
}

// `devices` is replaced by a function that throws, to reach the handler of last resort. The log
// line must name the path without its query, so `secret=1` may not appear in it.
it('says in the log what a phone could not be answered', async () => {
  const { ask, pair, pairing, log } = await host();
  const { token } = pair(OWNER);
  pairing.devices = () => {
    throw new Error('the list is torn');
  };
  const answer = await ask('GET', '/zavo/hub/v1/devices?secret=1', { token });
  expect(answer).toMatchObject({ status: 400, body: { error: 'bad_request' } });
  expect(log).toEqual(['GET /zavo/hub/v1/devices failed: the list is torn']);
});

/** What a phone hears on its stream. */
async function listen(port: number, token: string, query = '') {
  const socket = new WebSocket(`wss://127.0.0.1:${port}/signalk/v1/stream${query}`, {
    headers: { authorization: `Bearer ${token}` },
    rejectUnauthorized: false,
  });
  const messages: Record<string, unknown>[] = [];
  // Resolves with the code and the reason of the close, whenever that comes. A test can take it
  // early and wait for it at its end.
  const closed = new Promise<[number, string]>((resolve) =>
    socket.on('close', (code, reason) => resolve([code, String(reason)])),
  );
  socket.on('message', (data) => {
    const message = parseJson(String(data));
    if (isRecord(message)) messages.push(message);
  });
  // Waits until the path turns up in any message, then returns its newest value. The quotes around
  // the path keep a longer path with the same beginning from counting. Only the first update of a
  // message is read.
  const heard = async (path: string) => {
    await expect.poll(() => JSON.stringify(messages)).toContain(`"${path}"`);
    const values = messages.flatMap((message) => {
      const [update] = (message.updates ?? []) as { values: { path: string; value: unknown }[] }[];
      return update?.values.filter((value) => value.path === path) ?? [];
    });
    return values.at(-1)?.value;
  };
  // The greeting comes first, so once one message is there the stream is known to be open.
  await expect.poll(() => messages.length).toBeGreaterThan(0);
  return { socket, messages, closed, heard };
}

// Goes through the refusals in a table, then tries an older encryption. The pin seen on the
// connection must equal the one in the identity.
it('answers only who may ask, over the newest encryption, with the key that its code names', async () => {
  const { ask, pair, port } = await host();
  const [captain, crew] = [pair(OWNER).token, pair().token];
  const info = await ask('GET', '/zavo/hub/v1/info');
  expect(info).toMatchObject({ status: 200, pin: identity.pin, body: { hubVersion: '1.2.3' } });
  const course = '/signalk/v2/api/vessels/self/navigation/course';
  // Each row holds the method, the path, what is sent along, the expected status and a text that
  // the answer must contain. The three deletions by the captain show the revision rule: no
  // If-Match gives 428, a wrong revision "9" gives 412 along with the course, and the weak form of
  // "0" is accepted but ends in 503, since no chart has attached itself to the course. The last
  // body is 65,537 characters, one more than 64 KiB.
  const rows: [string, string, Parameters<typeof ask>[2], number, string][] = [
    ['GET', '/signalk', {}, 200, 'signalk-ws'],
    ['GET', '/zavo/hub/v1/info/', {}, 404, 'no such path'],
    ['HEAD', '/signalk', {}, 405, ''],
    ['PUT', '/signalk/v1/api/anything', {}, 405, 'method_not_allowed'],
    ['GET', '/signalk/v1/stream', {}, 400, 'use a WebSocket upgrade'],
    ['GET', '/zavo/hub/v1/me', {}, 401, 'a device token is needed'],
    ['GET', '/zavo/hub/v1/me', { token: 'x'.repeat(43) }, 401, 'unauthorized'],
    ['GET', '/zavo/hub/v1/me', { token: crew }, 200, '"role":"crew"'],
    ['GET', '/zavo/hub/v1/devices', { token: crew }, 403, 'forbidden'],
    ['GET', '/zavo/hub/v1/devices', { token: captain }, 200, '"connected":false'],
    ['DELETE', '/zavo/hub/v1/devices/nobody', { token: captain }, 404, 'no such device'],
    ['GET', '/signalk/v1/api/vessels/self/navigation/position', { token: crew }, 404, 'not served'],
    ['GET', '/signalk/v1/api/vessels/self/', { token: crew }, 404, 'not served now'],
    [
      'GET',
      '/signalk/v2/api/resources/routes/%E0%A4',
      { token: crew },
      404,
      'not the active route',
    ],
    ['GET', '/zavo/hub/v1/track?since=-1', { token: crew }, 400, 'since is a point number'],
    ['POST', '/zavo/hub/v1/gps', { token: crew, body: '{' }, 403, 'not_gps_source'],
    ['DELETE', course, { token: crew }, 403, 'forbidden'],
    ['DELETE', course, { token: captain }, 428, 'names its revision in If-Match'],
    ['DELETE', course, { token: captain, headers: { 'if-match': '"9"' } }, 412, 'nextPoint'],
    [
      'DELETE',
      course,
      { token: captain, headers: { 'if-match': 'W/"0"' } },
      503,
      'chart_unavailable',
    ],
    ['POST', '/zavo/hub/v1/pair', { body: 'null' }, 400, 'bad_request'],
    [
      'POST',
      '/zavo/hub/v1/pair',
      { body: [1], headers: { 'content-type': 'text/plain' } },
      415,
      '',
    ],
    ['POST', '/zavo/hub/v1/pair', { body: 'x'.repeat(65_537) }, 413, 'payload_too_large'],
  ];
  for (const [method, path, given, status, said] of rows) {
    const answer = await ask(method, path, given);
    // The path is compared along with the status only so that a failure names its row.
    expect([answer.status, path]).toEqual([status, path]);
    // An answer to HEAD carries no body to look into.
    if (method !== 'HEAD') expect(JSON.stringify(answer.body)).toContain(said);
  }
  // The client offers TLS 1.2 at most and the server takes nothing below 1.3, so the handshake
  // must fail.
  const old = connect({
    host: '127.0.0.1',
    port,
    maxVersion: 'TLSv1.2',
    rejectUnauthorized: false,
  });
  await expect(
    new Promise((resolve, reject) => old.on('secureConnect', resolve).on('error', reject)),
  ).rejects.toThrow();
});

// Sends malformed names and bodies to every entry of `ROUTES`. A request that gets no answer at
// all rejects its promise and fails the test too.
it('refuses nonsense on every route, and goes on', async () => {
  const { ask, pair, course, recording } = await host();
  // Both services get a first state, so the routes don't refuse merely because nothing was ever
  // published.
  course.publish({ v: 1, kind: 'none' });
  recording.publish({ v: 1, state: 'idle', passage: null });
  // A cut-off percent code, a name that objects inherit, an encoded slash and a very long name.
  // They are dealt out in turn: body 5 goes with name 5 % 4 = 1, `__proto__`.
  const names = ['%E0%A4', '__proto__', '..%2f', 'x'.repeat(2000)];
  // Among these, `1e999` is valid JSON that parses to Infinity, and `toString` is a name that a
  // lookup in a plain object would find.
  const bodies = [
    ...[undefined, '{', 'null', '[[]]', '{"__proto__":{}}', '{"position":{"latitude":1e999}}'],
    ...['{"code":{},"pass":"..","proof":[]}', '{"href":"/resources/routes/__proto__"}'],
    ...['{"action":"toString"}', '{"value":1e308}', '{"feature":{"geometry":{"coordinates":[0]}}}'],
  ];
  // 200 and 500 are left out on purpose: nonsense may neither succeed with an answer nor break the
  // server. Reads and the challenge are exempt, as they can rightly succeed.
  const refusals = new Set([204, 400, 401, 403, 404, 405, 410, 412, 413, 415, 423, 428, 503]);
  for (const [method, template] of ROUTES) {
    // Each route gets a new captain, because some routes can remove the device whose token they
    // are called with.
    const { token } = pair(OWNER);
    const takesBody = method === 'POST' || method === 'PUT';
    const answers = bodies.map((text, at) => {
      const body = takesBody ? text : undefined;
      const path = template.replace(/\{\w+\}/, names[at % names.length]!);
      return ask(method, path, { token, body, headers: { 'if-match': '"0"' } });
    });
    for (const { status } of await Promise.all(answers))
      if (method !== 'GET' && !template.endsWith('challenge'))
        expect(refusals, `${method} ${template}: ${status}`).toContain(status);
    // Takes the phone away again, so paired devices don't pile up from route to route.
    await ask('DELETE', '/zavo/hub/v1/devices/self', { token });
  }
  expect((await ask('GET', '/signalk')).status).toBe(200);
});

// Does over the network what `pair` does in memory. The proof is made with the pin read from the
// connection, so it only holds if the key shown is the one that the hub knows itself by.
it('pairs over the network, and lets no caller in from a network that was not approved', async () => {
  const { ask, pairing } = await host();
  const phone = testPhone(OWNER);
  const { code } = pairing.openCode();
  const asked = await ask('POST', '/zavo/hub/v1/pair/challenge');
  const { challenge } = asked.body as { challenge: string };
  const proof = phone.proof(identity.hubId, asked.pin, challenge);
  const body = { code, deviceName: 'Anna', pass: phone.pass(Date.now()), proof };
  expect(await ask('POST', '/zavo/hub/v1/pair', { body })).toMatchObject({
    status: 200,
    body: { role: 'captain', hub: { hubId: identity.hubId } },
  });
  // The very same body is refused the second time: what paired one phone can't pair another.
  expect(await ask('POST', '/zavo/hub/v1/pair', { body })).toMatchObject({ status: 403 });
  // After that refusal and five wrong codes, the next try is met with 423 and told to wait 60
  // seconds.
  for (let i = 0; i < 5; i++)
    await ask('POST', '/zavo/hub/v1/pair', { body: { ...body, code: '0' } });
  const locked = await ask('POST', '/zavo/hub/v1/pair', { body: { ...body, code: '0' } });
  expect(locked).toMatchObject({ status: 423, headers: { 'retry-after': '60' } });

  const strange = await host({ isPeer: false });
  // The server destroys the socket before the handshake, so the request fails instead of getting a
  // status.
  await expect(strange.ask('GET', '/signalk')).rejects.toThrow();
});

// Three parties must survive the flood: a phone with an open stream, a connection that was there
// first but has said nothing yet, and newcomers who want to pair.
it('serves phones, and lets others join, while a stranger holds all the connections he can', async () => {
  const { port, pair, ask } = await host();
  const { token } = pair();
  const { closed } = await listen(port, token);
  // Turns false as soon as the stream closes, so the check at the end covers the whole test.
  let isAboard = true;
  void closed.then(() => (isAboard = false));
  const call = (localAddress: string) => {
    const way = { host: '127.0.0.1', port, localAddress };
    return connect({ ...way, rejectUnauthorized: false });
  };
  // Finishes its handshake before the flood and stays silent until after it.
  const slow = call('127.0.0.1');
  await once(slow, 'secureConnect');
  // From as many addresses, where the system has them.
  const strangers = Array.from({ length: 100 }, (_, at) =>
    call(process.platform === 'linux' ? `127.0.0.${at + 2}` : '127.0.0.1').on('error', () => {}),
  );
  // Waits for the last stranger's handshake, so the flood has arrived before anything is asked.
  await once(strangers.at(-1)!, 'secureConnect');
  // Written by hand to use the connection that is already open. `connection: close` makes the
  // server end it, and only then does `allOf` return.
  const asked = `GET /zavo/hub/v1/me HTTP/1.1\r\nhost: boat\r\nauthorization: Bearer ${token}`;
  slow.write(`${asked}\r\nconnection: close\r\n\r\n`);
  expect(await allOf(slow)).toContain('200 OK');
  for (let i = 0; i < 5; i++) {
    expect((await ask('GET', '/zavo/hub/v1/me', { token })).status).toBe(200);
    expect((await ask('POST', '/zavo/hub/v1/pair/challenge')).status).toBe(200);
  }
  expect(isAboard).toBe(true);
  for (const stranger of strangers) stranger.destroy();
});

it('tells the position and the course as they change, until the device is removed', async () => {
  const { port, pair, feed, course, pairing, ask, server } = await host();
  const [captain, crew] = [pair(OWNER), pair()];
  const { heard, messages, closed } = await listen(port, crew.token);
  expect(messages[0]).toMatchObject({ name: 'DUDAriva', self: identity.self });
  // Nothing has been published on the course yet, and the stream says so with `restoring`.
  expect(await heard('zavo.hub.course.restoring')).toBe(true);
  // `picked` is told from the view of the phone that listens: it is true here because this phone's
  // own id was picked.
  feed.pick(crew.deviceId, 'Anna');
  await expect.poll(() => heard('zavo.hub.gpsSource')).toEqual({ picked: true });
  const fix = {
    position: { latitude: 42, longitude: -71 },
    time: new Date().toISOString(),
    simulated: false,
    accuracyBasis: 'android-r68-scaled',
    accuracyM: 8,
  };
  const send = (body: object) => ask('POST', '/zavo/hub/v1/gps', { token: crew.token, body });
  // The order matters. The simulated fix is refused with 422 and doesn't use up the phone's turn,
  // so the real one right after it is taken, and only the third is too soon.
  expect((await send({ ...fix, simulated: true })).status).toBe(422);
  expect((await send(fix)).status).toBe(204);
  expect(await send(fix)).toMatchObject({ status: 429, headers: { 'retry-after': '1' } });
  expect(await heard('navigation.position')).toEqual({ latitude: 42, longitude: -71 });
  const position = '/signalk/v1/api/vessels/self/navigation/position';
  expect(await ask('GET', position, { token: crew.token })).toMatchObject({
    body: { value: { latitude: 42 }, $source: 'zavo-hub.1' },
  });

  const goTo = { latitude: 1, longitude: 2 };
  course.publish({ v: 1, kind: 'none' });
  // Plays the chart: it takes the command, publishes the course that follows from it and then
  // answers under the same id. The request below stays open until that answer.
  course.attach(({ id, command }) => {
    expect(command).toEqual({ kind: 'goto', ...goTo, name: 'Buoy' });
    const next = { name: 'Buoy', ...goTo };
    const alone = { route: null, pointIndex: null, previous: null };
    course.publish({ v: 1, kind: 'goto', key: 'k', legStartedAt: 1, next, ...alone });
    course.answer(id, { ok: true });
  });
  const path = '/signalk/v2/api/vessels/self/navigation/course/destination';
  const body = { position: goTo, name: 'Buoy' };
  // The course is still at revision 0 although `none` was published, so "0" matches. Steering to
  // the buoy makes it 1, which the answer returns as its etag.
  const steered = await ask('PUT', path, {
    token: captain.token,
    headers: { 'if-match': '"0"' },
    body,
  });
  expect(steered).toMatchObject({ status: 200, headers: { etag: '"1"' } });
  await expect.poll(() => heard('navigation.course.nextPoint')).toMatchObject({ name: 'Buoy' });
  // Only the crew's phone has a stream. The captain has made requests, but that doesn't count as
  // connected.
  expect(server.connectedDevices()).toEqual(new Set([crew.deviceId]));
  pairing.remove(crew.deviceId);
  expect(await closed).toEqual([4401, 'removed']);
  // Polled, because the server forgets the stream when its own side has closed, which can be after
  // the phone heard of it.
  await expect.poll(() => server.connectedDevices().size).toBe(0);
});

it('sends the newest value once its period is over, and ends a stream that asks too much', async () => {
  const { port, pair, recording } = await host();
  // With `subscribe=none` the greeting is all that comes until the phone subscribes.
  const { socket, messages, heard, closed } = await listen(port, pair().token, '?subscribe=none');
  const say = (message: object) => socket.send(JSON.stringify(message));
  say({ put: {}, requestId: 'x1' });
  await expect.poll(() => messages.at(-1)).toMatchObject({ requestId: 'x1', statusCode: 405 });
  // Valid JSON, nested 30,000 levels deep. The refusal must leave out such an id and answer null,
  // and the stream must live on.
  socket.send(`{"put":{},"requestId":${'['.repeat(30_000)}${']'.repeat(30_000)}}`);
  await expect.poll(() => messages.at(-1)).toMatchObject({ requestId: null, statusCode: 405 });
  say({ context: 'vessels.other', subscribe: [{ path: '*' }] });
  say({ subscribe: [{ path: 'zavo.hub.rec*', minPeriod: 200 }, { path: 'x'.repeat(257) }] });
  expect(await heard('zavo.hub.recording')).toMatchObject({ rev: '0' });
  // Three changes within the 200 ms period raise the revision from 0 to 3. Only the last may be
  // sent, so 1 and 2 never show.
  for (const on of [false, true, false]) recording.setCrewMaySave(on);
  await expect.poll(() => heard('zavo.hub.recording')).toMatchObject({ rev: '3' });
  const revs = messages.filter((message) => 'updates' in message);
  // One message for the first value and one for the newest. The count also shows that subscribing
  // to another vessel brought nothing.
  expect(revs).toHaveLength(2);
  for (let i = 0; i < 21; i++) say({});
  expect(await closed).toEqual([1008, 'too many messages']);
});

it('serves the passage that it saw being recorded, page by page, whole', async () => {
  const { port, pair, recording, ask, server } = await host();
  const crew = pair();
  const { heard, closed } = await listen(port, crew.token);
  const passage = { id: 'a', startedAt: 1000, endedAt: null as number | null, pauses: [] };
  // A passage that was already over when first heard of isn't offered, as its points were never
  // seen here.
  recording.publish({ v: 1, state: 'idle', passage: { ...passage, endedAt: 2000 } });
  expect(recording.state().passageId).toBe(null);
  recording.publish({ v: 1, state: 'recording', passage });
  // The third number of a point equals its sequence number, so a gap or a repeat shows up when the
  // points are compared.
  const points = (from: number, count: number) =>
    Array.from({ length: count }, (_, i) => [-71, 42, from + i]);
  const append = (fromSeq: number, count: number) =>
    recording.append({ passageId: 'a', fromSeq, points: points(fromSeq, count) });
  // Appends 1–500, 501–1000 and so on up to 2500. Each call returns the number of the last point
  // held.
  for (let seq = 1; seq < 2500; seq += 500) expect(append(seq, 500)).toBe(seq + 499);
  // Points 1–300 are known already, so the end stays at 2500. A start at 2502 would leave out 2501
  // and is refused. 2401–2600 overlaps by 100 points, and only 2501–2600 are added, as the message
  // to the streams confirms.
  expect([append(1, 300), append(2502, 5), append(2401, 200)]).toEqual([2500, 2500, 2600]);
  expect(await heard('zavo.hub.track.appended')).toMatchObject({ fromSeq: 2501 });
  const track = (since: number) =>
    ask('GET', `/zavo/hub/v1/track?since=${since}`, { token: crew.token });
  // The whole track is too long for one page, so `more` tells the phone to ask again.
  expect(await track(0)).toMatchObject({ body: { fromSeq: 1, seq: 2600, more: true } });
  // `since` is the last point that the phone has, so 2000 brings 2001 to 2600.
  const { body } = await track(2000);
  expect(body).toMatchObject({ fromSeq: 2001, more: false });
  expect((body as { points: number[][] }).points.map(([, , at]) => at)).toEqual(
    points(2001, 600).map(([, , at]) => at),
  );
  recording.setCrewMaySave(false);
  recording.publish({ v: 1, state: 'idle', passage: { ...passage, endedAt: 5000 } });
  expect(await track(0)).toMatchObject({ status: 403, body: { error: 'crew_save_off' } });
  await server.close();
  expect(await closed).toEqual([4503, 'Host Mode stopped']);
});

// A star stands for any run of characters, dots included, and the pattern must cover the whole
// path. In `ab*ba` the two ends may not share a letter, so `aba` is too short.
it.each([
  ['*', 'a.b', true],
  ['navigation.*', 'navigation.course.nextPoint', true],
  ['*.position', 'navigation.position', true],
  ['a*b*c', 'a-b-b-c', true],
  ['a*b*c', 'a-c', false],
  ['ab*ba', 'aba', false],
  ['navigation', 'navigation.position', false],
])('matches "%s" with "%s": %s', (pattern, path, matches) => {
  expect(pathMatches(pattern, path)).toBe(matches);
});

/*
 * Plays the server, the browser and the clock against the client. The helper keeps each opened
 * socket with its event handlers, so a test opens, closes or feeds a connection by calling them,
 * and fake timers make the waits pass at once. The kinds of the reported states gather in a list
 * that is emptied on reading, so each check sees what came since the one before.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { SignalKClient, type SignalKClientDeps } from './client.ts';
import type { PermissionAnswer } from './reach.ts';
import type { SocketEvents } from './stream.ts';

// The client takes `Date.now` when it is built, so the fake clock has to be in place before a test
// calls `setUp`.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const positionAt = (timestamp: string) =>
  JSON.stringify({
    updates: [
      {
        timestamp,
        values: [{ path: 'navigation.position', value: { latitude: 54, longitude: 10 } }],
      },
    ],
  });

/** A client whose server the test plays. */
function setUp(deps: Partial<SignalKClientDeps> = {}) {
  const sockets: (SocketEvents & { url: string; sent: string[]; isClosed: boolean })[] = [];
  const states: string[] = [];
  const client = new SignalKClient({
    server: { host: '[fe80::1]', port: 3000 },
    hostGates: true,
    secure: true,
    permission: async () => 'granted',
    openSocket(url, events) {
      // The client's own handlers are copied onto the record, which is how `latest().onOpen()`
      // reaches the client.
      const socket = { ...events, url, sent: [] as string[], isClosed: false };
      sockets.push(socket);
      return {
        send: (text) => socket.sent.push(text),
        close: () => {
          socket.isClosed = true;
        },
      };
    },
    ...deps,
  });
  const heard = () => states.splice(0);
  // The async form also lets promises settle between timers, which the awaited permission needs.
  const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000);
  const start = () => client.start(({ kind }) => states.push(kind));
  return { client, sockets, heard, seconds, start, latest: () => sockets.at(-1)! };
}

it('asks for the boat alone and reports from its second position on', async () => {
  const onHello = vi.fn();
  const { client, start, latest, heard } = setUp({ onHello });
  start();
  expect(latest().url).toBe('ws://[fe80::1]:3000/signalk/v1/stream?subscribe=none');
  latest().onOpen();
  expect(latest().sent.map((text) => JSON.parse(text))).toEqual([
    {
      context: 'vessels.self',
      subscribe: [
        'navigation.position',
        'navigation.speedOverGround',
        'navigation.courseOverGroundTrue',
        'navigation.gnss.horizontalDilution',
        'navigation.gnss.satellites',
        'navigation.gnss.methodQuality',
      ].map((path) => ({ path, policy: 'instant' })),
    },
  ]);
  latest().onMessage('{"name":"boat","version":"2"}');
  latest().onMessage(positionAt('1'));
  // One `acquiring` comes from the start and one from the opened socket; the first position adds
  // nothing, as it yields no fix yet.
  expect(heard()).toEqual(['acquiring', 'acquiring']);
  latest().onMessage(positionAt('2'));
  expect(heard()).toEqual(['fixed']);
  expect(onHello).toHaveBeenCalledWith({ name: 'boat', version: '2' });
  client.stop();
  expect(latest().isClosed).toBe(true);
  expect(vi.getTimerCount()).toBe(0);
});

describe('a server', () => {
  it('that never answers is tried again after 1, 2, 5, 10, 30 and 30 seconds', async () => {
    const { client, start, latest, sockets, heard, seconds } = setUp();
    start();
    for (const wait of [1, 2, 5, 10, 30, 30]) {
      latest().onClose();
      const tries = sockets.length;
      // Stops one millisecond short of the wait to show that the next try does not come early.
      await seconds(wait - 0.001);
      expect(sockets).toHaveLength(tries);
      await seconds(0.001);
      expect(sockets).toHaveLength(tries + 1);
    }
    expect(new Set(heard())).toEqual(new Set(['acquiring', 'waiting']));
    expect(client.counters.reconnects).toBe(6);

    // This is the seventh socket. Its opening sets the waits back to the start, so the eighth
    // follows after 1 second and not after 30.
    latest().onOpen();
    latest().onClose();
    await seconds(1);
    expect(sockets).toHaveLength(8);
    // The eighth socket never opens, so the connect timeout of 10 seconds closes it.
    await seconds(10);
    expect(sockets[7]?.isClosed).toBe(true);
    expect(heard()).toEqual(['acquiring', 'waiting', 'waiting']);
  });

  it('without a position is waited for; one that falls silent is not', async () => {
    const { start, latest, sockets, heard, seconds } = setUp();
    start();
    latest().onOpen();
    latest().onMessage(positionAt('1'));
    heard();
    // The lack of a fix is reported once, at 15 seconds. The idle timer runs out at 20 without
    // closing the socket, because no fix has been seen on it.
    await seconds(100);
    expect(heard()).toEqual(['timeout']);
    latest().onMessage(positionAt('2'));
    // The idle wait counts from the last frame, so the connection is given up exactly 20 seconds
    // after the fix.
    await seconds(19.9);
    expect(heard()).toEqual(['fixed']);
    await seconds(0.1);
    expect(heard()).toEqual(['waiting']);
    expect(latest().isClosed).toBe(true);
    await seconds(1);
    expect(sockets).toHaveLength(2);
  });

  it('is read 200 times a second at most, whatever becomes of the clock', () => {
    const { client, start, latest } = setUp();
    const flood = (frames: number) => {
      for (let frame = 0; frame < frames; frame += 1) latest().onMessage('{}');
    };
    start();
    latest().onOpen();
    flood(250);
    expect(client.counters).toMatchObject({ framesRead: 200, framesDropped: 50 });
    // With the clock an hour back, the next frame must open a new window; otherwise the client
    // would drop frames until the clock had caught up.
    vi.setSystemTime(Date.now() - 3_600_000);
    flood(1);
    latest().onMessage('[');
    expect(client.counters).toMatchObject({ framesRead: 201, framesRefused: 1, framesDropped: 50 });
  });
});

describe('a browser', () => {
  // Gives the answers in turn, then `prompt` for each further question.
  const answers = (...given: PermissionAnswer[]) => vi.fn(async () => given.shift() ?? 'prompt');

  // `boat` fails even with a granted permission, because its class of host is never put to the
  // browser. After a first `prompt` the socket is opened, and the answer after its close tells a
  // refusal (`denied`) from a question set aside (`unavailable`).
  it.each([
    { host: 'boat', permission: answers('granted'), sockets: 0, said: 'insecure' },
    { host: 'boat.local', permission: answers('unsupported'), sockets: 0, said: 'insecure' },
    { host: 'boat.local', permission: answers('denied'), sockets: 0, said: 'denied' },
    { host: 'boat.local', permission: answers('prompt', 'denied'), sockets: 1, said: 'denied' },
    {
      host: 'boat.local',
      permission: answers('prompt', 'prompt'),
      sockets: 1,
      said: 'unavailable',
    },
  ])('that answers so for $host leaves the client $said', async (row) => {
    const { host, permission } = row;
    const page = setUp({ hostGates: false, server: { host, port: 1 }, permission });
    page.start();
    // Lets the awaited permission settle, so that the sockets exist before the loop closes them.
    await page.seconds(0);
    for (const socket of page.sockets) socket.onClose();
    // Longer than the longest retry wait of 30 seconds, so a try still pending would show up as a
    // further socket.
    await page.seconds(100);
    expect(page.heard()).toEqual(['acquiring', row.said]);
    expect(page.sockets).toHaveLength(row.sockets);
  });

  it('gives the user time to answer its question', async () => {
    const permission = answers('prompt');
    const page = setUp({ hostGates: false, permission });
    page.start();
    // Well past the connect timeout of 10 seconds, which is not started while the user may be
    // looking at a question.
    await page.seconds(60);
    expect(page.latest().isClosed).toBe(false);
    page.latest().onOpen();
    expect(page.heard()).toEqual(['acquiring', 'acquiring']);
  });

  it('that has answered after the end opens nothing', async () => {
    const { client, start, sockets, seconds } = setUp({ hostGates: false });
    start();
    // The stop falls between the question and its answer, so the answer finds its attempt gone.
    client.stop();
    await seconds(0);
    expect(sockets).toEqual([]);
  });

  it.each([
    ['SecurityError', ['acquiring', 'insecure']],
    ['NoWebSocket', ['acquiring', 'unsupported']],
    ['SyntaxError', ['acquiring', 'waiting']],
  ])('whose socket fails with %s says %j', (name, said) => {
    const { start, heard } = setUp({
      openSocket() {
        // The client goes by the error's `name`; one that it does not list, such as `SyntaxError`,
        // leads to another try.
        throw Object.assign(new Error(name), { name });
      },
    });
    start();
    expect(heard()).toEqual(said);
  });
});

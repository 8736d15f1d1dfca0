/*
 * Puts a played worker in place of the browser's, so that each test decides when and how a request
 * is answered. Requests pass through the real client, which waits for a session and the account's
 * turn before it posts, so a test first waits for them to arrive and only then replies. The
 * client's worker and its waiting requests live in module variables that outlast a test, and have
 * to be cleared between tests. The last test leaves the client out and feeds the worker's side of
 * the exchange directly.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { whileWorkRests } from '../records/account-work.ts';
import { playPages } from '../records/trial-pages.fixture.ts';
import { serveSyncRequests } from './serve-requests.ts';
import type { SyncEngines, SyncReply, SyncRequest } from './sync-messages.ts';
import { sendWorkerRequest, stopSync } from './sync-worker-client.ts';

// The client asks for a session twice per request, before and within the account's turn; both
// times it is ann's.
vi.mock('./sync-session.ts', () => ({
  requireSyncSession: async () => ({ userId: 'ann', accessToken: 'a', restUrl: '', anonKey: 'k' }),
}));

class TrialWorker {
  static started: TrialWorker[] = [];
  readonly asked: SyncRequest[] = [];
  onmessage: (event: { data: SyncReply }) => void = () => {};
  onerror: (event: Event) => void = () => {};
  terminate = vi.fn();
  constructor() {
    TrialWorker.started.push(this);
  }
  postMessage(request: SyncRequest): void {
    this.asked.push(request);
  }
  /**
   * Borrows the id of a request that has already arrived. The cast lets a test answer with a type
   * that doesn't fit the order.
   */
  reply(index: number, type: SyncReply['type'], more: object): void {
    const { requestId } = this.asked[index]!;
    this.onmessage({ data: { type, requestId, ...more } as SyncReply });
  }
}

beforeEach(() => {
  TrialWorker.started = [];
  vi.stubGlobal('Worker', TrialWorker);
});
afterEach(() => {
  // Without this the client would keep the old worker, and the next test's list of started ones
  // would stay empty.
  stopSync();
  vi.unstubAllGlobals();
});

const asked = (count: number, workers = 1) =>
  vi.waitFor(() => {
    expect(TrialWorker.started).toHaveLength(workers);
    const worker = TrialWorker.started.at(-1);
    expect(worker?.asked).toHaveLength(count);
    return worker!;
  });

it('gives each request its own answer', async () => {
  const [marks, routes, wrong, failed] = [
    sendWorkerRequest({ type: 'sync' }),
    sendWorkerRequest({ type: 'sync-routes' }),
    sendWorkerRequest({ type: 'sync' }),
    sendWorkerRequest({ type: 'sync' }),
  ].map((request) => request.catch(({ message }: Error) => message));
  const worker = await asked(4);
  const byType = worker.asked.map(({ type }) => type);
  const routesAt = byType.indexOf('sync-routes');
  // With the routes at 1 this leaves 0, 2 and 3, for the three equal orders as they were sent.
  const [first, second, third] = [0, 1, 2, 3].filter((index) => index !== routesAt);
  worker.reply(routesAt, 'route-result', { outcome: 'routes' });
  worker.reply(first!, 'result', { outcome: 'marks' });
  // The right id with the wrong type: the request has to fail instead of taking a foreign outcome.
  worker.reply(second!, 'route-result', { outcome: 'marks' });
  worker.reply(third!, 'error', { message: 'disk full' });
  expect(await Promise.all([marks, routes, wrong, failed])).toEqual([
    ...['marks', 'routes', '[sync] sync answered with route-result', 'disk full'],
  ]);
});

it.each([
  ['stopped', () => stopSync(), 'Sync was stopped.'],
  [
    'broken',
    (worker: TrialWorker) => worker.onerror(new Event('error', { cancelable: true })),
    'The sync worker has failed.',
  ],
])('leaves nobody waiting for a worker that was %s', async (_, end, message) => {
  const request = sendWorkerRequest({ type: 'sync' });
  const worker = await asked(1);
  end(worker);
  await expect(request).rejects.toThrow(message);
  expect(worker.terminate).toHaveBeenCalled();
  const next = sendWorkerRequest({ type: 'sync' });
  // The second worker holds one request only: what failed with the first is not sent again.
  (await asked(1, 2)).reply(0, 'result', { outcome: 'next' });
  expect(await next).toBe('next');
});

it('starts nothing once its work was ended, though it had not begun by then', async () => {
  playPages();
  const begun = vi.fn();
  const request = sendWorkerRequest({ type: 'sync' }, async () => {
    begun();
    await whileWorkRests('ann', async () => {});
  });
  await expect(request).rejects.toThrow('This work was ended.');
  expect(begun).toHaveBeenCalled();
  // The client looks whether it was ended between `before` and the posting, which is what starts a
  // worker.
  expect(TrialWorker.started).toEqual([]);
});

it('runs one request after the other, also after a failure, and passes over what is none', async () => {
  const ended: string[] = [];
  const run = async ({ requestId }: SyncRequest) => {
    ended.push(`begins ${requestId}`);
    // Gives another run the chance to cut in; then "begins b" would stand before "ends a".
    await Promise.resolve();
    ended.push(`ends ${requestId}`);
    if (requestId === 'a') throw new Error('cut');
    return requestId;
  };
  // Has an engine under any name, even `toString`, so finding one doesn't prove that an order is
  // real.
  const engines = new Proxy({}, { get: () => run }) as SyncEngines;
  const replies: SyncReply[] = [];
  const serve = serveSyncRequests(engines, (reply) => replies.push(reply));
  for (const data of [
    null,
    { type: 'toString', requestId: 'x' },
    { type: 'sync', requestId: 'a' },
    { type: 'sync-routes', requestId: 'b' },
  ]) {
    serve(data);
  }
  await vi.waitFor(() => expect(replies).toHaveLength(2));
  expect(ended).toEqual(['begins a', 'ends a', 'begins b', 'ends b']);
  expect(replies).toEqual([
    { type: 'error', requestId: 'a', message: 'cut' },
    { type: 'route-result', requestId: 'b', outcome: 'b' },
  ]);
});

import { accountTurn, workFor } from '../records/account-work.ts';
import { endablePlatform, WorkEndedError } from '../records/endable-platform.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { inTurn } from '../storage/in-turn.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { SYNC_REPLIES, type SyncOrder, type SyncReply, type SyncRequest } from './sync-messages.ts';
import { requireSyncSession, type SyncSession } from './sync-session.ts';

/** The page's one door to the account. A worker of its own does the exchange, run by run. */

interface Waiting {
  order: SyncOrder;
  resolve(outcome: unknown): void;
  reject(failure: Error): void;
}

let worker: Worker | null = null;
const waiting = new Map<string, Waiting>();

/** Runs an engine for whoever is signed in. Settles whatever becomes of the worker. */
export function sendWorkerRequest<Outcome>(
  order: SyncOrder,
  before: (session: SyncSession, platform: HostPlatform) => Promise<void> = async () => {},
): Promise<Outcome> {
  let hasEnded = false;
  const end = () => {
    hasEnded = true;
    stopSync();
  };
  return atWork(async (session, platform) => {
    await before(session, platform);
    // A worker that started now would go on with a session that is over.
    if (hasEnded) throw new WorkEndedError();
    return ask(order, session) as Promise<Outcome>;
  }, end);
}

/**
 * Ends the worker with whatever it is doing, and fails those who wait for it. The next request starts
 * another one, which goes on from what is stored.
 */
export function stopSync(): void {
  endWorker(new Error('Sync was stopped.'));
}

/**
 * Exchanges something with the signed-in account. Whoever removes what it holds, in any tab, ends that first:
 * nothing more is sent, or written to the platform that the run is given.
 */
export async function atWork<Outcome>(
  run: (session: SyncSession, platform: HostPlatform) => Promise<Outcome>,
  end: () => unknown = () => {},
): Promise<Outcome> {
  const { userId } = await requireSyncSession();
  const own = endablePlatform(hostPlatform);
  let running: Promise<unknown> = Promise.resolve();
  const rest = () => {
    own.end();
    end();
    return running;
  };
  // A removal under way may end with nobody signed in.
  const [session, leave] = await inTurn(accountTurn(userId), async () => [
    await requireSyncSession(),
    workFor(userId, { writer: 'sync', rest }),
  ]);
  const outcome = run(session, own.platform).finally(leave);
  running = outcome.catch(() => undefined);
  return outcome;
}

function ask(order: SyncOrder, session: SyncSession): Promise<unknown> {
  const requestId = `${Date.now()}-${Math.random().toString(36).slice(2)}`;
  return new Promise((resolve, reject) => {
    waiting.set(requestId, { order, resolve, reject });
    worker ??= startWorker();
    worker.postMessage({ ...order, requestId, session } satisfies SyncRequest);
  });
}

function startWorker(): Worker {
  const started = new Worker(new URL('../sync-worker.ts', import.meta.url), { type: 'module' });
  started.onmessage = ({ data }: MessageEvent<SyncReply>) => take(data);
  const fail = (event: Event) => {
    event.preventDefault();
    if (worker === started) endWorker(new Error('The sync worker has failed.'));
  };
  started.onerror = fail;
  started.onmessageerror = fail;
  return started;
}

function take(reply: SyncReply): void {
  const asked = waiting.get(reply.requestId);
  if (!asked) return;
  waiting.delete(reply.requestId);
  const { type } = asked.order;
  if (reply.type === 'error') asked.reject(new Error(reply.message));
  else if (reply.type === SYNC_REPLIES[type]) asked.resolve(reply.outcome);
  else asked.reject(new Error(`[sync] ${type} answered with ${reply.type}`));
}

function endWorker(why: Error): void {
  worker?.terminate();
  worker = null;
  const failed = [...waiting.values()];
  waiting.clear();
  for (const { reject } of failed) reject(why);
}

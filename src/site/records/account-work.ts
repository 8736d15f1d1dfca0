import { isRecord } from '../../lib/unknown-values.ts';
import { closeAccount } from '../storage/closed-accounts.ts';
import { inTurn } from '../storage/in-turn.ts';
import { mintRowId } from '../storage/uuid.ts';

/**
 * What pages and workers do for an account by themselves, without a press of the user: recording,
 * downloading, syncing. It must rest while the account's records are removed, in every tab.
 */
export interface AccountWork {
  /** Ends what is under way, and is waited for. */
  end?(): unknown;
  /** The records are gone. Awaited before anything more is written. */
  emptied?(): unknown;
}

type Message = { kind: 'close'; userId: string } | { kind: 'closed'; userId: string; page: string };

const CHANNEL = 'dudariva.accounts';
const PAGE_LOCK = 'dudariva.at-work:';
/** A page that doesn't answer for so long is frozen, and does nothing either. */
const PATIENCE_MS = 5_000;

const PAGE = mintRowId();
const works = new Map<AccountWork, string>();
let leaveCompany: (() => void) | null = null;

/** For runs that write an account's records: they take turns with each other and with its removal. */
export const accountTurn = (userId: string): string => `dudariva.account:${userId}`;

/** The work goes on until the returned function is called. */
export function workFor(userId: string, work: AccountWork): () => void {
  works.set(work, userId);
  leaveCompany ??= joinCompany();
  return () => {
    works.delete(work);
    if (works.size > 0) return;
    leaveCompany?.();
    leaveCompany = null;
  };
}

/** Acts while nobody works for the account in any tab, and nothing of it is written in this one. */
export function whileNobodyWorks<Answer>(
  userId: string,
  act: () => Promise<Answer>,
): Promise<Answer> {
  return inTurn(accountTurn(userId), async () => {
    const reopen = await rest(userId);
    try {
      await restElsewhere(userId);
      return await act();
    } finally {
      await reopen();
    }
  });
}

const worksOf = (userId: string): AccountWork[] =>
  [...works].filter(([, owner]) => owner === userId).map(([work]) => work);

async function rest(userId: string): Promise<() => Promise<void>> {
  const reopen = closeAccount(userId);
  await Promise.allSettled(worksOf(userId).map(async (work) => work.end?.()));
  return async () => {
    await Promise.allSettled(worksOf(userId).map(async (work) => work.emptied?.()));
    reopen();
  };
}

async function restElsewhere(userId: string): Promise<void> {
  const awaited = await pagesAtWork();
  awaited.delete(PAGE);
  if (awaited.size === 0) return;
  const channel = new BroadcastChannel(CHANNEL);
  await new Promise<void>((resolve) => {
    const impatience = setTimeout(resolve, PATIENCE_MS);
    channel.onmessage = ({ data }: MessageEvent<unknown>) => {
      const message = readMessage(data);
      if (message?.kind !== 'closed' || message.userId !== userId) return;
      awaited.delete(message.page);
      if (awaited.size > 0) return;
      clearTimeout(impatience);
      resolve();
    };
    channel.postMessage({ kind: 'close', userId } satisfies Message);
  });
  channel.close();
}

/** The browser ends a lock with its page, so that only living pages are waited for. */
async function pagesAtWork(): Promise<Set<string>> {
  const { held = [] } = (await locks()?.query()) ?? {};
  const names = held.map(({ name = '' }) => name).filter((name) => name.startsWith(PAGE_LOCK));
  return new Set(names.map((name) => name.slice(PAGE_LOCK.length)));
}

function joinCompany(): () => void {
  let release = () => {};
  const left = new Promise<void>((resolve) => {
    release = resolve;
  });
  // Without locks, a page can't tell that there are others.
  void locks()?.request(PAGE_LOCK + PAGE, () => left);
  if (!locks()) return release;
  const channel = new BroadcastChannel(CHANNEL);
  channel.onmessage = async ({ data }: MessageEvent<unknown>) => {
    const message = readMessage(data);
    if (message?.kind !== 'close') return;
    const { userId } = message;
    const reopen = await rest(userId);
    channel.postMessage({ kind: 'closed', userId, page: PAGE } satisfies Message);
    // Until whoever removes the records has done so, or is gone.
    await inTurn(accountTurn(userId), reopen);
  };
  return () => {
    release();
    channel.close();
  };
}

const locks = (): LockManager | undefined =>
  typeof navigator === 'undefined' ? undefined : navigator.locks;

const readMessage = (data: unknown): Message | null => (isRecord(data) ? (data as Message) : null);

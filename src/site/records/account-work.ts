import * as v from 'valibot';
import { filledText, readerOf, record } from '../../lib/schema.ts';
import { withinMs } from '../../lib/within-ms.ts';
import { inTurn, inTurnWithin } from '../storage/in-turn.ts';
import { mintRowId } from '../storage/uuid.ts';

/**
 * What is being removed of an account: its copies on the backend, which may take minutes, or its records on
 * this device, which takes a moment.
 */
type Removal = 'copies' | 'records';

/** What a page does for an account by itself. The user's own writes are never held up, nor dropped. */
export interface AccountWork {
  writer: 'sync' | 'download' | 'recording';
  /** Ends what is under way, or holds it until `goOn`. It is waited for, though not for long. */
  rest?(): unknown;
  /** Nothing is being removed any more; the records may be gone. */
  goOn?(): unknown;
}

const CHANNEL = 'dudariva.accounts';
const PAGE_LOCK = 'dudariva.at-work:';
/** Work that is silent for so long is waited for no more: what it writes then is refused. */
const PATIENCE_MS = 2_000;

const readMessage = readerOf(
  v.union([
    record({
      kind: v.literal('rest'),
      userId: filledText,
      removal: v.picklist(['copies', 'records']),
    }),
    record({ kind: v.literal('rests'), userId: filledText, page: filledText }),
  ]),
);
type Message = NonNullable<ReturnType<typeof readMessage>>;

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

/** Acts while no tab sends anything to the account, however long that takes. */
export const whileUploadsRest = <Answer>(
  userId: string,
  act: () => Promise<Answer>,
): Promise<Answer> => inTurn(accountTurn(userId), () => whileResting(userId, 'copies', act));

/** Acts while nothing in any tab writes for the account by itself. */
export const whileWorkRests = <Answer>(
  userId: string,
  act: () => Promise<Answer>,
): Promise<Answer> =>
  inTurnWithin(PATIENCE_MS, accountTurn(userId), () => whileResting(userId, 'records', act));

/** The same, for whoever holds the account's turn already. */
export async function whileResting<Answer>(
  userId: string,
  removal: Removal,
  act: () => Promise<Answer>,
): Promise<Answer> {
  const resting = worksOf(userId, removal);
  await Promise.all([rest(resting), restElsewhere(userId, removal)]);
  try {
    return await act();
  } finally {
    await goOn(resting);
  }
}

/** What would bring back what is being removed. A recording goes on while the copies go. */
const mustRest = ({ writer }: AccountWork, removal: Removal): boolean =>
  writer === 'sync' || removal === 'records';

const worksOf = (userId: string, removal: Removal): AccountWork[] =>
  [...works].flatMap(([work, owner]) => (owner === userId && mustRest(work, removal) ? work : []));

async function rest(resting: readonly AccountWork[]): Promise<void> {
  const all = Promise.allSettled(resting.map(async (work) => work.rest?.()));
  await withinMs<unknown>(PATIENCE_MS, all, () => null);
}

/** Work that has ended meanwhile stays ended. */
const goOn = (resting: readonly AccountWork[]): Promise<unknown> =>
  Promise.allSettled(resting.map(async (work) => works.has(work) && work.goOn?.()));

async function restElsewhere(userId: string, removal: Removal): Promise<void> {
  const awaited = await pagesAtWork();
  awaited.delete(PAGE);
  if (awaited.size === 0) return;
  const channel = new BroadcastChannel(CHANNEL);
  const allRest = new Promise<void>((resolve) => {
    channel.onmessage = ({ data }: MessageEvent<unknown>) => {
      const message = readMessage(data);
      if (message?.kind !== 'rests' || message.userId !== userId) return;
      awaited.delete(message.page);
      if (awaited.size === 0) resolve();
    };
  });
  channel.postMessage({ kind: 'rest', userId, removal } satisfies Message);
  // A page that doesn't answer is frozen, and does nothing either.
  await withinMs(PATIENCE_MS + 500, allRest, () => undefined);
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
  let answering: Promise<unknown> = Promise.resolve();
  channel.onmessage = async ({ data }: MessageEvent<unknown>) => {
    const message = readMessage(data);
    if (message?.kind !== 'rest') return;
    const { userId, removal } = message;
    const resting = worksOf(userId, removal);
    const tellRest = async () => {
      await rest(resting);
      channel.postMessage({ kind: 'rests', userId, page: PAGE } satisfies Message);
    };
    const answer = Promise.resolve().then(tellRest);
    answering = Promise.all([answering, answer]);
    await answer;
    // Until whoever removes has done so, or is gone.
    await inTurn(accountTurn(userId), () => goOn(resting));
  };
  return () => {
    release();
    // The work may have ended because it was told to rest: whoever asked is answered first.
    void answering.then(() => channel.close());
  };
}

const locks = (): LockManager | undefined =>
  typeof navigator === 'undefined' ? undefined : navigator.locks;

import type { Namespace } from '../storage/browser-database.ts';
import { onRecordChange } from './record-changes.ts';

/** An account's records as far as they are known, by ascending id. "failed" keeps what was read. */
export type AccountList<Kept> = {
  state: 'unread' | 'read' | 'failed';
  records: readonly Kept[];
};

type Reader<Kept> = {
  get(userId: string, id: string): Promise<Kept | null>;
  list(userId: string): Promise<Kept[]>;
};

/** What can't be read, on a full disk for one, is asked for again until it can. */
const RETRY_MS = 10_000;

/** More changes than this at once are taken up by reading the whole list again. */
const READ_SINGLY_MAX = 20;

/** Tells the list now and after every change. Nothing is told after the returned function. */
export function watchAccountList<Kept extends { id: string }>(
  reader: Reader<Kept>,
  namespace: Namespace,
  userId: string,
  tell: (list: AccountList<Kept>) => void,
): () => void {
  let kept: ReadonlyMap<string, Kept> = new Map();
  let state: AccountList<Kept>['state'] = 'unread';
  let ended = false;
  let reading: Promise<void> = Promise.resolve();
  let retrying: ReturnType<typeof setTimeout> | undefined;

  async function read(ids: readonly string[] | null): Promise<void> {
    if (ended) return;
    clearTimeout(retrying);
    try {
      const single = ids && state === 'read' && ids.length <= READ_SINGLY_MAX;
      kept = single ? await withNewest(reader, userId, kept, ids) : byId(await reader.list(userId));
      state = 'read';
    } catch {
      state = 'failed';
      retrying = setTimeout(() => readNext(null), RETRY_MS);
    }
    if (!ended) tell({ state, records: [...kept.values()] });
  }

  /** Reads run one after another, so that an older answer never replaces a newer one. */
  const readNext = (ids: readonly string[] | null) => {
    reading = reading.then(() => read(ids));
    return reading;
  };

  const endChanges = onRecordChange((change) => {
    if (change.namespace === namespace && change.userId === userId) return readNext(change.ids);
  });
  readNext(null);
  return () => {
    ended = true;
    clearTimeout(retrying);
    endChanges();
  };
}

async function withNewest<Kept extends { id: string }>(
  reader: Reader<Kept>,
  userId: string,
  kept: ReadonlyMap<string, Kept>,
  ids: readonly string[],
): Promise<ReadonlyMap<string, Kept>> {
  const next = new Map(kept);
  for (const id of ids) {
    const record = await reader.get(userId, id);
    if (record) next.set(id, record);
    else next.delete(id);
  }
  return byId([...next.values()].sort((one, other) => (one.id < other.id ? -1 : 1)));
}

const byId = <Kept extends { id: string }>(records: readonly Kept[]): ReadonlyMap<string, Kept> =>
  new Map(records.map((record) => [record.id, record]));

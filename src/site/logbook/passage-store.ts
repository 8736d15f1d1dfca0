import { membersOf } from '../../lib/records.ts';
import { type AccountList, watchAccountList } from '../sync/account-list.ts';
import type { HostPlatform } from '../sync/platform.ts';
import { announceRecordChange } from '../sync/record-changes.ts';
import { parsePassage } from './parse-passage.ts';
import type { PassageRecord } from './passage-model.ts';
import { type PassageSummary, parseSummary, summarisePassage } from './passage-summary.ts';

/**
 * The passages that an account has recorded on this device. Each is kept whole, and beside it what
 * the logbook lists of it, so that a list of long tracks is read at once.
 */
export interface PassageStore {
  get(userId: string, id: string): Promise<PassageRecord | null>;
  /** All of them by ascending id, the deleted and the open ones included. */
  list(userId: string): Promise<PassageSummary[]>;
  /** The list now and after every change, until the returned function is called. */
  watch(userId: string, listener: (list: AccountList<PassageSummary>) => void): () => void;
  put(userId: string, passage: PassageRecord): Promise<void>;
  remove(userId: string, id: string): Promise<void>;
  /** Leaves nothing of the account's passages on the device. */
  clearAccount(userId: string): Promise<void>;
}

/** The id of the passage that the account is recording. */
export const openKey = (userId: string) => `dudariva.passage.open.${userId}`;
/** Its latest points. */
export const tailKey = (userId: string) => `dudariva.passage.tail.${userId}`;

const keyOf = (userId: string, id: string) => `${userId}:${id}`;
const summaryKey = (userId: string, id: string) => keyOf(userId, `summary:${id}`);

export function passageStore({ records, kv }: Pick<HostPlatform, 'records' | 'kv'>): PassageStore {
  const changed = (userId: string, ids: string[] | null) =>
    announceRecordChange({ namespace: 'passage', userId, ids });

  /** Passages of earlier releases have none until they are first listed. */
  async function summaryOf(userId: string, id: string): Promise<PassageSummary | null> {
    const key = summaryKey(userId, id);
    const known = parseSummary(membersOf(await records.get('passage', key)).summary);
    if (known) return known;
    const passage = await store.get(userId, id);
    if (!passage) return null;
    const summary = summarisePassage(passage);
    const fill = (value: unknown) =>
      parseSummary(membersOf(value).summary) ? value : { userId, summary };
    // A full disk is no reason to hide the logbook.
    await records.change('passage', key, fill).catch(() => undefined);
    return summary;
  }

  const store: PassageStore = {
    async get(userId, id) {
      const { userId: owner, record } = membersOf(await records.get('passage', keyOf(userId, id)));
      return owner === userId ? parsePassage(record) : null;
    },

    async list(userId) {
      const [values, keys] = await Promise.all([
        records.getAll('passage', summaryKey(userId, '')),
        records.keys('passage', keyOf(userId, '')),
      ]);
      const known = new Map<string, PassageSummary>();
      for (const value of values) {
        const summary = parseSummary(membersOf(value).summary);
        if (summary) known.set(summary.id, summary);
      }
      const list: PassageSummary[] = [];
      for (const key of keys) {
        if (key.startsWith(summaryKey(userId, ''))) continue;
        const id = key.slice(keyOf(userId, '').length);
        const summary = known.get(id) ?? (await summaryOf(userId, id));
        if (summary) list.push(summary);
      }
      return list;
    },

    watch: (userId, listener) =>
      watchAccountList({ get: summaryOf, list: store.list }, 'passage', userId, listener),

    async put(userId, passage) {
      await records.putMany('passage', [
        [keyOf(userId, passage.id), { userId, record: passage }],
        [summaryKey(userId, passage.id), { userId, summary: summarisePassage(passage) }],
      ]);
      await changed(userId, [passage.id]);
    },

    async remove(userId, id) {
      await records.remove('passage', keyOf(userId, id));
      await records.remove('passage', summaryKey(userId, id));
      await changed(userId, [id]);
    },

    async clearAccount(userId) {
      await records.clear('passage', keyOf(userId, ''));
      await kv.remove(openKey(userId));
      await kv.remove(tailKey(userId));
      await changed(userId, null);
    },
  };
  return store;
}

/** The passages of the logbook, the newest first. */
export const loggedPassages = (passages: readonly PassageSummary[]): PassageSummary[] =>
  passages
    .filter(({ deletedAt, endedAt }) => deletedAt === null && endedAt !== null)
    .sort((one, other) => other.startedAt - one.startedAt);

import { membersOf } from '../../lib/unknown-values.ts';
import { type AccountList, watchAccountList } from '../records/account-list.ts';
import type { NotFound } from '../records/account-records.ts';
import { type ActionResult, refused } from '../records/action-result.ts';
import { forgetKeptCount } from '../records/kept-count.ts';
import { announceRecordChange } from '../records/record-changes.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { openPassageTexts } from './open-passage-texts.ts';
import { type PassageRecord, parsePassage } from './passage-record.ts';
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
  /** Replaces a passage in one step that no other page can come between; null leaves it as it is. */
  edit(
    userId: string,
    id: string,
    decide: (passage: PassageRecord) => PassageRecord | null,
  ): Promise<ActionResult<PassageRecord, NotFound>>;
  remove(userId: string, id: string): Promise<void>;
  /** Leaves nothing of the account's passages on the device. */
  clearAccount(userId: string): Promise<void>;
}

export const passageKey = (userId: string, id: string) => `${userId}:${id}`;
export const summaryKey = (userId: string, id: string) => passageKey(userId, `summary:${id}`);
/** Where the fixes of an account lie that are not yet in the record of an open passage: by passage and batch. */
export const fixesKey = (userId: string, ...within: readonly string[]) =>
  passageKey(userId, ['fix', ...within, ''].join(':'));

/** What is stored of a passage, by key. */
export const passageEntries = (
  userId: string,
  passage: PassageRecord,
): [key: string, value: object][] => [
  [passageKey(userId, passage.id), { userId, record: passage }],
  [summaryKey(userId, passage.id), { userId, summary: summarisePassage(passage) }],
];

export const announcePassages = (userId: string, ids: string[] | null) =>
  announceRecordChange({ namespace: 'passage', userId, ids });

export function passageStore({ records, kv }: Pick<HostPlatform, 'records' | 'kv'>): PassageStore {
  const read = (userId: string, value: unknown) => {
    const { userId: owner, record } = membersOf(value);
    return owner === userId ? parsePassage(record) : null;
  };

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
    get: async (userId, id) => read(userId, await records.get('passage', passageKey(userId, id))),

    async list(userId) {
      const [values, keys] = await Promise.all([
        records.getAll('passage', summaryKey(userId, '')),
        records.keys('passage', passageKey(userId, '')),
      ]);
      const known = new Map<string, PassageSummary>();
      for (const value of values) {
        const summary = parseSummary(membersOf(value).summary);
        if (summary) known.set(summary.id, summary);
      }
      const list: PassageSummary[] = [];
      for (const key of keys) {
        const id = key.slice(passageKey(userId, '').length);
        if (id.includes(':')) continue;
        const summary = known.get(id) ?? (await summaryOf(userId, id));
        if (summary) list.push(summary);
      }
      return list;
    },

    watch: (userId, listener) =>
      watchAccountList({ get: summaryOf, list: store.list }, 'passage', userId, listener),

    async put(userId, passage) {
      await records.putMany('passage', passageEntries(userId, passage));
      await announcePassages(userId, [passage.id]);
    },

    async edit(userId, id, decide) {
      const keys = [passageKey(userId, id), summaryKey(userId, id)];
      let answer: ActionResult<PassageRecord, NotFound> = refused({ kind: 'not-found' });
      let written = new Map<string, unknown>();
      await records.changeMany('passage', keys, (value, key) => {
        if (key === keys[0]) {
          const before = read(userId, value);
          const record = before && decide(before);
          if (!record) return value;
          answer = { ok: true, record };
          if (record !== before) written = new Map(passageEntries(userId, record));
        }
        return written.get(key) ?? value;
      });
      if (written.size > 0) await announcePassages(userId, [id]);
      return answer;
    },

    async remove(userId, id) {
      await records.changeMany(
        'passage',
        [passageKey(userId, id), summaryKey(userId, id)],
        () => null,
      );
      await announcePassages(userId, [id]);
    },

    async clearAccount(userId) {
      forgetKeptCount(userId);
      await records.clear('passage', passageKey(userId, ''));
      for (const key of openPassageTexts(userId)) await kv.remove(key);
      await announcePassages(userId, null);
    },
  };
  return store;
}

/** The passages of the logbook, the newest first. */
export const loggedPassages = (passages: readonly PassageSummary[]): PassageSummary[] =>
  passages
    .filter(({ deletedAt, endedAt }) => deletedAt === null && endedAt !== null)
    .sort((one, other) => other.startedAt - one.startedAt);

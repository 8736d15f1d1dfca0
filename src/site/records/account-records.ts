import { isRecord } from '../../lib/unknown-values.ts';
import type { AccountRecordEnvelope, Namespace } from '../storage/browser-database.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { type AccountList, watchAccountList } from './account-list.ts';
import { type ActionResult, refused } from './action-result.ts';
import { forgetKeptCount } from './kept-count.ts';
import { announceRecordChange } from './record-changes.ts';

/**
 * One kind of record that users make, kept on the device for each account apart. A write answers
 * once it is safely stored and the lists watched in this page show it.
 */
export type AccountStore<Kept extends { id: string }> = {
  get(userId: string, id: string): Promise<Kept | null>;
  /** All records of the account by ascending id, those marked as deleted included. */
  list(userId: string): Promise<Kept[]>;
  put(userId: string, record: Kept): Promise<void>;
  /** Stores all records or, on a failure, none. */
  putMany(userId: string, records: readonly Kept[]): Promise<void>;
  /**
   * Decides on a stored record and writes the outcome in one step that no other writer can come
   * between. A refusal, or the very same record, leaves what is stored as it is.
   */
  edit<Rejection extends { kind: string }>(
    userId: string,
    id: string,
    decide: (record: Kept) => ActionResult<Kept, Rejection>,
  ): Promise<ActionResult<Kept, Rejection | NotFound>>;
  /** Edits several records: all outcomes are written, or none, and listeners are told once. */
  editMany<Rejection extends { kind: string }>(
    userId: string,
    ids: readonly string[],
    decide: (record: Kept) => ActionResult<Kept, Rejection>,
  ): Promise<ActionResult<Kept, Rejection | NotFound>[]>;
  remove(userId: string, id: string): Promise<void>;
  /** Removes every record of this account; those of others on the device stay. */
  clearAccount(userId: string): Promise<void>;
  /**
   * Tells the account's records now and after every change, whichever tab or worker made it, until
   * the returned function is called.
   */
  watch(userId: string, listener: (list: AccountList<Kept>) => void): () => void;
};

export type NotFound = { kind: 'not-found' };

/** `parse` turns what an earlier release may have left into a record, or null. */
export function accountRecords<Kept extends { id: string }>(
  namespace: Exclude<Namespace, 'kv'>,
  parse: (value: unknown) => Kept | null,
): (platform: Pick<HostPlatform, 'records'>) => AccountStore<Kept> {
  const keyOf = (userId: string, id: string) => `${userId}:${id}`;

  const wrap = (userId: string, record: Kept): AccountRecordEnvelope<Kept> => ({ userId, record });

  const unwrap = (userId: string, value: unknown): Kept | null =>
    isRecord(value) && value.userId === userId ? parse(value.record) : null;

  const changed = (userId: string, ids: readonly string[] | null) =>
    announceRecordChange({ namespace, userId, ids });

  /** Each kind keeps one store, so that a live list can be asked for while rendering. */
  const stores = new WeakMap<HostPlatform['records'], AccountStore<Kept>>();
  return ({ records }) => {
    const known = stores.get(records);
    if (known) return known;
    const store: AccountStore<Kept> = {
      get: async (userId, id) => unwrap(userId, await records.get(namespace, keyOf(userId, id))),

      async list(userId) {
        const values = await records.getAll(namespace, keyOf(userId, ''));
        return values.flatMap((value) => unwrap(userId, value) ?? []);
      },

      put: (userId, record) => store.putMany(userId, [record]),

      async putMany(userId, written) {
        if (written.length === 0) return;
        const entries = written.map(
          (record) => [keyOf(userId, record.id), wrap(userId, record)] as const,
        );
        await records.putMany(namespace, entries);
        const ids = written.map((record) => record.id);
        await changed(userId, ids);
      },

      async edit<Rejection extends { kind: string }>(
        userId: string,
        id: string,
        decide: (record: Kept) => ActionResult<Kept, Rejection>,
      ) {
        const [answer] = await store.editMany(userId, [id], decide);
        return answer!;
      },

      async editMany<Rejection extends { kind: string }>(
        userId: string,
        ids: readonly string[],
        decide: (record: Kept) => ActionResult<Kept, Rejection>,
      ) {
        const answers: ActionResult<Kept, Rejection | NotFound>[] = [];
        const written: string[] = [];
        const keys = ids.map((id) => keyOf(userId, id));
        await records.changeMany(namespace, keys, (value) => {
          const record = unwrap(userId, value);
          const answer = record ? decide(record) : refused({ kind: 'not-found' as const });
          answers.push(answer);
          if (!answer.ok || answer.record === record) return value;
          written.push(answer.record.id);
          return wrap(userId, answer.record);
        });
        if (written.length > 0) await changed(userId, written);
        return answers;
      },

      async remove(userId, id) {
        await records.remove(namespace, keyOf(userId, id));
        await changed(userId, [id]);
      },

      async clearAccount(userId) {
        forgetKeptCount(userId);
        await records.clear(namespace, keyOf(userId, ''));
        await changed(userId, null);
      },

      watch: (userId, listener) => watchAccountList(store, namespace, userId, listener),
    };
    stores.set(records, store);
    return store;
  };
}

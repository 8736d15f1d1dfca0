import type { IDBPDatabase, IDBPObjectStore, IDBPTransaction } from 'idb';
import { Listeners } from '../../lib/listeners.ts';
import { openStores } from './open-stores.ts';

/** The client's own records and small texts, in one browser database of the page's origin. */

export const IDB_NAME = 'dudariva';
export const IDB_VERSION = 7;

export const IDB_NAMESPACES = [
  'waypoint',
  'boat',
  'maintenance',
  'kv',
  'route',
  'passage',
  'crew_connection',
  'crew_invite',
  'crew_consent',
  'offline_pack',
  'user_setting',
] as const;

export type Namespace = (typeof IDB_NAMESPACES)[number];

/**
 * What every namespace but "kv" holds, under the key "{userId}:{record id}", so that several
 * accounts can share the device.
 */
export type AccountRecordEnvelope<Kept> = { userId: string; record: Kept };

/**
 * Records by namespace and key. What is read is whatever an earlier release left there, so callers
 * check it. Every write answers once it is safely stored, and fails when the device refused it.
 */
export type RecordStore = {
  get(namespace: Namespace, key: string): Promise<unknown>;
  /** Every value, in ascending key order; with a prefix only those whose keys begin with it. */
  getAll(namespace: Namespace, prefix?: string): Promise<unknown[]>;
  /** The keys alone, in the same order: for values that are too large to read them all. */
  keys(namespace: Namespace, prefix?: string): Promise<string[]>;
  put(namespace: Namespace, key: string, value: unknown): Promise<void>;
  /** Stores all pairs or, on a failure, none. */
  putMany(namespace: Namespace, entries: readonly (readonly [string, unknown])[]): Promise<void>;
  /**
   * Replaces a value by what `edit` makes of it, in one step that no other writer can come between.
   * `edit` gets null for a missing value; null removes the value, and the value itself leaves it as
   * it is. Answers what is stored afterwards.
   */
  change<T>(namespace: Namespace, key: string, edit: (value: unknown) => T): Promise<T>;
  /** Changes several keys, one after the other: every edit is stored, or none. */
  changeMany(
    namespace: Namespace,
    keys: readonly string[],
    edit: (value: unknown, key: string) => unknown,
  ): Promise<void>;
  remove(namespace: Namespace, key: string): Promise<void>;
  /** Removes every value, or all whose keys begin with the prefix. */
  clear(namespace: Namespace, prefix?: string): Promise<void>;
  /**
   * Does the same in every namespace but "kv", and changes these texts of "kv", all in one step: what is
   * written before goes, what is written after stays, and a page that ends meanwhile has removed nothing.
   */
  clearAll(
    prefix: string,
    texts: readonly string[],
    edit: (value: unknown, key: string) => unknown,
  ): Promise<void>;
};

export type KvStore = {
  get(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  remove(key: string): Promise<void>;
};

export const webRecords: RecordStore = {
  get: async (namespace, key) => (await read(namespace, (store) => store.get(key))) ?? null,

  getAll: (namespace, prefix = '') =>
    read(namespace, (store) => store.getAll(keysBeginningWith(prefix))),

  keys: async (namespace, prefix = '') =>
    (await read(namespace, (store) => store.getAllKeys(keysBeginningWith(prefix)))).map(String),

  async put(namespace, key, value) {
    await writeAtOnce(namespace, (store) => store.put(value, key));
  },

  async putMany(namespace, entries) {
    if (entries.length === 0) return;
    await writeAtOnce(namespace, (store) => {
      // What fails here ends the transaction, and is told by it.
      for (const [key, value] of entries) store.put(value, key).catch(() => undefined);
    });
  },

  async change<T>(namespace: Namespace, key: string, edit: (value: unknown) => T) {
    let after: T;
    await webRecords.changeMany(namespace, [key], (value) => {
      after = edit(value);
      return after;
    });
    return after!;
  },

  async changeMany(namespace, keys, edit) {
    if (keys.length === 0) return;
    await write([namespace], async (transaction) => {
      await editEach(transaction.objectStore(namespace), keys, edit);
      transaction.commit();
    });
  },

  async remove(namespace, key) {
    await writeAtOnce(namespace, (store) => store.delete(key));
  },

  async clear(namespace, prefix = '') {
    await writeAtOnce(namespace, (store) => store.delete(keysBeginningWith(prefix)));
  },

  async clearAll(prefix, texts, edit) {
    await write(IDB_NAMESPACES, async (transaction) => {
      for (const namespace of IDB_NAMESPACES) {
        if (namespace === 'kv') continue;
        // What fails here ends the transaction, and is told by it.
        transaction
          .objectStore(namespace)
          .delete(keysBeginningWith(prefix))
          .catch(() => undefined);
      }
      await editEach(transaction.objectStore<Namespace>('kv'), texts, edit);
      transaction.commit();
    });
  },
};

/** Small texts under keys of their owners' choosing. */
export const webKv: KvStore = {
  async get(key) {
    const value = await webRecords.get('kv', key);
    return typeof value === 'string' ? value : null;
  },
  set: (key, value) => webRecords.put('kv', key, value),
  remove: (key) => webRecords.remove('kv', key),
};

let connection: Promise<IDBPDatabase> | null = null;
const ends = new Listeners();

/**
 * Hears when the browser ends the page's connection by itself: the disk is full, or it has found the
 * database damaged and thrown it away.
 */
export const onDatabaseEnd = ends.add;

/**
 * The page's one connection. On a full disk the browser ends it, and refuses to open another until
 * there is room again: so the next call always tries anew.
 */
function database(): Promise<IDBPDatabase> {
  if (connection) return connection;
  const forget = () => {
    connection = null;
  };
  connection = openStores(IDB_NAME, IDB_VERSION, IDB_NAMESPACES).then((opened) => {
    opened.onclose = () => {
      forget();
      ends.tell();
    };
    return opened;
  });
  connection.catch(forget);
  return connection;
}

const keysBeginningWith = (prefix: string): IDBKeyRange =>
  IDBKeyRange.bound(prefix, `${prefix}\uffff`);

type ReadableStore = IDBPObjectStore<unknown, [Namespace], Namespace, 'readonly'>;
type Writing = IDBPTransaction<unknown, Namespace[], 'readwrite'>;
type WritableStore = IDBPObjectStore<unknown, Namespace[], Namespace, 'readwrite'>;

/**
 * Everything is asked for at once, and the transaction told that nothing more will come. Left to end by
 * itself, it would wait for the page to have a moment, and all later ones behind it.
 */
async function read<T>(
  namespace: Namespace,
  ask: (store: ReadableStore) => Promise<T>,
): Promise<T> {
  const transaction = (await database()).transaction(namespace);
  // The requests' own promises report a failure.
  transaction.done.catch(() => undefined);
  const answer = ask(transaction.store);
  transaction.commit();
  return answer;
}

/** Writes without a look at what was there before. */
const writeAtOnce = (namespace: Namespace, act: (store: WritableStore) => unknown) =>
  write([namespace], (transaction) => {
    const answer = act(transaction.objectStore(namespace));
    transaction.commit();
    return answer;
  });

async function editEach(
  store: WritableStore,
  keys: readonly string[],
  edit: (value: unknown, key: string) => unknown,
): Promise<void> {
  const found: unknown[] = await Promise.all(keys.map((key) => store.get(key)));
  for (const [index, key] of keys.entries()) {
    const before = found[index] ?? null;
    const after = edit(before, key);
    if (after === before) continue;
    // What fails here ends the transaction, and is told by it.
    (after === null ? store.delete(key) : store.put(after, key)).catch(() => undefined);
  }
}

/**
 * Settles with the transaction, not with its requests: a full disk shows only when the transaction
 * is committed. A failure undoes all of it.
 */
async function write<T>(
  namespaces: readonly Namespace[],
  act: (transaction: Writing) => T | Promise<T>,
): Promise<T> {
  // Left to itself, a browser may say "complete" before the disk has it: a power cut would undo it.
  const transaction = (await database()).transaction([...namespaces], 'readwrite', {
    durability: 'strict',
  });
  const committed = transaction.done;
  committed.catch(() => undefined);
  try {
    const answer = await act(transaction);
    await committed;
    return answer;
  } catch (error) {
    try {
      transaction.abort();
    } catch {
      // The transaction has already ended.
    }
    throw error;
  }
}

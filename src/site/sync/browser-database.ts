/** The client's own records and small texts, in one browser database of the page's origin. */

export const IDB_NAME = 'dudariva';
export const IDB_VERSION = 7;
const OPEN_DEADLINE_MS = 5000;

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
  put(namespace: Namespace, key: string, value: unknown): Promise<void>;
  /** All of the pairs, or none. */
  putMany(namespace: Namespace, entries: readonly (readonly [string, unknown])[]): Promise<void>;
  /**
   * Replaces a value by what `edit` makes of it, in one step that no other writer can come between.
   * `edit` gets null for a missing value; null removes the value, and the value itself leaves it as
   * it is. Answers what is stored afterwards.
   */
  change<T>(namespace: Namespace, key: string, edit: (value: unknown) => T): Promise<T>;
  remove(namespace: Namespace, key: string): Promise<void>;
  /** Removes every value, or all whose keys begin with the prefix. */
  clear(namespace: Namespace, prefix?: string): Promise<void>;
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

  put: (namespace, key, value) => write(namespace, (store) => void store.put(value, key)),

  async putMany(namespace, entries) {
    if (entries.length === 0) return;
    await write(namespace, (store) => {
      for (const [key, value] of entries) store.put(value, key);
    });
  },

  async change<T>(namespace: Namespace, key: string, edit: (value: unknown) => T): Promise<T> {
    let after!: T;
    await write(namespace, (store, fail) => {
      const request = store.get(key);
      request.onsuccess = () => {
        try {
          const before: unknown = request.result ?? null;
          after = edit(before);
          if (after === null) store.delete(key);
          else if (after !== before) store.put(after, key);
        } catch (error) {
          fail(error);
        }
      };
    });
    return after;
  },

  remove: (namespace, key) => write(namespace, (store) => void store.delete(key)),

  clear: (namespace, prefix = '') =>
    write(namespace, (store) => void store.delete(keysBeginningWith(prefix))),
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

let connection: Promise<IDBDatabase> | null = null;

/**
 * The page's one connection, opened at the first call. A failed open stays failed until the page is
 * loaded again; a connection that the browser itself ended is opened anew.
 */
export function database(): Promise<IDBDatabase> {
  connection ??= openDatabase().then((opened) => {
    opened.onclose = () => {
      connection = null;
    };
    return opened;
  });
  return connection;
}

export function openDatabase(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const opening = `indexedDB.open("${IDB_NAME}", ${IDB_VERSION})`;
    let givenUp = false;
    const giveUp = (why: string) => {
      clearTimeout(deadline);
      givenUp = true;
      reject(new Error(`${opening} ${why} Close the other tabs and reload.`));
    };
    const deadline = setTimeout(
      () =>
        giveUp(
          `did not settle within ${OPEN_DEADLINE_MS} ms: most likely queued behind another tab's pending upgrade of this database.`,
        ),
      OPEN_DEADLINE_MS,
    );

    const request = indexedDB.open(IDB_NAME, IDB_VERSION);
    request.onupgradeneeded = () => {
      for (const name of IDB_NAMESPACES) {
        if (!request.result.objectStoreNames.contains(name)) request.result.createObjectStore(name);
      }
    };
    request.onblocked = () =>
      giveUp(
        'is blocked: another tab on this origin still holds the database at an older version.',
      );
    request.onsuccess = () => {
      clearTimeout(deadline);
      if (givenUp) request.result.close();
      else resolve(request.result);
    };
    request.onerror = () => {
      clearTimeout(deadline);
      reject(request.error ?? new Error('indexedDB.open failed'));
    };
  });
}

export function runRequest<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error ?? new Error('IndexedDB request failed'));
  });
}

const keysBeginningWith = (prefix: string): IDBKeyRange =>
  IDBKeyRange.bound(prefix, `${prefix}\uffff`);

async function read<T>(namespace: Namespace, ask: (store: IDBObjectStore) => IDBRequest<T>) {
  const transaction = (await database()).transaction(namespace, 'readonly');
  return runRequest(ask(transaction.objectStore(namespace)));
}

/**
 * Settles with the transaction, not with its requests: a full disk shows only when the transaction
 * is committed. `fail` undoes all of it.
 */
async function write(
  namespace: Namespace,
  act: (store: IDBObjectStore, fail: (why: unknown) => void) => void,
): Promise<void> {
  // Left to itself, a browser may say "complete" before the disk has it: a power cut would undo it.
  const transaction = (await database()).transaction(namespace, 'readwrite', {
    durability: 'strict',
  });
  await new Promise<void>((resolve, reject) => {
    const fail = (why: unknown) => {
      reject(why);
      transaction.abort();
    };
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error ?? new Error('IndexedDB request failed'));
    try {
      act(transaction.objectStore(namespace), fail);
    } catch (error) {
      fail(error);
    }
  });
}

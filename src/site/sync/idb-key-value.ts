/** Texts by key in a small browser database of their own. No operation ever fails its caller. */
export type IdbKeyValue = {
  get(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  remove(key: string): Promise<void>;
  /** Replaces a text by what `edit` makes of it, in one step that no other page can come between. */
  change(key: string, edit: (text: string | null) => string): Promise<void>;
};

/** Every operation opens a connection of its own and closes it; without a database nothing is kept. */
export function createIdbKeyValue(
  factory: IDBFactory | undefined,
  databaseName = 'dudariva-auth',
  storeName = 'session',
): IdbKeyValue {
  /** Runs one transaction and answers what `act` found once the transaction is complete. */
  async function run<T>(
    mode: IDBTransactionMode,
    fallback: T,
    act: (store: IDBObjectStore, found: (value: T) => void) => void,
  ): Promise<T> {
    const database = await openSmallDatabase(factory, databaseName, storeName);
    if (!database) return fallback;
    try {
      return await new Promise<T>((resolve, reject) => {
        let answer = fallback;
        const transaction = database.transaction(storeName, mode);
        transaction.oncomplete = () => resolve(answer);
        transaction.onabort = () => reject(transaction.error);
        act(transaction.objectStore(storeName), (value) => {
          answer = value;
        });
      });
    } catch {
      return fallback;
    } finally {
      database.close();
    }
  }

  return {
    get: (key) =>
      run<string | null>('readonly', null, (store, found) => {
        const request = store.get(key);
        request.onsuccess = () => found(textOrNull(request.result));
      }),
    set: (key, value) => run('readwrite', undefined, (store) => void store.put(value, key)),
    remove: (key) => run('readwrite', undefined, (store) => void store.delete(key)),
    change: (key, edit) =>
      run('readwrite', undefined, (store) => {
        const request = store.get(key);
        request.onsuccess = () => store.put(edit(textOrNull(request.result)), key);
      }),
  };
}

/** The page's database factory; undefined where the browser offers none or refuses it. */
export function pageIdbFactory(): IDBFactory | undefined {
  try {
    return globalThis.indexedDB ?? undefined;
  } catch {
    return undefined;
  }
}

const textOrNull = (value: unknown): string | null => (typeof value === 'string' ? value : null);

function openSmallDatabase(
  factory: IDBFactory | undefined,
  databaseName: string,
  storeName: string,
): Promise<IDBDatabase | null> {
  return new Promise((resolve) => {
    let givenUp = false;
    const giveUp = () => {
      givenUp = true;
      resolve(null);
    };
    try {
      const request = factory?.open(databaseName, 1);
      if (!request) return giveUp();
      request.onupgradeneeded = () => {
        if (!request.result.objectStoreNames.contains(storeName)) {
          request.result.createObjectStore(storeName);
        }
      };
      request.onsuccess = () => (givenUp ? request.result.close() : resolve(request.result));
      request.onerror = giveUp;
      request.onblocked = giveUp;
    } catch {
      giveUp();
    }
  });
}

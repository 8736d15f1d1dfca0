import type { IDBPDatabase } from 'idb';
import { textOrNull } from '../../lib/unknown-values.ts';
import { openStores } from './open-stores.ts';

/** Texts by key in a small browser database of their own. No operation ever fails its caller. */
export type IdbKeyValue = {
  get(key: string, patienceMs?: number): Promise<string | null>;
  /** False when that was not kept. */
  set(key: string, value: string): Promise<boolean>;
  /** False when it may still be there. */
  remove(key: string): Promise<boolean>;
  /**
   * Replaces a text by what `edit` makes of it, in one step that no other page can come between. False
   * when that was not kept.
   */
  change(key: string, edit: (text: string | null) => string): Promise<boolean>;
};

/** Nobody waits longer for a help that local storage can do without. */
const PATIENCE_MS = 2000;
/** A page that was too busy to hear the answer tries again after this. */
const REST_MS = 10_000;

/**
 * Every operation opens a connection of its own and closes it. Without a database nothing is kept;
 * nor, for a while, with one that didn't answer in time. One that fails at once, as on a full disk, is
 * asked again the next time.
 */
export function createIdbKeyValue(
  factory: IDBFactory | undefined,
  databaseName = 'dudariva-auth',
  storeName = 'session',
): IdbKeyValue {
  let restsUntil = factory === undefined ? Number.POSITIVE_INFINITY : 0;

  async function run<T>(
    fallback: T,
    use: (database: IDBPDatabase) => Promise<T>,
    deadlineMs = PATIENCE_MS,
  ): Promise<T> {
    if (performance.now() < restsUntil) return fallback;
    const options = { factory, deadlineMs };
    const database = await openStores(databaseName, 1, [storeName], options).catch((failure) => {
      if (!(failure instanceof DOMException)) restsUntil = performance.now() + REST_MS;
      return null;
    });
    if (!database) return fallback;
    try {
      return await use(database);
    } catch {
      return fallback;
    } finally {
      database.close();
    }
  }

  const change: IdbKeyValue['change'] = (key, edit) =>
    run(false, async (database) => {
      // On a boat, starting the engine may cut the computer's power.
      const options = { durability: 'strict' } as const;
      const transaction = database.transaction(storeName, 'readwrite', options);
      const { store, done } = transaction;
      const written = store.put(edit(textOrNull(await store.get(key))), key);
      // A page that is busy drawing would take a while to let it end by itself.
      transaction.commit();
      await Promise.all([written, done]);
      return true;
    });

  return {
    get: (key, patienceMs) =>
      run(null, async (database) => textOrNull(await database.get(storeName, key)), patienceMs),
    set: (key, value) => change(key, () => value),
    remove: (key) =>
      run(false, async (database) => {
        await database.delete(storeName, key);
        return true;
      }),
    change,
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

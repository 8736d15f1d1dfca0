import { createIdbKeyValue, type IdbKeyValue, pageIdbFactory } from '../storage/idb-key-value.ts';
import {
  type LocalStorageLike,
  pageLocalStorage,
  safeLocalTexts,
} from '../storage/local-storage.ts';

/** The storage that the backend client keeps its session in. */
export type MirroredStorage = {
  getItem(key: string): string | null | Promise<string | null>;
  setItem(key: string, value: string): Promise<void>;
  removeItem(key: string): Promise<void>;
  /** False where the browser keeps nothing for the site: nobody can stay signed in there. */
  keepsItems(): Promise<boolean>;
};

const PROBE_KEY = 'dudariva.probe';

/** Local storage, which answers at once, with a copy that is read, and put back, when it has lost a value. */
export function createMirroredStorage(
  local: LocalStorageLike | null,
  mirror: Pick<IdbKeyValue, 'get' | 'set' | 'remove'>,
): MirroredStorage {
  const texts = safeLocalTexts(local);
  let edits = 0;

  async function readCopy(key: string): Promise<string | null> {
    const before = edits;
    const copy = await mirror.get(key);
    // A sign-out while the copy was being read must not bring the old session back.
    if (edits !== before) return texts.read(key) ?? readCopy(key);
    if (copy !== null) texts.write(key, copy);
    return copy;
  }

  return {
    getItem: (key) => texts.read(key) ?? readCopy(key),
    async keepsItems() {
      texts.write(PROBE_KEY, 'kept');
      const isLocal = texts.read(PROBE_KEY) !== null;
      texts.remove(PROBE_KEY);
      if (isLocal) return true;
      await mirror.set(PROBE_KEY, 'kept');
      const copy = await mirror.get(PROBE_KEY);
      await mirror.remove(PROBE_KEY);
      return copy !== null;
    },
    async setItem(key, value) {
      edits += 1;
      texts.write(key, value);
      await mirror.set(key, value);
    },
    async removeItem(key) {
      edits += 1;
      texts.remove(key);
      await mirror.remove(key);
    },
  };
}

/** The one key under which the backend client keeps the session; its companions add a suffix. */
export const AUTH_STORAGE_KEY = 'dudariva.auth';

export const authSessionStorage = createMirroredStorage(
  pageLocalStorage(),
  createIdbKeyValue(pageIdbFactory()),
);

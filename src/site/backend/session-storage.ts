import { isFiniteNumber, membersOf, parseJson } from '../../lib/unknown-values.ts';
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

/** When a session runs out, in seconds; 0 for any other text. Of two sessions the later one is the newer. */
const endOf = (text: string | null): number => {
  const { expires_at: end } = membersOf(parseJson(text));
  return isFiniteNumber(end) ? end : 0;
};

/** What stays of a session that was given up: a kill may bring it back in local storage. */
const givenUp = (end: number): string => JSON.stringify({ expires_at: end });
const isGivenUp = (text: string): boolean => text === givenUp(endOf(text));

/**
 * Local storage with a copy, which is read when that has lost a value, and once by each page: a kill or a
 * power cut takes back what local storage heard in the seconds before.
 */
export function createMirroredStorage(
  local: LocalStorageLike | null,
  mirror: IdbKeyValue,
): MirroredStorage {
  const texts = safeLocalTexts(local);
  const looks = new Map<string, Promise<string | null>>();
  let edits = 0;

  async function readCopy(key: string): Promise<string | null> {
    const before = edits;
    const copy = await mirror.get(key);
    const text = texts.read(key);
    // A sign-out while the copy was being read must not bring the old session back.
    if (edits !== before) return text ?? readCopy(key);
    const isBehind = text === null || (endOf(copy) > 0 && endOf(copy) >= endOf(text));
    if (copy === null || !isBehind) return text;
    if (isGivenUp(copy)) {
      texts.remove(key);
      return null;
    }
    texts.write(key, copy);
    return copy;
  }

  return {
    async getItem(key) {
      const first = looks.get(key);
      if (!first) {
        const look = readCopy(key);
        looks.set(key, look);
        return look;
      }
      await first;
      return texts.read(key) ?? readCopy(key);
    },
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
      const end = endOf(texts.read(key));
      texts.remove(key);
      if (key !== AUTH_STORAGE_KEY) return mirror.remove(key);
      await mirror.change(key, (copy) => givenUp(Math.max(end, endOf(copy))));
    },
  };
}

/** The one key under which the backend client keeps the session; its companions add a suffix. */
export const AUTH_STORAGE_KEY = 'dudariva.auth';

export const authSessionStorage = createMirroredStorage(
  pageLocalStorage(),
  createIdbKeyValue(pageIdbFactory()),
);

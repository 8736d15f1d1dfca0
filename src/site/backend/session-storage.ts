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

/**
 * What stays of a session that was given up, in both places: a kill, a full disk or a database that opens
 * late may leave the session itself in one of them.
 */
const givenUp = (end: number): string => JSON.stringify({ expires_at: end });
const isGivenUp = (text: string | null): boolean => text === givenUp(endOf(text));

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

  /** A full disk takes no new text, but lets go of an old one. What fails is done with the next look. */
  const giveUpCopy = async (key: string, end: number) => {
    const isDone =
      (await mirror.change(key, (copy) => givenUp(Math.max(end, endOf(copy))))) ||
      (await mirror.remove(key));
    if (!isDone) looks.delete(key);
  };

  async function readCopy(key: string): Promise<string | null> {
    const before = edits;
    const copy = await mirror.get(key);
    const text = texts.read(key);
    // A sign-out while the copy was being read must not bring the old session back.
    if (edits !== before) return text ?? readCopy(key);
    if (copy === null || copy === text) return text;
    const lead = endOf(copy) - endOf(text);
    if (isGivenUp(text) && lead <= 0) {
      await giveUpCopy(key, endOf(text));
      return text;
    }
    const isBehind = text === null || (endOf(copy) > 0 && lead >= 0);
    if (!isBehind) return text;
    texts.write(key, copy);
    return copy;
  }

  return {
    async getItem(key) {
      const earlier = looks.get(key);
      const look = earlier ?? readCopy(key);
      looks.set(key, look);
      const found = await look;
      const text = earlier ? (texts.read(key) ?? (await readCopy(key))) : found;
      return isGivenUp(text) ? null : text;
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
      // What can't be overwritten may be somebody else's.
      if (!(await mirror.set(key, value))) await mirror.remove(key);
    },
    async removeItem(key) {
      edits += 1;
      if (key !== AUTH_STORAGE_KEY) {
        texts.remove(key);
        await mirror.remove(key);
        return;
      }
      const end = endOf(texts.read(key));
      texts.write(key, givenUp(end));
      await giveUpCopy(key, end);
    },
  };
}

/** The one key under which the backend client keeps the session; its companions add a suffix. */
export const AUTH_STORAGE_KEY = 'dudariva.auth';

export const authSessionStorage = createMirroredStorage(
  pageLocalStorage(),
  createIdbKeyValue(pageIdbFactory()),
);

import { readDesktopBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { asRecord, membersOf, parseJson } from '../../lib/unknown-values.ts';
import { createIdbKeyValue, type IdbKeyValue, pageIdbFactory } from './idb-key-value.ts';
import { type LocalStorageLike, pageLocalStorage, safeLocalTexts } from './local-storage.ts';

/** The device's small text preferences: read at once from local storage, with a copy that outlives it. */
export type DurablePrefs = {
  /** Local storage only; never waits and never fails. */
  read(key: string): string | null;
  /** Falls back on the copy, and puts what it finds there back into local storage. */
  readDurable(key: string): Promise<string | null>;
  write(key: string, value: string): void;
  remove(key: string): void;
  /** Brings local storage up to the copy: after a kill it may lack the last seconds, or everything. */
  hydrate(): Promise<void>;
  /** Settles once every change made so far is in the copy, or has failed to get there. */
  flush(): Promise<void>;
};

/** What was removed is null, so that it doesn't come back either. */
export type PrefMap = Record<string, string | null>;

/** In local storage: when that was last changed. */
const CHANGED_AT = 'dudariva.preferences.changedAt';
/** In the copy: when each preference was. A kill takes back what local storage heard of last. */
const CHANGES = 'dudariva.preferences.changes';
/** A start that keeps the whole computer busy may take this long to answer. */
const LATE_MS = 60_000;
const timesIn = (changes: string | null | undefined) => membersOf(parseJson(changes ?? null));

/** The copy: one map of every preference, changed in single steps. */
export type PrefMapStore = {
  read(patienceMs?: number): Promise<PrefMap | null>;
  /** False when the change was not kept. */
  change(edit: (map: PrefMap) => PrefMap): Promise<boolean>;
};

export function createDurablePrefs(
  local: LocalStorageLike | null,
  map: PrefMapStore,
): DurablePrefs {
  const texts = safeLocalTexts(local);
  let changes: Promise<void> = Promise.resolve();
  const put = (key: string, value: string | null) =>
    value === null ? texts.remove(key) : texts.write(key, value);
  const changedAt = () => Number(texts.read(CHANGED_AT)) || 0;
  /** What the copy doesn't know yet: all of it goes there in one step, or with the next change. */
  const unsaved = new Map<string, { value: string | null; at: number }>();
  const save = async () => {
    const edits = [...unsaved];
    if (edits.length === 0) return;
    const isSaved = await map.change((prefs) => {
      const values = edits.map(([key, { value }]) => [key, value]);
      const times = edits.map(([key, { at }]) => [key, at]);
      const changes = { ...timesIn(prefs[CHANGES]), ...Object.fromEntries(times) };
      return { ...prefs, ...Object.fromEntries(values), [CHANGES]: JSON.stringify(changes) };
    });
    for (const [key, edit] of edits) if (isSaved && unsaved.get(key) === edit) unsaved.delete(key);
  };
  /** What this page has chosen: a copy that answers late knows nothing better. */
  const chosen = new Set<string>();
  const change = (key: string, value: string | null) => {
    chosen.add(key);
    // Later than the last one, though the clock may have been set back.
    const at = Math.max(Date.now(), changedAt() + 1);
    put(key, value);
    texts.write(CHANGED_AT, String(at));
    unsaved.set(key, { value, at });
    changes = changes.then(save).catch(() => undefined);
  };

  /** The map with every change made so far in it, also with those made while it was being read. */
  async function readMap(): Promise<PrefMap> {
    const before = changes;
    await before;
    const prefs = await map.read().catch(() => null);
    return before === changes ? (prefs ?? {}) : readMap();
  }

  return {
    read: texts.read,
    async readDurable(key) {
      const value = texts.read(key);
      if (value !== null) return value;
      const prefs = await readMap();
      // A preference named like a member of every object ("constructor") must not find that member.
      const copy = Object.hasOwn(prefs, key) ? (prefs[key] ?? null) : null;
      if (copy !== null) texts.write(key, copy);
      return copy;
    },
    write: change,
    remove: (key) => change(key, null),
    async hydrate() {
      const known = changedAt();
      const { [CHANGES]: changes, ...prefs } = (await map.read(LATE_MS)) ?? {};
      const times = timesIn(changes);
      for (const [key, value] of Object.entries(prefs)) {
        const text = texts.read(key);
        const isBehind = text === null || Number(times[key]) > known;
        if (!isBehind || text === value || chosen.has(key)) continue;
        put(key, value);
        // What is drawn already may show it.
        if (typeof window !== 'undefined')
          window.dispatchEvent(new StorageEvent('storage', { key }));
      }
    },
    flush: () => changes,
  };
}

/** Keeps the map as one JSON text under the key "v1". */
export function createPrefMapStore(texts: Pick<IdbKeyValue, 'get' | 'change'>): PrefMapStore {
  return {
    read: async (patienceMs) => parsePrefMap(await texts.get('v1', patienceMs)),
    change: (edit) => texts.change('v1', (text) => JSON.stringify(edit(parsePrefMap(text) ?? {}))),
  };
}

export const durablePrefs = createDurablePrefs(
  pageLocalStorage(),
  createPrefMapStore(createIdbKeyValue(pageIdbFactory(), 'dudariva-device', 'prefs')),
);

/** True for a page that the desktop application serves from its own scheme. */
export function isDesktopPackaging(protocol: string = logicalProtocol()): boolean {
  return protocol !== 'http:' && protocol !== 'https:';
}

/**
 * What the client waits for before it draws: null on the web; in the desktop application the
 * preferences put back into local storage, or `limitMs`, whichever comes first.
 */
export function hydrateDurablePrefs(
  prefs: Pick<DurablePrefs, 'hydrate'> = durablePrefs,
  protocol: string = logicalProtocol(),
  limitMs = 2000,
): Promise<void> | null {
  if (!isDesktopPackaging(protocol)) return null;
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, limitMs);
    void prefs
      .hydrate()
      .catch(() => undefined)
      .then(() => {
        clearTimeout(timer);
        resolve();
      });
  });
}

/**
 * The desktop's pages belong to the scheme "app", whatever address the window that hosts them
 * reaches them under; the window's bridge tells them apart from the web site.
 */
function logicalProtocol(): string {
  if (readDesktopBridge()) return 'app:';
  return typeof location === 'undefined' ? 'https:' : location.protocol;
}

function parsePrefMap(text: string | null): PrefMap | null {
  const map = asRecord(parseJson(text));
  return (
    map &&
    Object.fromEntries(
      Object.entries(map).filter(
        (entry): entry is [string, string | null] =>
          entry[1] === null || typeof entry[1] === 'string',
      ),
    )
  );
}

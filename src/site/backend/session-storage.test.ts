/*
 * Runs the mirrored session storage and the durable device preferences against an in-memory
 * IndexedDB and a local storage that can be emptied, refused or set back. Local storage and the
 * database factory are shared variables, renewed before each test. A second storage or preferences
 * object over the same pair stands for another page or a restart, because what a page remembers
 * lives in that object. A kill is played by putting older contents into local storage while the
 * database keeps the newer ones.
 */
import 'fake-indexeddb/auto';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import {
  createDurablePrefs,
  createPrefMapStore,
  hydrateDurablePrefs,
} from '../storage/durable-prefs.ts';
import { createIdbKeyValue } from '../storage/idb-key-value.ts';
import { createMirroredStorage } from './session-storage.ts';

/** Local storage that can be cleared under the feet of its users. */
class FakeLocal extends Map<string, string> {
  /**
   * Real local storage answers null for a missing key, where a Map gives undefined.
   */
  getItem = (key: string) => this.get(key) ?? null;
  setItem = (key: string, value: string) => void this.set(key, value);
  removeItem = (key: string) => void this.delete(key);
}

/**
 * Stands for a browser that refuses local storage: reading, writing and removing all throw.
 */
const brokenLocal = {
  getItem: (): string => {
    throw new Error('refused');
  },
  setItem: () => {
    throw new Error('refused');
  },
  removeItem: () => {
    throw new Error('refused');
  },
};

let factory: IDBFactory;
let local: FakeLocal;
beforeEach(() => {
  // A new factory holds no databases, so nothing that one test stored reaches the next.
  factory = new IDBFactory();
  local = new FakeLocal();
});

describe('the session storage', () => {
  it('finds a session that local storage has lost, and puts it back', async () => {
    const storage = createMirroredStorage(local, createIdbKeyValue(factory));
    await storage.setItem('dudariva.auth', 'session');
    expect(await storage.getItem('dudariva.auth')).toBe('session');
    // The storage has had its first look at the copy by now, so the next read finds local storage
    // empty and must go to the copy again.
    local.clear();
    expect(await storage.getItem('dudariva.auth')).toBe('session');
    expect(local.getItem('dudariva.auth')).toBe('session');
    await storage.removeItem('dudariva.auth');
    // What remains in both places is a marker with an end of 0, since 'session' is no JSON with an
    // end time. The storage reads that marker as null.
    expect(await storage.getItem('dudariva.auth')).toBeNull();
  });

  it('does not bring a session back that is signed out while it is being read', async () => {
    const storage = createMirroredStorage(local, createIdbKeyValue(factory));
    await storage.setItem('dudariva.auth', 'session');
    local.clear();
    // Not awaited on purpose: the read of the copy is under way when the removal raises the edit
    // count. The read then sees that the count has changed and takes what local storage holds now,
    // the marker.
    const reading = storage.getItem('dudariva.auth');
    await storage.removeItem('dudariva.auth');
    expect(await reading).toBeNull();
    expect(local.getItem('dudariva.auth')).not.toBe('session');
  });

  it.each([
    { disk: 'takes nothing new', letsGo: true },
    { disk: 'answers nothing yet', letsGo: false },
  ])('ends a session for good while the disk $disk', async ({ letsGo }) => {
    const disk = createIdbKeyValue(factory);
    const session = JSON.stringify({ refresh_token: 'r', expires_at: 9 });
    await createMirroredStorage(local, disk).setItem('dudariva.auth', session);
    // With `change` failing, the marker cannot be written to the copy. In the first case the copy
    // can still be removed; in the second that fails too, and the storage must forget its look so
    // that the next read tries again.
    const trouble = { ...disk, change: async () => false };
    if (!letsGo) trouble.remove = async () => false;
    const page = createMirroredStorage(local, trouble);
    expect(await page.getItem('dudariva.auth')).toBe(session);
    await page.removeItem('dudariva.auth');
    // Changes the very object that `page` holds, so the same page now meets a working disk.
    Object.assign(trouble, disk);
    expect(await page.getItem('dudariva.auth')).toBeNull();
    // The next start may be one that finds nothing but the copy.
    local.clear();
    expect(await createMirroredStorage(local, disk).getItem('dudariva.auth')).toBeNull();
  });

  it('leaves no older session behind a newer one that the disk has no room for', async () => {
    const disk = createIdbKeyValue(factory);
    const session = (name: string, end: number) => JSON.stringify({ name, expires_at: end });
    await createMirroredStorage(local, disk).setItem('dudariva.auth', session('ann', 9));
    // Ann's copy ends at 9 and Dan's session at 5, so judged by end time the copy would lead by 4
    // and win. It must therefore be removed when it cannot be overwritten; `remove` still works
    // here.
    const full = { ...disk, set: async () => false };
    // The clock was set back meanwhile.
    await createMirroredStorage(local, full).setItem('dudariva.auth', session('dan', 5));
    expect(await createMirroredStorage(local, disk).getItem('dudariva.auth')).toMatch('dan');
  });

  it('goes on after a kill as it was left, though local storage has lost the last seconds', async () => {
    // Every call gives a new page with its look at the copy still to come, over whatever `local`
    // holds at that moment.
    const open = () => createMirroredStorage(local, createIdbKeyValue(factory));
    const session = (end: number) =>
      JSON.stringify({ refresh_token: `until ${end}`, expires_at: end });
    const kill = (onDisk: [string, string][]) => {
      local = new FakeLocal(onDisk);
      return open().getItem('dudariva.auth');
    };
    await open().setItem('dudariva.auth', session(1));
    const before = [...local];
    await open().setItem('dudariva.auth', session(2));
    // Local storage is back at end 1 and the copy is at 2: a lead of 1, so the copy wins.
    expect(await kill(before)).toBe(session(2));
    const renewed = [...local];
    // The second removal meets a marker in place of a session and must keep its end of 2. With a
    // lower end the marker would lose to the session that the kill brings back.
    for (let i = 0; i < 2; i += 1) await open().removeItem('dudariva.auth');
    // Session and marker both end at 2, and on a tie the copy counts, so the sign-out holds.
    expect(await kill(renewed)).toBeNull();
    expect(local.getItem('dudariva.auth')).not.toMatch('refresh_token');
    // The copy may have missed the next sign-in, as on a full disk.
    expect(await kill([['dudariva.auth', session(3)]])).toBe(session(3));
  });

  it('does not go on with an old session when the new one does not fit', async () => {
    const storage = createMirroredStorage(local, createIdbKeyValue(factory));
    await storage.setItem('dudariva.auth', 'old');
    // Neither text has an end time, so the copy could not win over an 'old' that is still
    // readable. The refused write must leave no such text behind.
    local.setItem = brokenLocal.setItem;
    await storage.setItem('dudariva.auth', 'new');
    expect(await storage.getItem('dudariva.auth')).toBe('new');
  });

  it('does not wait for good for a database that never opens', async () => {
    vi.useFakeTimers();
    // The request never reports success or failure, so the database stays unopened for good.
    vi.spyOn(factory, 'open').mockReturnValue({} as IDBOpenDBRequest);
    const storage = createMirroredStorage(local, createIdbKeyValue(factory));
    const first = storage.setItem('dudariva.auth', 'session');
    await vi.advanceTimersByTimeAsync(2000);
    await first;
    // The fake clock is not moved again, so this write would hang if it waited for the database as
    // the first one did.
    await storage.setItem('dudariva.auth', 'renewed');
    expect(await storage.getItem('dudariva.auth')).toBe('renewed');
    vi.useRealTimers();
  });

  it('works with either store missing or refused', async () => {
    const withoutDatabase = createMirroredStorage(local, createIdbKeyValue(undefined));
    await withoutDatabase.setItem('a', '1');
    expect(await withoutDatabase.getItem('a')).toBe('1');
    const withoutLocal = createMirroredStorage(brokenLocal, createIdbKeyValue(factory));
    await withoutLocal.setItem('a', '2');
    expect(await withoutLocal.getItem('a')).toBe('2');
    const withNeither = createMirroredStorage(brokenLocal, createIdbKeyValue(undefined));
    // The probe must be readable again from one of the two places: local storage for the first,
    // the copy for the second, nowhere for the third.
    const keep = [withoutDatabase, withoutLocal, withNeither].map((each) => each.keepsItems());
    expect(await Promise.all(keep)).toEqual([true, true, false]);
  });
});

describe('the device preferences', () => {
  // The default is looked up at each call, so a test that replaces `local` gets the new one. The
  // pages share one database through `factory`.
  const open = (storage: typeof brokenLocal | FakeLocal | null = local) =>
    createDurablePrefs(
      storage,
      createPrefMapStore(createIdbKeyValue(factory, 'dudariva-device', 'prefs')),
    );

  it('survive a loss of local storage, and a removal is final', async () => {
    const prefs = open();
    prefs.write('theme', 'dusk');
    prefs.write('units', 'imperial');
    prefs.remove('theme');
    expect(prefs.read('units')).toBe('imperial');
    await prefs.flush();
    local.clear();
    // A plain read sees local storage alone; `readDurable` goes on to the copy and puts the value
    // back.
    expect(prefs.read('units')).toBeNull();
    expect(await prefs.readDurable('units')).toBe('imperial');
    expect(prefs.read('units')).toBe('imperial');
    expect(await prefs.readDurable('theme')).toBeNull();
    // Plain objects inherit this name, and it must not pass for a stored preference.
    expect(await prefs.readDurable('constructor')).toBeNull();
  });

  it('loses neither of two changes made by two pages at once', async () => {
    const [one, two] = [open(), open()];
    one.write('a', '1');
    two.write('b', '2');
    // Whichever change lands second must keep the key that the first one added.
    await Promise.all([one.flush(), two.flush()]);
    local.clear();
    await open().hydrate();
    expect(Object.fromEntries(local)).toMatchObject({ a: '1', b: '2' });
  });

  it('reach the copy later when it could not be written', async () => {
    const map = createPrefMapStore(createIdbKeyValue(factory, 'dudariva-device', 'prefs'));
    let isFull = true;
    // While the disk is full the edit is not even run, and the answer is false.
    const change: typeof map.change = async (edit) => !isFull && map.change(edit);
    const prefs = createDurablePrefs(local, { ...map, change });
    prefs.write('mark', 'missed');
    await prefs.flush();
    isFull = false;
    // This write must also bring along 'mark', which the copy has missed.
    prefs.write('theme', 'dusk');
    await prefs.flush();
    local.clear();
    await open().hydrate();
    expect(Object.fromEntries(local)).toMatchObject({ mark: 'missed', theme: 'dusk' });
  });

  it('never fail when local storage does', async () => {
    const prefs = open(brokenLocal);
    prefs.write('a', '1');
    expect(prefs.read('a')).toBeNull();
    expect(await prefs.readDurable('a')).toBe('1');
  });

  it('are put back before the desktop draws, without overruling what is there', async () => {
    const before = open();
    before.write('kept', 'old');
    before.write('lost', 'found');
    await before.flush();
    // Both changes go past the preferences, so the copy still says 'old' for 'kept'.
    local.delete('lost');
    local.setItem('kept', 'new');
    // Null means that there is nothing to wait for under this protocol.
    expect(hydrateDurablePrefs(open(), 'https:')).toBeNull();
    await hydrateDurablePrefs(open(), 'app:');
    expect(Object.fromEntries(local)).toMatchObject({ kept: 'new', lost: 'found' });
  });

  it('go on after a kill as they were left, though local storage has lost the last seconds', async () => {
    const prefs = open();
    prefs.write('mark', 'first');
    prefs.write('route', 'old');
    prefs.write('depth', 'old');
    await prefs.flush();
    // The copy may have missed a change, as on a full disk.
    createDurablePrefs(local, { read: async () => null, change: async () => false }).write(
      'depth',
      'new',
    );
    // What the kill will leave: 'mark' and 'route' are behind the copy, while 'depth' is ahead of
    // it.
    const onDisk = [...local];
    prefs.write('mark', 'second');
    prefs.remove('route');
    await prefs.flush();
    local = new FakeLocal(onDisk);
    await open().hydrate();
    expect(Object.fromEntries(local)).toMatchObject({ mark: 'second', depth: 'new' });
    expect(local.getItem('route')).toBeNull();
  });

  it('go on as they were left also when the copy answers after the first new choices', async () => {
    const prefs = open();
    for (const key of ['mark', 'theme', 'depth']) prefs.write(key, 'old');
    await prefs.flush();
    const onDisk = [...local];
    for (const key of ['mark', 'theme', 'depth']) prefs.write(key, 'before the kill');
    await prefs.flush();
    local = new FakeLocal(onDisk);
    const copy = createPrefMapStore(createIdbKeyValue(factory, 'dudariva-device', 'prefs'));
    // Answers only a caller that is ready to wait more than ten seconds, so a first look with less
    // patience finds nothing and hydration must ask again.
    const read = async (patienceMs = 2000) => (patienceMs > 10_000 ? copy.read() : null);
    const page = createDurablePrefs(local, { ...copy, read });
    // Not awaited yet, so that the next two choices are made before the copy answers. They must
    // win, while the untouched 'theme' comes from the copy.
    const hydrated = page.hydrate();
    page.write('mark', 'since');
    page.remove('depth');
    await hydrated;
    expect(Object.fromEntries(local)).toMatchObject({ mark: 'since', theme: 'before the kill' });
    expect(local.getItem('depth')).toBeNull();
  });

  it('hold the desktop back for two seconds at most', async () => {
    vi.useFakeTimers();
    const drawn = vi.fn();
    // This hydration never ends, so only the time limit can let the drawing go on.
    void hydrateDurablePrefs({ hydrate: () => new Promise(() => {}) }, 'app:')?.then(drawn);
    await vi.advanceTimersByTimeAsync(1999);
    expect(drawn).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1);
    expect(drawn).toHaveBeenCalled();
    vi.useRealTimers();
  });
});

import type { BuildTags } from '../build-tags.ts';
import { GuardedCache } from './guarded-cache.ts';

const CACHE_NAME_PREFIX = 'zavo-tiles-v2-';
/** An older naming, by build alone. */
const LEGACY_CACHE_NAME_PREFIX = 'zavo-tiles-v1-';

const cacheNameFor = (tileSet: string, build: string): string =>
  `${CACHE_NAME_PREFIX}${tileSet}-${build}`;

/** The build of each tile set that this origin has tiles of, of two the later one. */
export async function storedBuilds(caches: Pick<CacheStorage, 'keys'>): Promise<BuildTags> {
  const names = await caches.keys();
  return Object.fromEntries(
    names
      .filter((name) => name.startsWith(CACHE_NAME_PREFIX))
      .map((name) => name.slice(CACHE_NAME_PREFIX.length).split(/-(.*)/, 2)),
  );
}

/** Where a tile finds no room, old ones give way: the user's own records need some, too. */
export async function keepTile(cache: GuardedCache, url: string, answer: Response): Promise<void> {
  const failure: unknown = await cache.put(url, answer).catch((reason: unknown) => reason);
  if (failure instanceof Error && failure.name === 'QuotaExceededError') await cache.giveRoom();
}

/** One cache of tiles for each tile set and build; what no page draws any more is deleted. */
export class TileCaches {
  readonly #caches: CacheStorage;
  /** The cache of each tile set, as last told by a page or found again after a restart. */
  #active = new Map<string, GuardedCache>();
  /** The caches of the last message, joined; null until a page has told this worker anything. */
  #armed: string | null = null;

  constructor(caches: CacheStorage) {
    this.#caches = caches;
  }

  /**
   * Takes over the builds that a page draws. The new caches count at once; the answer settles when
   * the others are gone. A page that draws from the device names none, which changes nothing.
   */
  async setBuilds(builds: unknown): Promise<void> {
    if (typeof builds !== 'object' || builds === null) return;
    const next = new Map(
      Object.entries(builds)
        .filter((entry): entry is [string, string] => typeof entry[1] === 'string' && !!entry[1])
        .sort(([a], [b]) => (a < b ? -1 : 1))
        .map(([tileSet, build]) => [tileSet, this.#cacheOf(tileSet, cacheNameFor(tileSet, build))]),
    );
    const names = [...next.values()].map(({ name }) => name);
    if (names.length === 0 || names.join('|') === this.#armed) return;
    this.#armed = names.join('|');
    this.#active = next;
    await this.#deleteWhere((name) => name.startsWith(CACHE_NAME_PREFIX) && !names.includes(name));
  }

  async deleteLegacy(): Promise<void> {
    await this.#deleteWhere((name) => name.startsWith(LEGACY_CACHE_NAME_PREFIX));
  }

  /** Null when the set's tiles are not kept now, or the browser refuses. */
  async open(tileSet: string): Promise<GuardedCache | null> {
    return this.#active.get(tileSet) ?? this.#findAgain(tileSet).catch(() => null);
  }

  /** A restarted worker goes on with the one cache that the last message left. */
  async #findAgain(tileSet: string): Promise<GuardedCache | null> {
    if (this.#armed !== null) return null;
    const all = await this.#caches.keys();
    const [only, ...more] = all.filter((name) => name.startsWith(cacheNameFor(tileSet, '')));
    // A page may have spoken meanwhile.
    if (this.#armed !== null) return this.#active.get(tileSet) ?? null;
    if (!only || more.length > 0) return null;
    const cache = this.#cacheOf(tileSet, only);
    this.#active.set(tileSet, cache);
    return cache;
  }

  /** The same as before while its name is: it knows whether the cache answers. */
  #cacheOf(tileSet: string, name: string): GuardedCache {
    const active = this.#active.get(tileSet);
    return active?.name === name ? active : new GuardedCache(this.#caches, name);
  }

  async #deleteWhere(isStale: (name: string) => boolean): Promise<void> {
    const names = await this.#caches.keys();
    await Promise.all(names.filter(isStale).map((name) => this.#caches.delete(name)));
  }
}

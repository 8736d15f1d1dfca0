import { withinMs } from '../../../lib/within-ms.ts';

/** How long a cache may keep a request from the network. */
const PATIENCE_MS = 2_000;
/** How long it is waited for while the network has nothing either: the first look may wake a disk. */
const LAST_PATIENCE_MS = 10_000;
const MAX_HELD = 400;
/** The part of the oldest answers that gives way at once on a full device. */
const GIVING_WAY = 0.05;
/**
 * A cache is given up after so many steps without an answer to one question. They are counted, since a
 * computer that sleeps gives it no time to answer.
 */
const STEP_MS = 5_000;
const STEPS_TO_GIVE_UP = 12;

/**
 * One of the browser's caches, passed over while it is silent: the disk may be slow. Where a page was
 * killed while the worker wrote, Chromium may leave a cache that answers nothing until the browser's next
 * start; to delete it works. What the network brings meanwhile is held in memory, and can take its place.
 */
export class GuardedCache {
  readonly name: string;
  readonly #caches: CacheStorage;
  /** The first question that nothing has come after. */
  #asked: { at: number; answering: Promise<unknown> } | null = null;
  #isSilent = false;
  readonly #held = new Map<string, Response>();
  #outlasting: Promise<void> | null = null;
  #isGivingRoom = false;

  constructor(caches: CacheStorage, name: string) {
    this.#caches = caches;
    this.name = name;
  }

  async match(url: string, patienceMs = PATIENCE_MS): Promise<Response | undefined> {
    return this.#held.get(url)?.clone() ?? this.ask((cache) => cache.match(url), patienceMs);
  }

  /** The network's answer; from a cache that was passed over its own, if that comes first after all. */
  async unlessFound(asking: Promise<Response>, url: string): Promise<Response> {
    if (!this.#isSilent) return asking;
    const late = this.match(url, LAST_PATIENCE_MS).then((found) => found ?? Promise.reject());
    return Promise.any([asking, late]).catch(() => asking);
  }

  async put(url: string, answer: Response): Promise<void> {
    if (!this.#isSilent) {
      this.#held.delete(url);
      await (await this.#open()).put(url, answer);
    } else if (this.#held.size < MAX_HELD) this.#held.set(url, answer);
  }

  /** Undefined when there is no answer in time. */
  async ask<T>(
    question: (cache: Cache) => Promise<T>,
    patienceMs = PATIENCE_MS,
  ): Promise<T | undefined> {
    const now = performance.now();
    const left = (this.#asked?.at ?? now) + patienceMs - now;
    const passOver = () => {
      // Another question may have had its answer meanwhile.
      this.#isSilent = this.#asked !== null;
      return undefined;
    };
    if (left <= 0) return passOver();
    const answering = this.#open()
      .then(question)
      .finally(() => this.#noteAnswer());
    this.#asked ??= { at: now, answering };
    return withinMs(left, answering, passOver).catch(() => undefined);
  }

  /**
   * Deletes the oldest answers. To look through thousands takes seconds: it is done once for all that
   * find no room, and the cache doesn't pass for silent meanwhile.
   */
  async giveRoom(): Promise<void> {
    if (this.#isGivingRoom) return;
    this.#isGivingRoom = true;
    try {
      const cache = await this.#open();
      const keys = await cache.keys();
      const oldest = keys.slice(0, Math.ceil(keys.length * GIVING_WAY));
      await Promise.all(oldest.map((key) => cache.delete(key)));
    } catch {
      // The next one that finds no room tries again.
    } finally {
      this.#isGivingRoom = false;
    }
  }

  /**
   * Settles when the cache isn't silent any more: it has answered, or a new one has taken the place of one
   * that is dead. What was held is in there by then.
   */
  outlast(): Promise<void> {
    this.#outlasting ??= this.#outlast()
      // A browser that refuses is asked again with the next tile.
      .catch(() => undefined)
      .finally(() => {
        this.#outlasting = null;
      });
    return this.#outlasting;
  }

  async #outlast(): Promise<void> {
    while (this.#isSilent) {
      const isDead = !(await this.#answersAtLast());
      const isThere = await this.#caches.has(this.name);
      // Without a line nothing takes its place, and after the browser's next start it may answer again.
      if (isDead && isThere && this.#held.size === 0) return;
      // A page that draws a newer build has deleted it, and it must not come back.
      if (!isThere) this.#held.clear();
      if (isDead) await this.#giveUp();
      for (const [url, answer] of this.#held) {
        await this.ask((cache) => cache.put(url, answer.clone()));
        if (this.#isSilent) break;
        this.#held.delete(url);
      }
    }
  }

  async #answersAtLast(): Promise<boolean> {
    const asked = this.#asked;
    for (let step = 0; asked && asked === this.#asked; step += 1) {
      if (step === STEPS_TO_GIVE_UP) return false;
      await withinMs<unknown>(STEP_MS, asked.answering, () => null).catch(() => null);
    }
    return true;
  }

  /** Stores what is held. A cache that is still silent gives way if all that is needed is there. */
  async storeHeld(needed: readonly string[]): Promise<void> {
    if (this.#held.size === 0) return;
    if (this.#isSilent) {
      if (!needed.every((url) => this.#held.has(url))) return;
      await this.#giveUp();
    }
    const held = [...this.#held];
    this.#held.clear();
    for (const [url, answer] of held) await this.put(url, answer);
  }

  async #giveUp(): Promise<void> {
    await this.#caches.delete(this.name);
    this.#noteAnswer();
  }

  #noteAnswer(): void {
    this.#asked = null;
    this.#isSilent = false;
  }

  #open(): Promise<Cache> {
    return this.#caches.open(this.name);
  }
}

import { withinMs } from '../../../lib/within-ms.ts';

/** How long a cache may keep a request from the network. */
const PATIENCE_MS = 2_000;
/** How long it is waited for while the network has nothing either: the first look may wake a disk. */
const LAST_PATIENCE_MS = 10_000;
const MAX_HELD = 400;

/**
 * One of the browser's caches, passed over while it is silent. Where a page was killed while the worker
 * wrote, Chromium may leave a cache that answers nothing until the browser's next start; to delete it
 * works. What the network brings meanwhile is held in memory, and can take its place.
 */
export class GuardedCache {
  readonly name: string;
  readonly #caches: CacheStorage;
  /** When the first question was asked that nothing has come after. */
  #openSince: number | null = null;
  #isSilent = false;
  readonly #held = new Map<string, Response>();
  /** Requests that have gone past the silent cache, and whether one of the last ones has failed. */
  #underWay = 0;
  #hasFailed = false;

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
    this.#follow(asking);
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
    this.#openSince ??= performance.now();
    const left = this.#openSince + patienceMs - performance.now();
    const passOver = () => {
      this.#isSilent = true;
      return undefined;
    };
    if (left <= 0) return passOver();
    const answering = this.#open()
      .then(question)
      .finally(() => this.#noteAnswer());
    return withinMs(left, answering, passOver).catch(() => undefined);
  }

  /** The same as `storeHeld`, once everything has come that was asked for. */
  async storeWhole(): Promise<void> {
    if (this.#underWay === 0 && !this.#hasFailed) await this.storeHeld([]);
  }

  /** Stores what is held. A cache that is still silent gives way if all that is needed is there. */
  async storeHeld(needed: readonly string[]): Promise<void> {
    if (this.#held.size === 0) return;
    if (this.#isSilent) {
      if (!needed.every((url) => this.#held.has(url))) return;
      await this.#caches.delete(this.name);
      this.#noteAnswer();
    }
    const held = [...this.#held];
    this.#held.clear();
    for (const [url, answer] of held) await this.put(url, answer);
  }

  #follow(asking: Promise<unknown>): void {
    if (this.#underWay === 0) this.#hasFailed = false;
    this.#underWay += 1;
    const end = (hasFailed: boolean) => {
      this.#underWay -= 1;
      this.#hasFailed ||= hasFailed;
    };
    asking.then(
      () => end(false),
      () => end(true),
    );
  }

  #noteAnswer(): void {
    this.#openSince = null;
    this.#isSilent = false;
  }

  #open(): Promise<Cache> {
    return this.#caches.open(this.name);
  }
}

interface Kept {
  answers: Map<string, Response>;
  /** What every question waits for. */
  ready: Promise<void>;
}

const urlOf = (key: string | Request) => (typeof key === 'string' ? key : key.url);

/** As much of the browser's caches as the worker uses. */
export class TrialCaches {
  /** Every address that was written, in that order. */
  readonly written: string[] = [];
  readonly #kept = new Map<string, Kept>();

  readonly storage = {
    has: async (name: string) => this.#kept.has(name),
    keys: async () => [...this.#kept.keys()],
    delete: async (name: string) => this.#kept.delete(name),
    open: async (name: string) => {
      const kept = this.#kept.get(name) ?? { answers: new Map(), ready: Promise.resolve() };
      this.#kept.set(name, kept);
      return this.#cacheOf(kept);
    },
  } as Partial<CacheStorage> as CacheStorage;

  /** Has a cache answer nothing more, as where a page was killed; the result lets it speak again. */
  silence(name: string): () => void {
    let speak = () => {};
    this.#kept.get(name)!.ready = new Promise((resolve) => {
      speak = resolve;
    });
    return speak;
  }

  #cacheOf(kept: Kept): Cache {
    const { answers } = kept;
    const cache: Partial<Cache> = {
      match: async (key) => {
        await kept.ready;
        return answers.get(urlOf(key as string | Request))?.clone();
      },
      put: async (key, answer) => {
        await kept.ready;
        const url = urlOf(key as string | Request);
        this.written.push(url);
        answers.set(url, answer);
      },
      delete: async (key) => {
        await kept.ready;
        return answers.delete(urlOf(key as string | Request));
      },
      keys: async () => {
        await kept.ready;
        return [...answers.keys()].map((url) => new Request(url));
      },
    };
    return cache as Cache;
  }
}

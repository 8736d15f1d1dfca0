/** Its existence says that some page has asked for the shell to be kept. */
const SHELL_CACHE = 'zavo-shell-v1';
const SHELL_DOC_KEY = '/__zavo_shell_document__';
const SHELL_MAX_ENTRIES = 240;

/** Stands in the client's own document only: the name of its entry script. */
const CLIENT_DOCUMENT_MARK = 'index.mirl';

interface Surroundings {
  caches: CacheStorage;
  fetch: typeof fetch;
  origin: string;
}

/**
 * Keeps what the client needs to start without a network: its document, its files, and what charts
 * need beside tiles. Always asks the network first.
 */
export class OfflineShell {
  readonly #caches: CacheStorage;
  readonly #fetch: typeof fetch;
  readonly #documentKey: Request;
  /** Unknown until the browser has said whether the cache exists. */
  #armed: boolean | null = null;
  readonly #looking: Promise<void>;

  constructor({ caches, fetch, origin }: Surroundings) {
    this.#caches = caches;
    this.#fetch = fetch;
    this.#documentKey = new Request(origin + SHELL_DOC_KEY);
    this.#looking = caches.has(SHELL_CACHE).then(
      (exists) => {
        this.#armed ??= exists;
      },
      () => {
        this.#armed ??= false;
      },
    );
  }

  /** False when requests are best left to the browser. */
  get mayServe(): boolean {
    return this.#armed !== false;
  }

  /** From now on the shell is kept. The page that asks is the first to be stored. */
  async arm(pageUrl: string | undefined): Promise<void> {
    this.#armed = true;
    try {
      const cache = await this.#caches.open(SHELL_CACHE);
      if (pageUrl) await this.#storePage(cache, pageUrl);
      await this.#trim(cache);
    } catch {
      // Without storage the client starts with a network only, as before.
    }
  }

  async serve(request: Request): Promise<Response> {
    await this.#looking;
    const cache = await this.#open();
    if (!cache) return this.#fetch(request);
    const isPage = request.mode === 'navigate';
    const key = new Request(request.url);
    try {
      const answer = await this.#fetch(request);
      if (answer.ok) {
        const kept = isPage
          ? this.#storeDocument(cache, key, answer.clone())
          : cache.put(key, answer.clone());
        kept.catch(() => undefined);
      }
      return answer;
    } catch (failure) {
      for (const wanted of isPage ? [key, this.#documentKey] : [key]) {
        const found = await cache.match(wanted).catch(() => undefined);
        if (found) return found;
      }
      throw failure;
    }
  }

  async #open(): Promise<Cache | null> {
    try {
      const exists = this.#armed && (await this.#caches.has(SHELL_CACHE));
      return exists ? await this.#caches.open(SHELL_CACHE) : null;
    } catch {
      return null;
    }
  }

  async #storePage(cache: Cache, url: string): Promise<void> {
    const answer = await this.#fetch(url, { cache: 'reload' }).catch(() => null);
    if (answer?.ok) await this.#storeDocument(cache, new Request(url), answer);
  }

  /** Only the client's own document can start the client at any address. */
  async #storeDocument(cache: Cache, key: Request, answer: Response): Promise<void> {
    const { status, headers } = answer;
    const text = await answer.text();
    // A new answer each time: a browser refuses a page whose stored answer came by a redirect.
    await cache.put(key, new Response(text, { status, headers }));
    if (text.includes(CLIENT_DOCUMENT_MARK)) {
      await cache.put(this.#documentKey, new Response(text, { status, headers }));
    }
  }

  /** What was stored longest ago goes first; the document stays. */
  async #trim(cache: Cache): Promise<void> {
    const keys = await cache.keys();
    const oldest = keys.slice(0, Math.max(0, keys.length - SHELL_MAX_ENTRIES));
    const given = oldest.filter(({ url }) => !url.endsWith(SHELL_DOC_KEY));
    await Promise.all(given.map((key) => cache.delete(key)));
  }
}

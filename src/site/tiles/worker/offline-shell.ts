import { bringsWebPage } from '../../../lib/web-page.ts';
import { withinMs } from '../../../lib/within-ms.ts';

/** This cache exists once a page has asked for the shell to be kept. */
const SHELL_CACHE = 'zavo-shell-v1';
const SHELL_DOC_KEY = '/__zavo_shell_document__';
const SHELL_MAX_ENTRIES = 240;

/** How long the network may be silent about what is stored here as well. */
const PATIENCE_MS = 5_000;

/** The name of the entry script, by which the client's own document is recognised. */
const CLIENT_DOCUMENT_MARK = 'index.mirl';

/** Under this path every address leads to the client. */
const CHART_PATHS = '/app/';

interface Surroundings {
  caches: CacheStorage;
  fetch: typeof fetch;
  origin: string;
}

/** The client's document as a page has just got it, perhaps the first of a new release. */
interface Arrival {
  pageId: string;
  document: Response;
}

/**
 * Keeps what the client needs to start without a network: its document, its files, and what charts
 * need beside tiles.
 */
export class OfflineShell {
  readonly #caches: CacheStorage;
  readonly #fetch: typeof fetch;
  readonly #origin: string;
  readonly #documentKey: Request;
  /** Unknown until the browser has said whether the cache exists. */
  #armed: boolean | null = null;
  readonly #looking: Promise<void>;
  #arrival: Arrival | null = null;
  /** Files of the client that a page has asked for and not got, with the time when patience ends. */
  readonly #missing = new Map<string, number>();

  constructor({ caches, fetch, origin }: Surroundings) {
    this.#caches = caches;
    this.#fetch = fetch;
    this.#origin = origin;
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
      if (pageUrl && !(await cache.match(this.#documentKey))) {
        const answer = await this.#fetch(pageUrl, { cache: 'reload' }).catch(() => null);
        if (answer?.ok) await this.#storePage(cache, pageUrl, answer);
      }
      await this.#trim(cache);
    } catch {
      // Without storage the client starts with a network only, as before.
    }
  }

  /** `pageId` names the page that a navigation leads to. */
  async serve(request: Request, pageId?: string): Promise<Response> {
    await this.#looking;
    const cache = await this.#open();
    if (!cache) return this.#fetch(request);
    const { url, mode } = request;
    const isPage = mode === 'navigate';
    const isFile = !isPage && url.startsWith(`${this.#origin}/`);
    const stored = await find(cache, isPage ? [url, this.#documentKey] : [url]);
    if (stored && isFile) {
      // The stored file is right, since its name would change with it. Storing it marks it as used.
      cache.put(url, stored.clone()).catch(() => undefined);
      return stored;
    }
    if (stored && isPage && [...this.#missing.values()].some((until) => until <= Date.now())) {
      // The last page came without some of its files. The stored client has them all.
      this.#missing.clear();
      return stored;
    }

    const asking = isFile ? this.#askForFile(request) : this.#fetch(request);
    const answer = await (stored
      ? withinMs(PATIENCE_MS, asking, () => stored).catch(() => stored)
      : asking);
    if (stored && isNoAnswer(answer, isPage)) return stored;
    if (answer !== stored && answer.ok) this.#keep(cache, request, answer.clone(), pageId);
    return answer;
  }

  async #askForFile(request: Request): Promise<Response> {
    const { url, signal } = request;
    const patienceEnds = Date.now() + PATIENCE_MS;
    this.#missing.set(url, patienceEnds);
    try {
      const answer = await this.#fetch(request);
      this.#missing.delete(url);
      return answer;
    } catch (failure) {
      // A file whose page was left before it came isn't missing.
      if (signal.aborted && Date.now() < patienceEnds) this.#missing.delete(url);
      else this.#missing.set(url, 0);
      throw failure;
    }
  }

  /** A page has drawn its chart and has all its files: its client takes the place of the stored one. */
  async noteComplete(pageId: string | undefined): Promise<void> {
    if (!this.#arrival || this.#arrival.pageId !== pageId) return;
    const { document } = this.#arrival;
    this.#arrival = null;
    const cache = await this.#open();
    await cache?.put(this.#documentKey, document).catch(() => undefined);
  }

  async #open(): Promise<Cache | null> {
    try {
      const exists = this.#armed && (await this.#caches.has(SHELL_CACHE));
      return exists ? await this.#caches.open(SHELL_CACHE) : null;
    } catch {
      return null;
    }
  }

  /** Stores an answer in the background; the page doesn't wait for it. */
  #keep(cache: Cache, { url, mode }: Request, answer: Response, pageId?: string): void {
    // Some hosts answer a file that is gone with the site's page.
    if (mode === 'navigate') this.#storePage(cache, url, answer, pageId).catch(() => undefined);
    else if (!bringsWebPage(answer)) cache.put(url, answer).catch(() => undefined);
  }

  /**
   * The client's document starts the client at any address. A new one waits until its page has
   * everything: on a weak link it may have come without its files, and the old client still works.
   */
  async #storePage(cache: Cache, url: string, answer: Response, pageId = ''): Promise<void> {
    const { status, headers } = answer;
    const text = await answer.text();
    // A new answer: a browser refuses a page whose stored answer came by a redirect.
    const page = new Response(text, { status, headers });
    const isClient = text.includes(CLIENT_DOCUMENT_MARK);
    // The login page of some network, which would greet the user on the open sea.
    if (!isClient && new URL(url).pathname.startsWith(CHART_PATHS)) return;
    if (!isClient) await cache.put(url, page);
    else if (!(await cache.match(this.#documentKey))) await cache.put(this.#documentKey, page);
    else this.#arrival = { pageId, document: page };
  }

  /** What was stored longest ago goes first; the document stays. */
  async #trim(cache: Cache): Promise<void> {
    const keys = await cache.keys();
    const oldest = keys.slice(0, Math.max(0, keys.length - SHELL_MAX_ENTRIES));
    const given = oldest.filter(({ url }) => !url.endsWith(SHELL_DOC_KEY));
    await Promise.all(given.map((key) => cache.delete(key)));
  }
}

/** A service that is down, or the login page of some network in place of a chart's letters. */
const isNoAnswer = (answer: Response, isPage: boolean): boolean =>
  answer.status >= 500 || (!isPage && bringsWebPage(answer));

async function find(cache: Cache, keys: readonly (string | Request)[]) {
  for (const key of keys) {
    const found = await cache.match(key).catch(() => undefined);
    if (found) return found;
  }
  return undefined;
}

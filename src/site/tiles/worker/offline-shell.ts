import { bringsWebPage } from '../../../lib/web-page.ts';
import { withinMs } from '../../../lib/within-ms.ts';
import { GuardedCache } from './guarded-cache.ts';

/** This cache exists once a page has asked for the shell to be kept. */
const SHELL_CACHE = 'zavo-shell-v1';
const SHELL_DOC_KEY = '/__zavo_shell_document__';
const SHELL_MAX_ENTRIES = 240;

/** How long the network may be silent about what is stored here as well. */
const PATIENCE_MS = 5_000;

/** The name of the entry script, by which the client's own document is recognised. */
const CLIENT_DOCUMENT_MARK = 'index.mirl';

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
  readonly #documentKey: string;
  readonly #cache: GuardedCache;
  /** Unknown until the browser has said whether the cache exists. */
  #armed: boolean | null = null;
  readonly #looking: Promise<void>;
  #arrival: Arrival | null = null;
  /** The page that was opened last, and all files that were asked for since this worker began. */
  #latestPage: string | null = null;
  readonly #used = new Set<string>();
  /** Files of the client that a page has asked for and not got, with the time when patience ends. */
  readonly #missing = new Map<string, number>();
  /** What a page has got and the device had no room for. */
  readonly #unkept = new Set<string>();

  constructor({ caches, fetch, origin }: Surroundings) {
    this.#caches = caches;
    this.#fetch = fetch;
    this.#origin = origin;
    this.#documentKey = origin + SHELL_DOC_KEY;
    this.#cache = new GuardedCache(caches, SHELL_CACHE);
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
      await this.#caches.open(SHELL_CACHE);
      if (!pageUrl || (await this.#cache.match(this.#documentKey))) return;
      const answer = await this.#fetch(pageUrl, { cache: 'reload' }).catch(() => null);
      if (answer?.ok) await this.#storePage(answer);
    } catch {
      // Without storage the client starts with a network only, as before.
    }
  }

  /** `pageId` names the page that a navigation leads to. */
  async serve(request: Request, pageId = ''): Promise<Response> {
    await this.#looking;
    if (!(await this.#isKept())) return this.#fetch(request);
    const { url, mode } = request;
    const isPage = mode === 'navigate';
    const isFile = !isPage && url.startsWith(`${this.#origin}/`);
    if (isPage) this.#latestPage = pageId;
    else this.#used.add(url);
    const key = isPage ? this.#documentKey : url;
    const stored = await this.#cache.match(key);
    // The stored file is right, since its name would change with it.
    if (stored && isFile) return stored;
    if (stored && isPage && [...this.#missing.values()].some((until) => until <= Date.now())) {
      // The last page came without some of its files. The stored client has them all.
      this.#missing.clear();
      return stored;
    }

    const asking = isFile ? this.#askForFile(request) : this.#fetch(request);
    const answer = await (stored
      ? withinMs(PATIENCE_MS, asking, () => stored).catch(() => stored)
      : this.#cache.unlessFound(asking, key));
    if (stored && isNoAnswer(answer, isPage)) return stored;
    if (answer !== stored && answer.ok) {
      // The page doesn't wait for it.
      this.#keep(request, answer.clone(), stored, pageId).then(
        () => this.#unkept.delete(key),
        () => this.#unkept.add(key),
      );
    }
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
    // Without all its files here the new client would not start at sea, where the stored one does.
    if (this.#unkept.size > 0 || !(await this.#isKept())) return;
    const arrival = this.#arrival;
    if (arrival && arrival.pageId === pageId) {
      this.#arrival = null;
      await this.#cache.put(this.#documentKey, arrival.document).catch(() => undefined);
    }
    // Only of a page that this worker has seen from the start are all files known.
    if (this.#latestPage !== pageId) return;
    await this.#cache.storeHeld([this.#documentKey, ...this.#used]).catch(() => undefined);
    await this.#trim();
  }

  async #isKept(): Promise<boolean> {
    return this.#armed === true && this.#caches.has(SHELL_CACHE).catch(() => false);
  }

  async #keep(
    { url, mode }: Request,
    answer: Response,
    stored: Response | undefined,
    pageId: string,
  ): Promise<void> {
    if (mode === 'navigate') await this.#storePage(answer, pageId);
    // Some hosts answer a file that is gone with the site's page.
    else if (!bringsWebPage(answer) && !(stored && (await isSame(stored, answer.clone())))) {
      await this.#cache.put(url, answer);
    }
  }

  /**
   * The client's document starts the client at any address. A new one waits until its page has
   * everything: on a weak link it may have come without its files, and the old client still works.
   */
  async #storePage(answer: Response, pageId = ''): Promise<void> {
    const { status, headers } = answer;
    const text = await answer.text();
    // The login page of some network would greet the user on the open sea.
    if (!text.includes(CLIENT_DOCUMENT_MARK)) return;
    // A new answer: a browser refuses a page whose stored answer came by a redirect.
    const page = new Response(text, { status, headers });
    const stored = await this.#cache.match(this.#documentKey);
    if (!stored) await this.#cache.put(this.#documentKey, page);
    else if ((await stored.text()) !== text) this.#arrival = { pageId, document: page };
  }

  /** What was stored longest ago goes first; what the page has asked for stays. */
  async #trim(): Promise<void> {
    const keys = (await this.#cache.ask((cache) => cache.keys())) ?? [];
    const unused = keys.filter(({ url }) => url !== this.#documentKey && !this.#used.has(url));
    const given = unused.slice(0, Math.max(0, keys.length - SHELL_MAX_ENTRIES));
    await this.#cache.ask((cache) => Promise.all(given.map((key) => cache.delete(key))));
  }
}

/** A service that is down, or the login page of some network in place of a chart's letters. */
const isNoAnswer = (answer: Response, isPage: boolean): boolean =>
  answer.status >= 500 || (!isPage && bringsWebPage(answer));

/** Nothing is written twice: a page that is killed meanwhile may take the whole cache along. */
async function isSame(stored: Response, answer: Response): Promise<boolean> {
  const bodies = await Promise.all([stored.arrayBuffer(), answer.arrayBuffer()]);
  const [before, now] = bodies.map((body) => new Uint8Array(body)) as [Uint8Array, Uint8Array];
  return before.length === now.length && before.every((byte, index) => byte === now[index]);
}

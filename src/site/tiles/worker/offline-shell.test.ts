import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { OfflineShell } from './offline-shell.ts';

const SITE = 'https://site.example';
const CHART = `${SITE}/app/chart`;
const SCRIPT = `${SITE}/assets/index.mirl-1.js`;
const LETTERS = 'https://tiles.example/v1/glyphs/a/0-255.pbf';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** As much of the browser's caches as the shell uses. */
function cacheStorage(): CacheStorage {
  const caches = new Map<string, Cache>();
  const urlOf = (key: string | Request) => (typeof key === 'string' ? key : key.url);
  const newCache = () => {
    const answers = new Map<string, Response>();
    return {
      match: async (key: string | Request) => answers.get(urlOf(key))?.clone(),
      put: async (key: string | Request, answer: Response) => {
        answers.delete(urlOf(key));
        answers.set(urlOf(key), answer);
      },
      delete: async (key: string | Request) => answers.delete(urlOf(key)),
      keys: async () => [...answers.keys()].map((url) => new Request(url)),
    } as unknown as Cache;
  };
  return {
    has: async (name: string) => caches.has(name),
    open: async (name: string) => {
      const cache = caches.get(name) ?? newCache();
      caches.set(name, cache);
      return cache;
    },
  } as unknown as CacheStorage;
}

type Network = Record<string, Response | 'silent'>;

async function armedShell(network: Network) {
  const shell = new OfflineShell({
    caches: cacheStorage(),
    origin: SITE,
    fetch: async (wanted) => {
      const { url, signal } = typeof wanted === 'string' ? { url: wanted } : (wanted as Request);
      const answer = network[url];
      if (answer === 'silent') {
        return new Promise((_, reject) => {
          signal?.addEventListener('abort', () => reject(signal.reason));
        });
      }
      if (!answer) throw new TypeError('Failed to fetch');
      return answer.clone();
    },
  });
  await shell.arm(CHART);
  const get = async (url: string, page?: string) => {
    const mode = page === undefined ? 'cors' : 'navigate';
    const { signal } = new AbortController();
    const answering = shell.serve({ url, mode, signal } as Request, page);
    const [answer] = await Promise.all([answering, vi.advanceTimersByTimeAsync(5_000)]);
    return answer.text();
  };
  return { shell, get };
}

const release = (name: string) => new Response(`<script src="index.mirl-${name}.js">`);

it('keeps the client that works until a new one has all its files', async () => {
  const network: Network = { [CHART]: release('1') };
  const { shell, get } = await armedShell(network);
  const offline = async () => {
    const online = network[CHART]!;
    delete network[CHART];
    const text = await get(`${CHART}?c=1,2`, 'offline');
    network[CHART] = online;
    return text;
  };
  network[CHART] = release('2');
  expect(await get(CHART, 'page')).toContain('mirl-2');
  expect(await offline()).toContain('mirl-1');
  await shell.noteComplete('another page');
  expect(await offline()).toContain('mirl-1');
  await shell.noteComplete('page');
  expect(await offline()).toContain('mirl-2');
});

it('does not wait for a silent network where it has an answer', async () => {
  const network: Network = {
    [CHART]: release('1'),
    [LETTERS]: new Response('letters'),
    [SCRIPT]: new Response('script'),
  };
  const { get } = await armedShell(network);
  const all = async () => [await get(CHART, 'page'), await get(LETTERS), await get(SCRIPT)];
  const online = await all();
  Object.assign(network, { [CHART]: 'silent', [LETTERS]: 'silent', [SCRIPT]: 'silent' });
  expect(await all()).toEqual(online);
});

it('goes on with what it has while a service is down, or a login page stands before it', async () => {
  const network: Network = { [CHART]: release('1'), [LETTERS]: new Response('letters') };
  const { get } = await armedShell(network);
  const all = async () => [await get(CHART, 'page'), await get(LETTERS)];
  const online = await all();
  const down = new Response('Bad Gateway', { status: 502 });
  Object.assign(network, { [CHART]: down, [LETTERS]: down });
  expect(await all()).toEqual(online);
  const headers = { 'content-type': 'text/html' };
  network[LETTERS] = new Response('Welcome to Marina WiFi', { headers });
  expect(await get(LETTERS)).toBe('letters');
});

it('does not take the login page of a network for the chart', async () => {
  const network: Network = { [CHART]: release('1') };
  const { get } = await armedShell(network);
  network[CHART] = new Response('Welcome to Marina WiFi');
  expect(await get(CHART, 'page')).toContain('Welcome');
  delete network[CHART];
  expect(await get(CHART, 'offline')).toContain('mirl-1');
});

it('starts the stored client when a new one came without its files', async () => {
  const network: Network = { [CHART]: release('1') };
  const { get } = await armedShell(network);
  network[CHART] = release('2');
  expect(await get(CHART, 'page')).toContain('mirl-2');
  await expect(get(SCRIPT)).rejects.toThrow('Failed to fetch');
  expect(await get(CHART, 'page')).toContain('mirl-1');
  expect(await get(CHART, 'page')).toContain('mirl-2');
});

it('counts a file as missing when it is long in coming, not when its page was left', async () => {
  const network: Network = { [CHART]: release('1'), [SCRIPT]: 'silent' };
  const { shell, get } = await armedShell(network);
  network[CHART] = release('2');
  const leaving = new AbortController();
  const asked = { url: SCRIPT, mode: 'cors', signal: leaving.signal } as Request;
  const left = expect(shell.serve(asked)).rejects.toThrow('aborted');
  await vi.advanceTimersByTimeAsync(100);
  leaving.abort();
  await left;
  expect(await get(CHART, 'page')).toContain('mirl-2');

  void get(SCRIPT);
  await vi.advanceTimersByTimeAsync(5_000);
  expect(await get(CHART, 'page')).toContain('mirl-1');
});

it('goes on with its files when the site has given them up', async () => {
  const html = { headers: { 'content-type': 'text/html; charset=utf-8' } };
  const network: Network = { [CHART]: release('1'), [SCRIPT]: new Response('page', html) };
  const { get } = await armedShell(network);
  expect(await get(SCRIPT)).toBe('page');
  network[SCRIPT] = new Response('script');
  expect(await get(SCRIPT)).toBe('script');
  network[SCRIPT] = new Response('page', html);
  expect(await get(SCRIPT)).toBe('script');
});

it('makes room at the cost of files that are no longer used', async () => {
  const file = (index: number) => `${SITE}/assets/${index}.js`;
  const files = Array.from({ length: 250 }, (_, index) => file(index));
  const network: Network = Object.fromEntries(files.map((url) => [url, new Response('script')]));
  network[CHART] = release('1');
  const { shell, get } = await armedShell(network);
  for (const url of [...files, file(0)]) await get(url);
  await shell.arm(CHART);
  for (const url of Object.keys(network)) delete network[url];
  expect(await get(CHART, 'offline')).toContain('mirl-1');
  expect(await get(file(0))).toBe('script');
  await expect(get(file(1))).rejects.toThrow('Failed to fetch');
});

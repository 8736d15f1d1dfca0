import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { OfflineShell } from './offline-shell.ts';
import { TrialCaches } from './trial-caches.fixture.ts';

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

type Network = Record<string, Response | 'silent'>;

async function armedShell(network: Network, caches = new TrialCaches()) {
  const shell = new OfflineShell({
    caches: caches.storage,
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
  /** How long each answer took. */
  const waits: number[] = [];
  const get = async (url: string, page?: string) => {
    const mode = page === undefined ? 'cors' : 'navigate';
    const { signal } = new AbortController();
    const asked = performance.now();
    const answering = shell.serve({ url, mode, signal } as Request, page);
    answering.finally(() => waits.push(performance.now() - asked)).catch(() => undefined);
    const [answer] = await Promise.all([answering, vi.advanceTimersByTimeAsync(5_000)]);
    return answer.text();
  };
  return { shell, get, waits };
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

it('keeps the client that works where a new one finds no room', async () => {
  const network: Network = { [CHART]: release('1'), [SCRIPT]: new Response('script') };
  const caches = new TrialCaches();
  const { shell, get } = await armedShell(network, caches);
  const { open } = caches.storage;
  let room = 0;
  caches.storage.open = async (name) => {
    const cache = await open(name);
    const { put } = cache;
    const full = () => Promise.reject(new DOMException('full', 'QuotaExceededError'));
    // The document is small.
    return Object.assign(cache, {
      put: (url: string, answer: Response) =>
        url === SCRIPT && --room < 1 ? full() : put.call(cache, url, answer),
    });
  };
  const startNew = async () => {
    network[CHART] = release('2');
    await get(CHART, 'page');
    await get(SCRIPT);
    await shell.noteComplete('page');
    delete network[CHART];
    return get(CHART, 'offline');
  };
  expect(await startNew()).toContain('mirl-1');
  room = 2;
  expect(await startNew()).toContain('mirl-2');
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

it('takes no login page of a network for one of the site', async () => {
  const network: Network = { [CHART]: release('1') };
  const { get } = await armedShell(network);
  for (const address of [CHART, `${SITE}/account`]) {
    network[address] = new Response('Welcome to Marina WiFi');
    expect(await get(address, 'page')).toContain('Welcome');
    delete network[address];
    expect(await get(address, 'offline')).toContain('mirl-1');
  }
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
  const caches = new TrialCaches();
  const { get } = await armedShell(network, caches);
  for (const url of files) await get(url);
  // Only the second start shows what the client still uses.
  const next = await armedShell(network, caches);
  await next.get(CHART, 'page');
  await next.get(file(0));
  await next.shell.noteComplete('page');
  for (const url of Object.keys(network)) delete network[url];
  expect(await get(CHART, 'offline')).toContain('mirl-1');
  expect(await get(file(0))).toBe('script');
  await expect(get(file(1))).rejects.toThrow('Failed to fetch');
});

it('writes nothing anew that it has', async () => {
  const network: Network = {
    [CHART]: release('1'),
    [SCRIPT]: new Response('script'),
    [LETTERS]: new Response('letters'),
  };
  const caches = new TrialCaches();
  const { shell, get } = await armedShell(network, caches);
  const visit = async () => {
    for (const url of [SCRIPT, LETTERS]) await get(url);
    await get(CHART, 'page');
    await shell.noteComplete('page');
  };
  await visit();
  expect(caches.written).toHaveLength(3);
  await visit();
  expect(caches.written).toHaveLength(3);
  network[LETTERS] = new Response('newer letters');
  await visit();
  expect(caches.written.slice(3)).toEqual([LETTERS]);
});

describe('a cache that a killed page has left silent', () => {
  async function silenced() {
    const network: Network = { [CHART]: release('1'), [SCRIPT]: new Response('script') };
    const caches = new TrialCaches();
    const { waits, ...trial } = await armedShell(network, caches);
    await trial.get(SCRIPT);
    waits.length = 0;
    return { ...trial, waits, network, speak: caches.silence('zavo-shell-v1') };
  }

  it('has only the first request wait, and gives way to what the network has brought', async () => {
    const { shell, get, waits, network } = await silenced();
    expect(await get(CHART, 'page')).toContain('mirl-1');
    expect(await get(SCRIPT)).toBe('script');
    expect(waits).toEqual([2_000, 0]);
    await shell.noteComplete('page');
    for (const url of Object.keys(network)) delete network[url];
    expect(await get(CHART, 'offline')).toContain('mirl-1');
    expect(await get(SCRIPT)).toBe('script');
  });

  it('stays while the network has not brought everything, and is heard when it speaks again', async () => {
    const { shell, get, network, speak } = await silenced();
    await get(CHART, 'page');
    for (const url of Object.keys(network)) delete network[url];
    const lost = expect(get(SCRIPT)).rejects.toThrow('Failed to fetch');
    await vi.advanceTimersByTimeAsync(10_000);
    await lost;
    await shell.noteComplete('page');
    speak();
    expect(await get(SCRIPT)).toBe('script');
  });

  it('is waited for longer where the network has no answer either', async () => {
    const { get, network, speak } = await silenced();
    for (const url of Object.keys(network)) network[url] = 'silent';
    setTimeout(speak, 4_000);
    expect(await get(CHART, 'offline')).toContain('mirl-1');
  });
});

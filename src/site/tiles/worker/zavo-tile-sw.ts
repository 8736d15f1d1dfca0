/**
 * The service worker between the chart and the network. Tiles are answered from a cache that lasts,
 * or fetched with patience; where a page has asked for it, the client itself starts offline too.
 * Requests pass unchanged: the page signs them.
 */

import { DEFAULT_TILE_BASE_URL } from '../../../portrayal/catalogue/tile-sets.ts';
import { BUILD_SETTINGS } from '../../build-settings.ts';
import { OfflineShell } from './offline-shell.ts';
import { PatientFetch } from './patient-fetch.ts';
import { keepTile, TileCaches } from './tile-caches.ts';
import { readsAsTile } from './tile-content.ts';
import { workerAddresses } from './worker-addresses.ts';

interface LastingEvent extends Event {
  waitUntil(work: Promise<unknown>): void;
}

interface PageMessage extends LastingEvent {
  data: unknown;
  source: { id?: string; url?: string } | null;
}

interface PageRequest extends LastingEvent {
  request: Request;
  /** The page that a navigation leads to. */
  resultingClientId: string;
  respondWith(answer: Promise<Response>): void;
}

/** The worker's own global scope, as far as it is used here. */
interface WorkerScope {
  location: Location;
  clients: { claim(): Promise<void> };
  skipWaiting(): Promise<void>;
  addEventListener(type: 'install' | 'activate', listener: (event: LastingEvent) => void): void;
  addEventListener(type: 'message', listener: (event: PageMessage) => void): void;
  addEventListener(type: 'fetch', listener: (event: PageRequest) => void): void;
}

const worker = self as unknown as WorkerScope;
const { origin } = worker.location;
const askNetwork: typeof fetch = (...request) => fetch(...request);

const addresses = workerAddresses(BUILD_SETTINGS.tileWorkerBase || DEFAULT_TILE_BASE_URL);
const tiles = new TileCaches(caches);
const patient = new PatientFetch(askNetwork);
const shell = new OfflineShell({ caches, fetch: askNetwork, origin });

worker.addEventListener('install', (event) => event.waitUntil(worker.skipWaiting()));

worker.addEventListener('activate', (event) =>
  event.waitUntil(
    worker.clients.claim().finally(() => tiles.deleteLegacy().catch(() => undefined)),
  ),
);

worker.addEventListener('message', (event) => {
  const { data } = event;
  if (typeof data !== 'object' || data === null || !('type' in data)) return;
  if (data.type === 'set-build-tags' && 'builds' in data) {
    event.waitUntil(tiles.setBuilds(data.builds).catch(() => undefined));
  } else if (data.type === 'arm-offline-shell') {
    event.waitUntil(shell.arm(event.source?.url));
  } else if (data.type === 'client-complete') {
    event.waitUntil(shell.noteComplete(event.source?.id));
  }
});

worker.addEventListener('fetch', (event) => {
  const { request, resultingClientId } = event;
  if (request.method !== 'GET') return;
  const tileSet = addresses.tileSetOf(request.url);
  if (tileSet !== null) {
    event.respondWith(serveTile(event, tileSet));
  } else if (shell.mayServe && belongsToShell(request)) {
    event.respondWith(shell.serve(request, resultingClientId));
  }
});

function belongsToShell({ mode, url }: Request): boolean {
  // The address holds the code by which a phone joins a boat: it is never kept.
  if (url.startsWith(`${origin}/join/`)) return false;
  if (mode === 'navigate' || addresses.isChartResource(url)) return true;
  return url.startsWith(`${origin}/`) && addresses.isClientFile(url);
}

/**
 * Near views of the world, from zoom 9 on: the renderer draws one that is missing from a farther one, and
 * has to hear of it without a network, too. Elsewhere a 404 is a service's fault, and must not last.
 */
const LEFT_OUT = /\/v1\/tiles\/ZAVO_BASE\/(?:9|1\d)\//;

async function serveTile(event: PageRequest, tileSet: string): Promise<Response> {
  const { request } = event;
  const cache = await tiles.open(tileSet);
  // The key has no headers, so that a new token finds the tiles of the old one.
  const { url } = request;
  const kept = await cache?.match(url);
  // A browser ends an idle worker, and what it holds, after half a minute.
  if (cache) event.waitUntil(cache.outlast());
  if (kept) {
    if (kept.status === 404 || readsAsTile(kept.status, await contentOf(kept))) return kept;
    await cache?.ask((tiles) => tiles.delete(url));
  }
  const asking = patient.fetch(request);
  const answer = await (cache?.unlessFound(asking, url) ?? asking);
  if (cache && answer.status === 404 && LEFT_OUT.test(url)) {
    void keepTile(cache, url, answer.clone());
  }
  if (!answer.ok) return answer;
  const content = await contentOf(answer);
  if (readsAsTile(answer.status, content)) {
    if (cache) void keepTile(cache, url, answer.clone());
  } else if (content.length > 0) {
    // Answers as a browser does without a network.
    return Response.error();
  }
  return answer;
}

const contentOf = async (answer: Response): Promise<Uint8Array> =>
  new Uint8Array(await answer.clone().arrayBuffer());

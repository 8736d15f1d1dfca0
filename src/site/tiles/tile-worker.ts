import type { BuildTags } from './build-tags.ts';
import { storedBuilds } from './worker/tile-caches.ts';

/** The page's side of the service worker that keeps chart tiles. Without one, charts still draw. */

const SCRIPT = '/zavo-tile-sw.js';

let registered = false;
/** What the page got before there was a worker has gone past it. */
let beganAlone = false;
let shellArmed = false;
let lastBuilds = '';

export function registerTileWorker(): void {
  const workers = serviceWorkers();
  if (registered || !workers) return;
  registered = true;
  beganAlone = !workers.controller;
  workers.register(SCRIPT).catch((failure: unknown) => {
    console.warn('[zavo-tile-sw] registration failed', failure);
  });
}

/** Lets the client start without a network on this device from now on. */
export function armOfflineShell(): void {
  if (shellArmed) return;
  shellArmed = true;
  post({ type: 'arm-offline-shell' });
}

/** The page has all its files, so that this client may be the one that starts without a network. */
export async function tellClientComplete(): Promise<void> {
  if (beganAlone) await Promise.all(ownFiles().map((url) => fetch(url).catch(() => undefined)));
  post({ type: 'client-complete' });
}

const ownFiles = (): string[] =>
  performance
    .getEntriesByType('resource')
    .map(({ name }) => name)
    .filter((url) =>
      ['assets/', 'first-colours'].some((own) => url.startsWith(`${location.origin}/${own}`)),
    );

/** Tells which builds the chart draws; tiles of all others are deleted. */
export function postBuildTagsToWorker(buildTags: BuildTags): void {
  const builds = Object.fromEntries(
    Object.entries(buildTags)
      .filter(([, tag]) => typeof tag === 'string' && tag !== '')
      .sort(([a], [b]) => (a < b ? -1 : 1)),
  );
  const text = JSON.stringify(builds);
  if (text === '{}' || text === lastBuilds) return;
  lastBuilds = text;
  post({ type: 'set-build-tags', builds });
}

/** The builds that the worker has tiles of; null when there are none of that tile set. */
export async function readStoredBuilds(tileSet: string): Promise<BuildTags | null> {
  if (!serviceWorkers()?.controller) return null;
  const builds = await storedBuilds(caches).catch((): BuildTags => ({}));
  return builds[tileSet] ? builds : null;
}

function post(message: { type: string; builds?: BuildTags }): void {
  const workers = serviceWorkers();
  workers?.ready
    .then(({ active }) => (active ?? workers.controller)?.postMessage(message))
    .catch(() => undefined);
}

/** Absent on pages that the browser doesn't count as secure. */
const serviceWorkers = (): ServiceWorkerContainer | undefined =>
  typeof navigator === 'undefined' ? undefined : navigator.serviceWorker;

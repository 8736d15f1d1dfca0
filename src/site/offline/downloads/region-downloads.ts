import { workFor } from '../../sync/account-work.ts';
import type { HostPlatform } from '../../sync/platform.ts';
import type { PackFormat } from '../../tiles/packs/pack-record.ts';
import type { OfflineEndpoints } from '../service/endpoints.ts';
import type { DownloadResult } from './pack-download.ts';
import { endProgress, publishProgress } from './region-progress.ts';

/** The page's own downloads. They go on whatever is on the screen, until the page ends. */

export interface RegionOrder {
  platform: HostPlatform;
  userId: string;
  region: string;
  format: PackFormat;
  endpoints: OfflineEndpoints;
}

interface InFlightDownload {
  controller: AbortController;
  done: Promise<DownloadResult>;
  /** Known once the service has named the build. */
  packId: string | null;
}

const PROGRESS_INTERVAL_MS = 250;

const inFlight = new Map<string, InFlightDownload>();
const queued = new Set<string>();

const keyOf = (userId: string, region: string): string => `${userId}::${region}`;

/** Downloads a region, or joins its download that runs already. */
export function startRegionDownload(order: RegionOrder): Promise<DownloadResult> {
  const { userId, region } = order;
  const key = keyOf(userId, region);
  const running = inFlight.get(key);
  if (running) return running.done;

  const controller = new AbortController();
  const endWork = workFor(userId, { end: () => stopDownloads(userId) });
  const done = fetchRegion(order, controller.signal).finally(() => {
    endWork();
    inFlight.delete(key);
    endProgress(region);
  });
  inFlight.set(key, { controller, done, packId: null });
  publishProgress({ userId, region, bytes: 0, total: 0 });
  return done;
}

/** The code of it comes with the first download. */
async function fetchRegion(order: RegionOrder, signal: AbortSignal): Promise<DownloadResult> {
  const { endpoints, userId, region } = order;
  const [{ createOfflineTransport }, { downloadPack }] = await Promise.all([
    import('../service/offline-transport.ts'),
    import('./pack-download.ts'),
  ]);
  const transport = createOfflineTransport(endpoints, userId);
  let toldAt = 0;
  return downloadPack(
    { ...order, transport },
    {
      signal,
      onStarted({ id }) {
        const entry = inFlight.get(keyOf(userId, region));
        if (entry) entry.packId = id;
      },
      onProgress(bytes, total) {
        const isBetween = bytes !== 0 && bytes !== total;
        if (isBetween && Date.now() - toldAt < PROGRESS_INTERVAL_MS) return;
        toldAt = Date.now();
        publishProgress({ userId, region, bytes, total });
      },
    },
  );
}

/** Downloads regions one after another; those of another call run beside them. */
export async function queueRegionDownloads({
  regions,
  ...order
}: Omit<RegionOrder, 'region'> & { regions: readonly string[] }): Promise<void> {
  const { userId } = order;
  const waiting = regions
    .map((region) => ({ region, key: keyOf(userId, region) }))
    .filter(({ key }) => !inFlight.has(key) && !queued.has(key));
  for (const { region, key } of waiting) {
    queued.add(key);
    publishProgress({ userId, region, bytes: 0, total: 0, queued: true });
  }
  for (const { region, key } of waiting) {
    if (!queued.delete(key)) continue;
    // How it ended is told by the pack's record.
    await startRegionDownload({ ...order, region }).catch(() => undefined);
  }
}

/** Drops a region that waits for its turn, or pauses its download. */
export function pauseRegionDownload(userId: string, region: string): void {
  const key = keyOf(userId, region);
  if (queued.delete(key)) endProgress(region);
  else inFlight.get(key)?.controller.abort(new DOMException('paused', 'AbortError'));
}

/** Drops everything that waits, and ends what runs. */
async function stopDownloads(userId: string): Promise<void> {
  const isOwn = (key: string) => key.startsWith(keyOf(userId, ''));
  for (const key of [...queued].filter(isOwn)) queued.delete(key);
  const running = [...inFlight].filter(([key]) => isOwn(key)).map(([, download]) => download);
  for (const { controller } of running) controller.abort(new DOMException('ended', 'AbortError'));
  await Promise.allSettled(running.map(({ done }) => done));
}

export function packIdsInFlight(userId: string): Set<string> {
  const own = [...inFlight].filter(([key]) => key.startsWith(keyOf(userId, '')));
  return new Set(own.flatMap(([, { packId }]) => packId ?? []));
}

export const inFlightCompletion = (
  userId: string,
  region: string,
): Promise<DownloadResult> | null => inFlight.get(keyOf(userId, region))?.done ?? null;

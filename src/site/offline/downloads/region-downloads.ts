import { lineMaybeBack } from '../../device/line-back.ts';
import { workFor } from '../../records/account-work.ts';
import { endablePlatform } from '../../records/endable-platform.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import type { PackFormat } from '../../tiles/packs/pack-record.ts';
import type { OfflineEndpoints } from '../service/endpoints.ts';
import { createOfflineTransport } from '../service/offline-transport.ts';
import { type DownloadResult, downloadPack } from './pack-download.ts';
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
  /** Leaves it no way to write, however long it still waits for the service. */
  end(): void;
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
  const { platform, end } = endablePlatform(order.platform);
  const endWork = workFor(userId, { writer: 'download', rest: () => stopDownloads(userId) });
  const done = fetchRegion({ ...order, platform }, controller.signal).finally(() => {
    endWork();
    // The user may have come back, and begun it anew.
    if (inFlight.get(key)?.controller !== controller) return;
    inFlight.delete(key);
    endProgress(region);
  });
  inFlight.set(key, { controller, done, packId: null, end });
  publishProgress({ userId, region, bytes: 0, total: 0 });
  return done;
}

async function fetchRegion(order: RegionOrder, signal: AbortSignal): Promise<DownloadResult> {
  const { endpoints, userId, region } = order;
  const transport = createOfflineTransport(endpoints, userId);
  const progress = new PacedProgress((bytes, total) =>
    publishProgress({ userId, region, bytes, total }),
  );
  const result = downloadPack(
    { ...order, transport },
    {
      signal,
      onStarted({ id }) {
        const entry = inFlight.get(keyOf(userId, region));
        if (entry) entry.packId = id;
      },
      onProgress: (bytes, total) => progress.report(bytes, total),
    },
  );
  return result.finally(() => progress.stop());
}

/** Passes on the first report and the last at once, and those between four times a second. */
class PacedProgress {
  readonly #publish: (bytes: number, total: number) => void;
  #toldAt = Number.NEGATIVE_INFINITY;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(publish: (bytes: number, total: number) => void) {
    this.#publish = publish;
  }

  report(bytes: number, total: number): void {
    this.stop();
    const waitMs = this.#toldAt + PROGRESS_INTERVAL_MS - performance.now();
    const tell = () => {
      this.#toldAt = performance.now();
      this.#publish(bytes, total);
    };
    if (bytes === 0 || bytes === total || waitMs <= 0) tell();
    else this.#timer = setTimeout(tell, waitMs);
  }

  stop(): void {
    clearTimeout(this.#timer);
  }
}

/**
 * Downloads regions one after another; those of another call run beside them. When the line is lost, all
 * wait for it, and that region is tried again; after a second loss its turn comes after the others.
 */
export async function queueRegionDownloads({
  regions,
  ...order
}: Omit<RegionOrder, 'region'> & { regions: readonly string[] }): Promise<void> {
  const { userId } = order;
  const waiting = regions
    .map((region) => ({ region, key: keyOf(userId, region), isRepeated: false }))
    .filter(({ key }) => !inFlight.has(key) && !queued.has(key));
  for (const { region, key } of waiting) {
    queued.add(key);
    publishProgress({ userId, region, bytes: 0, total: 0, queued: true });
  }
  // Also while it waits for the line, when nothing runs.
  const endWork = workFor(userId, { writer: 'download', rest: () => stopDownloads(userId) });
  for (let next = waiting.shift(); next; next = waiting.shift()) {
    const { region, key, isRepeated } = next;
    if (!queued.delete(key)) continue;
    // How it ended is told by the pack's record.
    const result = await startRegionDownload({ ...order, region }).catch(() => null);
    if (result?.pack.failure?.kind !== 'unreachable') continue;
    queued.add(key);
    publishProgress({ userId, region, bytes: 0, total: 0, queued: true, isCutOff: true });
    await lineMaybeBack();
    if (isRepeated) waiting.push(next);
    else waiting.unshift({ ...next, isRepeated: true });
  }
  endWork();
}

/** Drops a region that waits for its turn, or pauses its download. */
export function pauseRegionDownload(userId: string, region: string): void {
  const key = keyOf(userId, region);
  if (queued.delete(key)) endProgress(region);
  else inFlight.get(key)?.controller.abort(new DOMException('paused', 'AbortError'));
}

/** Drops everything that waits, and ends what runs. */
async function stopDownloads(userId: string): Promise<void> {
  const own = keyOf(userId, '');
  const isOwn = (key: string) => key.startsWith(own);
  for (const key of [...queued].filter(isOwn)) pauseRegionDownload(userId, key.slice(own.length));
  const running = [...inFlight].filter(([key]) => isOwn(key));
  for (const [key, { controller, end }] of running) {
    end();
    controller.abort(new DOMException('ended', 'AbortError'));
    inFlight.delete(key);
    endProgress(key.slice(own.length));
  }
  await Promise.allSettled(running.map(([, { done }]) => done));
}

export function packIdsInFlight(userId: string): Set<string> {
  const own = [...inFlight].filter(([key]) => key.startsWith(keyOf(userId, '')));
  return new Set(own.flatMap(([, { packId }]) => packId ?? []));
}

export const inFlightCompletion = (
  userId: string,
  region: string,
): Promise<DownloadResult> | null => inFlight.get(keyOf(userId, region))?.done ?? null;

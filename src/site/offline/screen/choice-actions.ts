import {
  type OvernightBridge,
  readOvernightBridge,
} from '../../../desktop-bridge/desktop-bridge.ts';
import { hostPlatform } from '../../storage/host-platform.ts';
import type { PackRecord } from '../../tiles/packs/pack-record.ts';
import { PackStore } from '../../tiles/packs/pack-store.ts';
import { memberRegionsOf, type OfflineChoice } from '../choices/choices.ts';
import {
  activeJobOf,
  type DeviceState,
  isRegionReady,
  regionsToFetch,
} from '../choices/readiness.ts';
import {
  inFlightCompletion,
  pauseRegionDownload,
  queueRegionDownloads,
} from '../downloads/region-downloads.ts';
import {
  currentOvernightSnapshot,
  storeOvernightResult,
} from '../overnight/overnight-snapshots.ts';
import type { OfflineEndpoints } from '../service/endpoints.ts';

/** Null outside the desktop application, and in one that doesn't download by itself. */
export const overnightBridge: OvernightBridge | null = readOvernightBridge();

/** Fetches what is missing of the choices, one region after another. False when nothing is. */
export function downloadChoices(
  choices: readonly OfflineChoice[],
  device: DeviceState,
  endpoints: OfflineEndpoints,
): boolean {
  const { userId } = device;
  const missing = new Set(choices.flatMap((choice) => regionsToFetch(choice, device)));
  const regions = memberRegionsOf(choices).filter((region) => missing.has(region));
  if (userId === null || regions.length === 0) return false;
  const order = { platform: hostPlatform, userId, format: 'pmtiles', endpoints } as const;
  void queueRegionDownloads({ ...order, regions });
  return true;
}

export function pauseChoice({ members }: OfflineChoice, userId: string): void {
  for (const { region } of members) pauseRegionDownload(userId, region);
}

/** Hands a choice over to the core process; the page has stopped writing each region by then. */
export async function downloadOvernight(
  { members }: OfflineChoice,
  device: DeviceState,
  bridge: OvernightBridge,
): Promise<void> {
  const { userId } = device;
  if (userId === null) return;
  for (const member of members) {
    const { region } = member;
    if (isRegionReady(member, device) || activeJobOf(region, device)) continue;
    const over = inFlightCompletion(userId, region);
    pauseRegionDownload(userId, region);
    await over?.catch(() => undefined);
    storeOvernightResult(await bridge.enqueue({ userId, bundle: region, format: 'pmtiles' }));
  }
}

export async function removePacks(
  userId: string,
  packs: readonly PackRecord[],
  platform = hostPlatform,
): Promise<void> {
  const store = new PackStore(platform);
  for (const { id, path, region } of packs) {
    // A download that waits for the line, or for the night, would bring it back.
    pauseRegionDownload(userId, region);
    const job = activeJobOf(region, { userId, overnight: currentOvernightSnapshot() });
    if (job && overnightBridge) storeOvernightResult(await overnightBridge.cancel(job.id));
    await store.removeById(userId, id).catch(async () => {
      // On a full disk no record can be read until a file has made room.
      await platform.files.remove(path);
      await store.removeById(userId, id);
    });
    // The record of its unfinished file tells of no bytes yet, and shows nowhere.
    if (job?.buildId) await store.remove(userId, region, job.buildId);
  }
}

import type { FileStore } from '../../storage/file-store.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import {
  markFailed,
  type PackFailure,
  type PackRecord,
  verifyPack,
} from '../../tiles/packs/pack-record.ts';
import { PackStore } from '../../tiles/packs/pack-store.ts';
import { captureNotice, readStoredNotice } from '../../tiles/packs/stored-notice.ts';
import type { OfflineTransport } from '../service/offline-transport.ts';

/** Judges a pack by its file as it lies on the device. */
export async function measurePack(
  files: FileStore,
  record: PackRecord,
  now: () => number,
): Promise<PackRecord> {
  try {
    const bytes = await files.size(record.path);
    const sha256 = bytes === record.expectedBytes ? await files.digest(record.path) : null;
    return verifyPack(record, { bytes, sha256 }, now());
  } catch (failure) {
    return markFailed(record, storageFailureOf(failure, 'unreadable'), now());
  }
}

/** From here on the chart may draw the pack; the region's other builds go. */
export async function keepReadyPack(
  { platform, userId }: { platform: HostPlatform; userId: string },
  transport: OfflineTransport,
  record: PackRecord,
): Promise<void> {
  const store = new PackStore(platform);
  await store.put(userId, record);
  // The notice of an older build stands for the new one until that has come.
  const notice = await readStoredNotice(platform, userId, record.source);
  await captureNotice(platform, record, new TextEncoder().encode(JSON.stringify(notice)));
  await store.dropOtherBuilds(userId, record.region, record.buildId);
  await captureNotice(platform, record, await transport.notice(record.source).catch(() => null));
  // What can't be removed now goes when the application starts next.
  await store.removeLeft().catch(() => undefined);
}

export function storageFailureOf(failure: unknown, otherwise = 'storage refused'): PackFailure {
  const message = failure instanceof Error && failure.message;
  return { kind: 'storage', message: message || otherwise };
}

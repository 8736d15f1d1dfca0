import { ROOM_MARGIN_BYTES } from '../../../lib/room-margin.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import type { PackFailure } from '../../tiles/packs/pack-record.ts';

const ROOM_MARGIN_FRACTION = 0.05;

const gigabytes = (bytes: number): string => (Math.round(bytes / 1e8) / 10).toFixed(1);

/**
 * Refuses a pack that wouldn't leave the device room to breathe; null when it fits, or when nobody can
 * tell. Bytes that are there already need no room.
 */
export async function refuseForRoom(
  { files, words }: Pick<HostPlatform, 'files' | 'words'>,
  packBytes: number,
  keptBytes = 0,
): Promise<PackFailure | null> {
  const free = await files.freeSpace().catch(() => null);
  const margin = Math.max(ROOM_MARGIN_BYTES, packBytes * ROOM_MARGIN_FRACTION);
  const need = packBytes - keptBytes + margin;
  if (free === null || free >= need) return null;
  const more = keptBytes > 0 ? 'nothing more' : 'nothing';
  return {
    kind: 'storage',
    message: `This region is ${gigabytes(packBytes)} GB and needs ${gigabytes(need)} GB of room to land safely. ${words.ThisHost} has ${gigabytes(free)} GB free, so ${more} has been downloaded.`,
  };
}

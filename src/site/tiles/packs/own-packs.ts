import { type LiveRecords, liveRecords } from '../../records/live-records.ts';
import { hostPlatform } from '../../storage/host-platform.ts';
import type { PackRecord } from './pack-record.ts';
import { packRecords } from './pack-store.ts';

let own: { userId: string; packs: LiveRecords<PackRecord>; end(): void } | null = null;

/**
 * The packs of an account as one live list for all of the page. A full disk answers nothing until there is
 * room; what was read before stays known, so that charts can be removed to make some.
 */
export function ownPacks(userId: string): LiveRecords<PackRecord> {
  if (own?.userId !== userId) {
    own?.end();
    const packs = liveRecords(packRecords(hostPlatform), userId);
    packs.want();
    // Followed for good: an old list would tell the next chart that nothing is aboard.
    own = { userId, packs, end: packs.subscribe(() => {}) };
  }
  return own.packs;
}

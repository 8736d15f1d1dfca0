/*
 * Joins three live sources into one memoised state: the user's own pack records, the region
 * progress and the overnight snapshot. Each notice from the own-packs store renews the records
 * here and passes them to the watch on other tabs, whose callback settles half-done downloads.
 */
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { hostPlatform } from '../../storage/host-platform.ts';
import { ownPacks } from '../../tiles/packs/own-packs.ts';
import type { PackRecord } from '../../tiles/packs/pack-record.ts';
import type { DownloadState } from '../choices/choice-status.ts';
import { otherTabsDownloads } from '../downloads/other-tabs.ts';
import { readRegionProgress, subscribeRegionProgress } from '../downloads/region-progress.ts';
import {
  currentOvernightSnapshot,
  subscribeOvernightSnapshot,
} from '../overnight/overnight-snapshots.ts';
import { settleDownloads } from './settle-downloads.ts';

/**
 * One shared empty list, so that setting it again is no change of state and causes no new result
 * in the memo.
 */
const NONE: readonly PackRecord[] = [];

/** What the user has on this device and what is on its way, as it changes. */
export function useOfflineDevice(
  userId: string | null,
  packsBefore: ReadonlySet<string>,
): DownloadState {
  const packs = useOwnPacks(userId);
  const underWay = useSyncExternalStore(subscribeRegionProgress, readRegionProgress);
  const overnight = useSyncExternalStore(subscribeOvernightSnapshot, currentOvernightSnapshot);
  return useMemo(
    () => ({ userId, packs, packsBefore, underWay, overnight }),
    [userId, packs, packsBefore, underWay, overnight],
  );
}

function useOwnPacks(userId: string | null): readonly PackRecord[] {
  const [packs, setPacks] = useState(NONE);
  useEffect(() => {
    // Drops the former user's records first; without a user the list stays empty.
    setPacks(NONE);
    if (userId === null) return;
    const others = otherTabsDownloads({
      files: hostPlatform.files,
      userId,
      onOver: () => void settleDownloads(userId),
    });
    const own = ownPacks(userId);
    const look = () => {
      const { records } = own.get() ?? { records: NONE };
      setPacks(records);
      others.look(records);
    };
    const end = own.subscribe(look);
    // Shows what the store holds already, without waiting for its next notice.
    look();
    return () => {
      end();
      others.end();
    };
  }, [userId]);
  return packs;
}

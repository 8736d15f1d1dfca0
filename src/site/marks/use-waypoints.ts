/*
 * Joins the user's saved marks, their sync and the actions on them into one memoised object.
 * Records flow in from the live list and are split into the visible marks and a count of unsynced
 * ones. Changes flow out through a shared wrapper that supplies the user, writes on the device and
 * then starts a sync attempt. Deletions also tell the caller which ids were removed.
 */
import { useMemo } from 'react';
import type { ChangeAnswer } from '../records/change-answer.ts';
import type { LiveRecords } from '../records/live-records.ts';
import { isUnsynced } from '../records/synced-record.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import type { RecordSyncState } from '../sync/record-sync.ts';
import { waypointSync } from '../sync/record-syncs.ts';
import { useRecordChange, useRecordSync } from './use-record-sync.ts';
import { type RecordsActivity, useSavedRecords } from './use-saved-records.ts';
import {
  createLocalWaypoint,
  deleteLocalWaypoints,
  moveLocalWaypoint,
  type NewWaypoint,
  renameLocalWaypoint,
  renoteLocalWaypoint,
} from './waypoint-actions.ts';
import { visibleWaypoints, type WaypointRecord } from './waypoint-model.ts';

/** What can be done to marks. Stays the same object for as long as the user does. */
export interface WaypointChanges {
  create(fields: NewWaypoint): Promise<ChangeAnswer>;
  rename(id: string, name: string): Promise<ChangeAnswer>;
  move(id: string, lat: number, lon: number): Promise<ChangeAnswer>;
  renote(id: string, note: string | null): Promise<ChangeAnswer>;
  remove(id: string): Promise<ChangeAnswer>;
  /** All at once, or none. */
  removeAll(ids: readonly string[]): Promise<ChangeAnswer>;
}

export interface Waypoints {
  /** The user's marks, the last written one first. */
  waypoints: readonly WaypointRecord[];
  heldConflictIds: readonly string[];
  syncState: RecordSyncState;
  /**
   * Null as long as sync is not wanted and no attempt has reported, whereas syncState already says
   * 'syncing' then.
   */
  syncActivity: RecordSyncState | null;
  recordsActivity: RecordsActivity;
  unsyncedCount: number;
  changes: WaypointChanges;
}

interface Needs {
  records: boolean;
  sync: boolean;
  /** Told of marks that were deleted here. */
  onRemoved(ids: readonly string[]): void;
}

/** The user's marks. They are written on this device first, and only then offered to the account. */
export function useWaypoints(
  userId: string,
  saved: LiveRecords<WaypointRecord>,
  needs: Needs,
): Waypoints {
  // Taken out of needs so that the memo below depends on the callback alone. A fresh needs object
  // at each render does no harm, but an unstable onRemoved would rebuild the changes every time.
  const { onRemoved } = needs;
  // Wanting sync is enough to load the records too, even if nothing else has asked for them.
  const { records, activity } = useSavedRecords(saved, needs.records || needs.sync);
  const sync = useRecordSync(waypointSync, userId, needs.sync);
  const change = useRecordChange(userId, sync.attempt);
  const changes = useMemo<WaypointChanges>(() => {
    const host = hostPlatform;
    const removeAll = async (ids: readonly string[]) => {
      const answer = await change((user) => deleteLocalWaypoints(host, user, ids));
      // Told only after a successful deletion, and given all the ids that were asked for,
      // including any that were gone before.
      if (answer.ok) onRemoved(ids);
      return answer;
    };
    return {
      create: (fields) => change((user) => createLocalWaypoint(host, user, fields)),
      rename: (id, name) => change((user) => renameLocalWaypoint(host, user, id, name)),
      move: (id, lat, lon) => change((user) => moveLocalWaypoint(host, user, id, lat, lon)),
      renote: (id, note) => change((user) => renoteLocalWaypoint(host, user, id, note)),
      // A single deletion takes the same path, so onRemoved hears of it as well.
      remove: (id) => removeAll([id]),
      removeAll,
    };
  }, [change, onRemoved]);
  const waypoints = useMemo(() => visibleWaypoints(records), [records]);
  // Counted from the raw records and not from the visible marks, because a deletion that the
  // account hasn't heard of is also a change to upload.
  const unsyncedCount = useMemo(() => records.filter(isUnsynced).length, [records]);
  const { state: syncState, activity: syncActivity, conflicts: heldConflictIds } = sync;
  return useMemo(
    () => ({
      waypoints,
      heldConflictIds,
      syncState,
      syncActivity,
      unsyncedCount,
      changes,
      recordsActivity: activity,
    }),
    [waypoints, heldConflictIds, syncState, syncActivity, unsyncedCount, changes, activity],
  );
}

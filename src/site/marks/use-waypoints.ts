import { useMemo } from 'react';
import type { ChangeAnswer } from '../sync/change-answer.ts';
import { NO_RECORD_SYNC, type RecordSyncState } from '../sync/engine/record-sync.ts';
import { hostPlatform } from '../sync/host-platform.ts';
import { isUnsynced } from '../sync/synced-record.ts';
import { useRecordChange, useRecordSync } from './use-record-sync.ts';
import { type RecordsActivity, useSavedRecords } from './use-saved-records.ts';
import {
  createLocalWaypoint,
  deleteLocalWaypoint,
  moveLocalWaypoint,
  type NewWaypoint,
  renameLocalWaypoint,
  renoteLocalWaypoint,
} from './waypoint-actions.ts';
import { visibleWaypoints, type WaypointRecord } from './waypoint-model.ts';
import { waypointStore } from './waypoint-store.ts';

/** What can be done to marks. Stays the same object for as long as the user does. */
export interface WaypointChanges {
  create(fields: NewWaypoint): Promise<ChangeAnswer>;
  rename(id: string, name: string): Promise<ChangeAnswer>;
  move(id: string, lat: number, lon: number): Promise<ChangeAnswer>;
  renote(id: string, note: string | null): Promise<ChangeAnswer>;
  remove(id: string): Promise<ChangeAnswer>;
}

export interface Waypoints {
  /** The one written last first. */
  waypoints: readonly WaypointRecord[];
  heldConflictIds: readonly string[];
  syncState: RecordSyncState;
  syncActivity: RecordSyncState | null;
  recordsActivity: RecordsActivity;
  unsyncedCount: number;
  changes: WaypointChanges;
}

const store = waypointStore(hostPlatform);

/** The user's marks. They are written on this device first, and only then offered to the account. */
export function useWaypoints(
  userId: string | null,
  needs: { records: boolean; sync: boolean },
): Waypoints {
  const { records, activity } = useSavedRecords(store, userId, needs.records || needs.sync);
  const sync = useRecordSync(NO_RECORD_SYNC, userId, needs.sync);
  const change = useRecordChange(userId, sync.attempt);
  const changes = useMemo<WaypointChanges>(
    () => ({
      create: (fields) => change((user) => createLocalWaypoint(hostPlatform, user, fields)),
      rename: (id, name) => change((user) => renameLocalWaypoint(hostPlatform, user, id, name)),
      move: (id, lat, lon) => change((user) => moveLocalWaypoint(hostPlatform, user, id, lat, lon)),
      renote: (id, note) => change((user) => renoteLocalWaypoint(hostPlatform, user, id, note)),
      remove: (id) => change((user) => deleteLocalWaypoint(hostPlatform, user, id)),
    }),
    [change],
  );
  const waypoints = useMemo(() => visibleWaypoints(records), [records]);
  const unsyncedCount = useMemo(() => records.filter(isUnsynced).length, [records]);
  const { state: syncState, activity: syncActivity, conflicts: heldConflictIds } = sync;
  return useMemo(
    () => ({
      ...{ waypoints, heldConflictIds, syncState, syncActivity, unsyncedCount, changes },
      recordsActivity: activity,
    }),
    [waypoints, heldConflictIds, syncState, syncActivity, unsyncedCount, changes, activity],
  );
}

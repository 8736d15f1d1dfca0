/*
 * Joins the saved route records, their sync and the actions that change them into one object for
 * the routes panel and the chart. Records come in through `saved` and leave as the visible list
 * and the count of unsynced ones. Changes go the other way: each runs a local action through
 * `change`, which is made with the sync's `attempt`. The caller's `needs` decide whether records
 * are read and whether sync runs.
 */
import { useMemo } from 'react';
import { useRecordChange, useRecordSync } from '../marks/use-record-sync.ts';
import { useSavedRecords } from '../marks/use-saved-records.ts';
import type { ChangeAnswer } from '../records/change-answer.ts';
import type { LiveRecords } from '../records/live-records.ts';
import { isUnsynced } from '../records/synced-record.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import type { RecordSyncState } from '../sync/record-sync.ts';
import { routeSync } from '../sync/record-syncs.ts';
import {
  appendMarkToRoute,
  createLocalRoute,
  deleteLocalRoute,
  duplicateLocalRoute,
  moveMarkInRoute,
  removeMarkFromRoute,
  renameLocalRoute,
  reverseLocalRoute,
} from './route-actions.ts';
import { type RouteRecord, visibleRoutes } from './route-model.ts';

/** What can be done to routes; marks go by their places among all entries. Always the same object. */
export interface RouteChanges {
  create(name: string): Promise<ChangeAnswer>;
  duplicate(routeId: string): Promise<ChangeAnswer>;
  rename(routeId: string, name: string): Promise<ChangeAnswer>;
  remove(routeId: string): Promise<ChangeAnswer>;
  reverse(routeId: string): Promise<ChangeAnswer>;
  appendMark(routeId: string, markId: string): Promise<ChangeAnswer>;
  moveMark(routeId: string, from: number, to: number): Promise<ChangeAnswer>;
  removeMark(routeId: string, index: number): Promise<ChangeAnswer>;
}

export interface Routes {
  /** The user's routes, the newest first. */
  routes: readonly RouteRecord[];
  /**
   * An empty `routes` means that there are none only once this is true.
   */
  loaded: boolean;
  heldConflictIds: readonly string[];
  syncState: RecordSyncState;
  /**
   * Counted over the records before `visibleRoutes` picks from them, so it need not match a count
   * over `routes`.
   */
  unsyncedCount: number;
  changes: RouteChanges;
}

/** The user's routes, written on this device first. */
export function useRoutes(
  userId: string,
  saved: LiveRecords<RouteRecord>,
  needs: { records: boolean; sync: boolean },
): Routes {
  // Asking for sync is enough to have the records read: `records` false with `sync` true still
  // reads them.
  const { records, activity } = useSavedRecords(saved, needs.records || needs.sync);
  const sync = useRecordSync(routeSync, userId, needs.sync);
  const { state: syncState, conflicts: heldConflictIds, attempt } = sync;
  const change = useRecordChange(userId, attempt);
  // Depends on `change` alone, so new records or a new sync state leave this object as it is.
  // `useRouteBuilding` relies on that, since its `pressMark` is made again whenever `changes`
  // differs.
  const changes = useMemo<RouteChanges>(() => {
    const host = hostPlatform;
    return {
      // Like the actions below, it takes the user that `change` passes in and not `userId` from
      // outside, so the actions need no dependency of their own on the account.
      create: (name) => change((user) => createLocalRoute(host, user, { name })),
      duplicate: (id) => change((user) => duplicateLocalRoute(host, user, id)),
      rename: (id, name) => change((user) => renameLocalRoute(host, user, id, name)),
      remove: (id) => change((user) => deleteLocalRoute(host, user, id)),
      reverse: (id) => change((user) => reverseLocalRoute(host, user, id)),
      appendMark: (id, markId) => change((user) => appendMarkToRoute(host, user, id, markId)),
      // Both places are counted from zero among all entries of the route, including those whose
      // marks are not on this device; an index among the drawn marks could hit another entry.
      moveMark: (id, from, to) => change((user) => moveMarkInRoute(host, user, id, from, to)),
      removeMark: (id, index) => change((user) => removeMarkFromRoute(host, user, id, index)),
    };
  }, [change]);
  const routes = useMemo(() => visibleRoutes(records), [records]);
  const unsyncedCount = useMemo(() => records.filter(isUnsynced).length, [records]);
  const loaded = activity === 'loaded';
  // The result stays the same object until one of its parts changes, which spares work in the
  // memos that depend on it.
  return useMemo(
    () => ({ routes, loaded, heldConflictIds, syncState, unsyncedCount, changes }),
    [routes, loaded, heldConflictIds, syncState, unsyncedCount, changes],
  );
}

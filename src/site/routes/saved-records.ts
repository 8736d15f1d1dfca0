import { derivedStore, type ReadStore } from '../../lib/value-store.ts';
import { visibleWaypoints, type WaypointRecord } from '../marks/waypoint-model.ts';
import { waypointStore } from '../marks/waypoint-store.ts';
import type { SavedPlaces } from '../navigation/saved-places.ts';
import { type LiveRecords, liveRecords } from '../records/live-records.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { type RouteRecord, visibleRoutes } from './route-model.ts';
import { routeStore } from './route-store.ts';

/** The account's marks and routes, read once for all parts of the chart screen. */
export interface SavedRecords {
  marks: LiveRecords<WaypointRecord>;
  routes: LiveRecords<RouteRecord>;
  /** The same records in the form that navigation needs. */
  places: SavedPlaces;
}

export function savedRecords(userId: string): SavedRecords {
  const marks = liveRecords(waypointStore(hostPlatform), userId);
  const routes = liveRecords(routeStore(hostPlatform), userId);
  const places: SavedPlaces = {
    marks: lastRead(marks, visibleWaypoints),
    routes: lastRead(routes, visibleRoutes),
    want() {
      marks.want();
      routes.want();
    },
  };
  return { marks, routes, places };
}

/** A list that can't be read any more is as it was. */
function lastRead<Kept>(
  live: LiveRecords<Kept>,
  visible: (records: readonly Kept[]) => readonly Kept[],
): ReadStore<readonly Kept[] | null> {
  let known: readonly Kept[] | null = null;
  return derivedStore(live, (list) => {
    if (list?.state === 'read') known = visible(list.records);
    return known;
  });
}

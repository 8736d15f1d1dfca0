import type { ChangeAnswer } from '../records/change-answer.ts';
import type { HostPlatform } from '../storage/platform.ts';
import type { SavedList } from './saved-list.ts';
import type { ShownItems } from './shown-items.ts';
import {
  createLocalWaypoint,
  deleteLocalWaypoints,
  editLocalWaypoint,
  type NewWaypoint,
} from './waypoint-actions.ts';
import type { MarkContent, WaypointRecord } from './waypoint-model.ts';

/** What can be done to marks. */
export interface WaypointChanges {
  create(fields: NewWaypoint): Promise<ChangeAnswer>;
  /** A position is given whole. */
  edit(id: string, change: Partial<MarkContent>): Promise<ChangeAnswer>;
  /** The names of the routes that lead over one of these marks. */
  routesWith(ids: readonly string[]): Promise<readonly string[]>;
  /** All at once, or none. Routes that lead over them go on without them. */
  remove(ids: readonly string[]): Promise<ChangeAnswer>;
}

/** What marks need of the routes that lead over them. */
export interface RoutesOverMarks {
  routesWith: WaypointChanges['routesWith'];
  /** Takes deleted marks out of every route. */
  leaveRoutes(ids: readonly string[]): Promise<unknown>;
}

export const waypointChanges = (
  host: HostPlatform,
  marks: SavedList<WaypointRecord>,
  shown: ShownItems,
  { routesWith, leaveRoutes }: RoutesOverMarks,
): WaypointChanges => ({
  routesWith,
  async create(fields) {
    const answer = await marks.change((user) => createLocalWaypoint(host, user, fields));
    if (answer.ok) shown.show([answer.id], 'mark');
    return answer;
  },
  edit: (id, change) => marks.change((user) => editLocalWaypoint(host, user, id, change)),
  async remove(ids) {
    const answer = await marks.change((user) => deleteLocalWaypoints(host, user, ids));
    if (!answer.ok) return answer;
    shown.forget(ids, 'mark');
    const { goneIds } = marks.get();
    await leaveRoutes(ids.filter((id) => goneIds.has(id)));
    return answer;
  },
});

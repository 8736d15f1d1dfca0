/*
 * Binds the route actions to the signed-in user's saved list and to the set of items shown. Each
 * method hands `routes.change` a callback that gets the user's id and runs one action. Creating,
 * copying and deleting also update what is shown, but only once the change has succeeded.
 */
import type { SavedList } from '../marks/saved-list.ts';
import type { ShownItems } from '../marks/shown-items.ts';
import type { ChangeAnswer } from '../records/change-answer.ts';
import type { HostPlatform } from '../storage/platform.ts';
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
import type { RouteRecord } from './route-model.ts';

/** What can be done to routes; marks go by their places among all entries. */
export interface RouteChanges {
  create(name: string): Promise<ChangeAnswer>;
  duplicate(routeId: string): Promise<ChangeAnswer>;
  rename(routeId: string, name: string): Promise<ChangeAnswer>;
  remove(routeId: string): Promise<ChangeAnswer>;
  reverse(routeId: string): Promise<ChangeAnswer>;
  appendMark(routeId: string, markId: string): Promise<ChangeAnswer>;
  /**
   * `to` is the place after the mark was taken out. A leg number must first go through
   * `entryOfLeg`, since legs skip marks that are missing on this device.
   */
  moveMark(routeId: string, from: number, to: number): Promise<ChangeAnswer>;
  removeMark(routeId: string, index: number): Promise<ChangeAnswer>;
}

export function routeChanges(
  host: HostPlatform,
  routes: SavedList<RouteRecord>,
  shown: ShownItems,
): RouteChanges {
  // Shared by `create` and `duplicate`: the new id is known only from the answer, so the route
  // can't be shown earlier.
  const add = async (making: Promise<ChangeAnswer>) => {
    const answer = await making;
    if (answer.ok) shown.show([answer.id], 'route');
    return answer;
  };
  return {
    create: (name) => add(routes.change((user) => createLocalRoute(host, user, { name }))),
    duplicate: (id) => add(routes.change((user) => duplicateLocalRoute(host, user, id))),
    rename: (id, name) => routes.change((user) => renameLocalRoute(host, user, id, name)),
    async remove(id) {
      const answer = await routes.change((user) => deleteLocalRoute(host, user, id));
      // A refused deletion leaves the route among the shown items.
      if (answer.ok) shown.forget([id], 'route');
      return answer;
    },
    reverse: (id) => routes.change((user) => reverseLocalRoute(host, user, id)),
    appendMark: (id, mark) => routes.change((user) => appendMarkToRoute(host, user, id, mark)),
    moveMark: (id, from, to) => routes.change((user) => moveMarkInRoute(host, user, id, from, to)),
    removeMark: (id, index) => routes.change((user) => removeMarkFromRoute(host, user, id, index)),
  };
}

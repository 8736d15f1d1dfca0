import { call, member } from '../members.ts';
import { managerOf } from '../renderer-questions.ts';

/** Gives up the request that a tile waits for. */
export function abortTile(map: object, sourceId: string, key: string): void {
  const manager = managerOf(map, sourceId);
  const source = member(manager, '_source');
  const aborted = call(source, 'abortTile', call(manager, 'getTileByID', key));
  if (aborted instanceof Promise) aborted.catch(() => undefined);
}

/** Sends a new request for one vector tile; false when this renderer can't. */
export function reaskVectorTile(map: object, sourceId: string, key: string): boolean {
  const manager = managerOf(map, sourceId);
  const tile = call(manager, 'getTileByID', key);
  if (typeof member(manager, '_reloadTile') !== 'function') return false;
  if (typeof tile !== 'object' || tile === null) return false;
  // A tile that still counts as loading would wait for the request that was given up.
  Reflect.set(tile, 'state', 'expired');
  const reloaded = call(manager, '_reloadTile', key, 'expired');
  if (reloaded instanceof Promise) reloaded.catch(() => undefined);
  return true;
}

import type { Map as RendererMap } from 'maplibre-gl';
import { call, member } from '../members.ts';
import { managerOf, tileStateOf } from '../renderer-questions.ts';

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

/**
 * Has the tiles of a vector source come from where they are to be had now. A request that is still under
 * way is given up: it would fail after the new one, and the renderer would take the tile for a failed one.
 */
export function renewTiles(map: Pick<RendererMap, 'refreshTiles'>, sourceId: string): void {
  const keys = call(managerOf(map, sourceId), 'getIds');
  for (const key of Array.isArray(keys) ? keys.map(String) : []) {
    if (tileStateOf(map, sourceId, key) === 'loaded') continue;
    abortTile(map, sourceId, key);
    reaskVectorTile(map, sourceId, key);
  }
  map.refreshTiles(sourceId);
}

import { entriesOf, member } from '../members.ts';

/**
 * A changed style has each tile laid out anew. While one is under way, the renderer asks for the next at
 * once, lays the tile out as often as the style has changed, and counts it as loaded from the first answer
 * on, which still shows what has been switched off. This has a tile wait for its answer, lays it out once
 * for all changes since, and counts it as under way until then, in all vector sources there are now; false
 * when this renderer can't.
 */
export function countUnfinishedTiles(map: object): boolean {
  const managers = entriesOf(member(member(map, 'style'), 'tileManagers'));
  const sources = managers
    .map(([, manager]) => member(manager, '_source'))
    .filter((source) => member(source, 'type') === 'vector');
  return sources.every((source) => {
    const [loadTile, layOutAgain] = [member(source, 'loadTile'), member(source, LAY_OUT_AGAIN)];
    if (typeof source !== 'object' || !source) return false;
    if (typeof loadTile !== 'function' || typeof layOutAgain !== 'function') return false;
    if (Object.hasOwn(source, LAY_OUT_AGAIN)) return true;
    /** The latest request of each tile that has no answer yet. */
    const open = new WeakMap<object, object>();
    Reflect.set(source, 'loadTile', async (tile: object) => {
      // Expired tiles need other data, for which nothing has been asked yet.
      if (open.has(tile) && member(tile, 'state') !== 'expired') {
        return new Promise((resolve, reject) => {
          Reflect.set(tile, 'reloadPromise', { resolve, reject });
        });
      }
      // A failed tile whose source has changed would wait for an answer that nobody has been asked for.
      if (member(tile, 'state') === 'loading' && !member(tile, 'abortController')) {
        Reflect.deleteProperty(tile, 'actor');
      }
      const request = {};
      open.set(tile, request);
      try {
        return await loadTile.call(source, tile);
      } finally {
        if (open.get(tile) === request) open.delete(tile);
      }
    });
    return Reflect.set(source, LAY_OUT_AGAIN, (tile: object) => {
      open.delete(tile);
      const isAsked = Boolean(member(tile, 'reloadPromise'));
      layOutAgain.call(source, tile);
      if (isAsked) Reflect.set(tile, 'state', 'reloading');
    });
  });
}

const LAY_OUT_AGAIN = '_reloadIfRequestedWhileLoading';

import type { Map as ChartMap, MapEventType } from 'maplibre-gl';
import {
  inViewTiles,
  type TilePlace,
  tileOfEvent,
  tileStateOf,
} from '../../lib/map/renderer-questions.ts';

/** What the record needs of a map. */
export type TrackedMap = Pick<ChartMap, 'on' | 'off' | 'refreshTiles'>;

interface ErroredTile extends TilePlace {
  sourceId: string;
  key: string;
}

/** So many are remembered for each map; the tile that failed longest ago goes first. */
const ERRORED_TILE_LIMIT = 512;

const UNAUTHORISED = 401;

/** The renderer leaves a failed tile as it is, so somebody must remember to ask for it again. */
const records = new WeakMap<object, Map<string, ErroredTile>>();

/**
 * Starts the record of a map; returns the function that ends it. `onUnauthorised` hears of tiles
 * whose token was refused.
 */
export function trackErroredTiles(map: TrackedMap, onUnauthorised?: () => void): () => void {
  const record = new Map<string, ErroredTile>();
  records.set(map, record);
  const note = (event: MapEventType['error']) => {
    const sourceId: unknown = Reflect.get(event, 'sourceId');
    const tile = tileOfEvent(event);
    if (typeof sourceId !== 'string' || !tile || isAbort(event.error)) return;
    const id = `${sourceId}\0${tile.key}`;
    record.delete(id);
    record.set(id, { sourceId, ...tile });
    const [oldest] = record.keys();
    if (record.size > ERRORED_TILE_LIMIT && oldest !== undefined) record.delete(oldest);
    if (Reflect.get(event.error, 'status') === UNAUTHORISED) onUnauthorised?.();
  };
  map.on('error', note);
  return () => {
    map.off('error', note);
    if (records.get(map) === record) records.delete(map);
  };
}

/** Tiles of a source that failed and have not been drawn since. */
export function erroredTilesOf(map: object, sourceId: string): TilePlace[] {
  return [...(records.get(map)?.values() ?? [])]
    .filter((tile) => {
      if (tile.sourceId !== sourceId) return false;
      const state = tileStateOf(map, sourceId, tile.key);
      // A tile out of view, or one that can't be looked at, has not been seen to load.
      return state === 'errored' || state === 'gone' || state === 'unrecognised';
    })
    .map(placeOf);
}

/**
 * Asks for the failed tiles in view once more, at most for so many, the one that failed longest ago
 * first; answers how many there were.
 */
export function refreshErroredTiles(map: TrackedMap | null, most = ERRORED_TILE_LIMIT): number {
  const record = map && records.get(map);
  // A map without its drawing context has no tiles; they are asked for once it is back.
  if (!record || inViewTiles(map) === 'unrecognised') return 0;
  for (const [id, { sourceId, key }] of record) {
    if (tileStateOf(map, sourceId, key) !== 'errored') record.delete(id);
  }
  const failed = [...record].slice(0, most).map(([id, tile]) => {
    record.delete(id);
    return tile;
  });
  const bySource = new Map<string, Map<string, TilePlace>>();
  for (const tile of failed) {
    const places = bySource.get(tile.sourceId) ?? new Map<string, TilePlace>();
    bySource.set(tile.sourceId, places.set(`${tile.z}/${tile.x}/${tile.y}`, placeOf(tile)));
  }
  let asked = 0;
  for (const [sourceId, places] of bySource) {
    try {
      map.refreshTiles(sourceId, [...places.values()]);
      asked += places.size;
    } catch {
      // A source that is being taken away; the others still need their tiles.
    }
  }
  return asked;
}

const isAbort = (error: object): boolean => Reflect.get(error, 'name') === 'AbortError';

const placeOf = ({ x, y, z }: TilePlace): TilePlace => ({ x, y, z });

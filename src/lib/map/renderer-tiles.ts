/**
 * What the map renderer knows of its tiles. It has no public way to ask, so its inner parts are
 * looked at here and nowhere else; each is tested first, because a new release may move it.
 */

export interface TilePlace {
  x: number;
  y: number;
  z: number;
}

/** "gone": no longer in view. "unrecognised": this renderer can't be asked. */
export type TileState =
  'loading' | 'loaded' | 'reloading' | 'unloaded' | 'errored' | 'expired' | 'gone' | 'unrecognised';

const STATES: readonly unknown[] = [
  'loading',
  'loaded',
  'reloading',
  'unloaded',
  'errored',
  'expired',
] satisfies TileState[];

/** The state of the tile that the renderer knows by `key` within a source. */
export function tileStateOf(map: object, sourceId: string, key: string): TileState {
  const manager = member(member(member(map, 'style'), 'tileManagers'), sourceId);
  const getTile = member(manager, 'getTileByID');
  if (typeof getTile !== 'function') return manager === undefined ? 'gone' : 'unrecognised';
  const tile: unknown = getTile.call(manager, key);
  if (tile === undefined) return 'gone';
  const state = member(tile, 'state');
  return isTileState(state) ? state : 'unrecognised';
}

/** The tile that an event of the map is about, and the key that the renderer knows it by. */
export function tileOfEvent(event: object): (TilePlace & { key: string }) | null {
  const id = member(member(event, 'tile'), 'tileID');
  const key = member(id, 'key');
  const canonical = member(id, 'canonical');
  const [x, y, z] = ['x', 'y', 'z'].map((name) => member(canonical, name));
  if (typeof key !== 'string' || typeof x !== 'number') return null;
  return typeof y === 'number' && typeof z === 'number' ? { key, x, y, z } : null;
}

const isTileState = (value: unknown): value is TileState => STATES.includes(value);

const member = (value: unknown, name: string): unknown =>
  typeof value === 'object' && value !== null ? Reflect.get(value, name) : undefined;

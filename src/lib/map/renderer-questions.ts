import type { Map as RendererMap } from 'maplibre-gl';
import { call, entriesOf, member } from './members.ts';
import type { TilePlace } from './tile-place.ts';

export type { TilePlace } from './tile-place.ts';

/**
 * What can be asked of the map renderer though it has no public answer. Nothing is changed here; a part
 * that a new release has moved answers "unrecognised" or nothing.
 */

const TILE_STATES = ['loading', 'loaded', 'reloading', 'unloaded', 'errored', 'expired'] as const;

/** "gone": no longer in view. "unrecognised": this renderer can't be asked. */
export type TileState = (typeof TILE_STATES)[number] | 'gone' | 'unrecognised';

/** A tile that the renderer keeps for the view. */
export interface InViewTile {
  /** Stays the same object for as long as the renderer keeps the tile. */
  identity: object;
  key: string | null;
  place: TilePlace | null;
  state: TileState;
}

export interface InViewSource {
  sourceId: string;
  type: string;
  /** The address of its tiles, with the places of the tile still open. */
  template: string | null;
  tiles: InViewTile[];
}

/** The tiles of each source, local ones too; a source that can't be asked answers "unrecognised". */
export function inViewTiles(map: object): (InViewSource | 'unrecognised')[] | 'unrecognised' {
  const managers = member(member(map, 'style'), 'tileManagers');
  if (typeof managers !== 'object' || managers === null) return 'unrecognised';
  return Object.entries(managers).map(([sourceId, manager]: [string, unknown]) => {
    const getTile = member(manager, 'getTileByID');
    const source = member(manager, '_source');
    try {
      const keys = call(manager, 'getIds');
      if (!Array.isArray(keys) || typeof getTile !== 'function') return 'unrecognised';
      const template: unknown = [member(source, 'tiles')].flat()[0];
      return {
        sourceId,
        type: String(member(source, 'type')),
        template: typeof template === 'string' ? template : null,
        tiles: keys.flatMap((key: unknown) => describeTile(getTile.call(manager, key)) ?? []),
      };
    } catch {
      return 'unrecognised';
    }
  });
}

/** The states of all tiles in view, as far as they can be looked at. */
export function tileStatesInView(map: object): TileState[] {
  const sources = inViewTiles(map);
  if (sources === 'unrecognised') return [];
  return sources.flatMap((source) =>
    source === 'unrecognised' ? [] : source.tiles.map(({ state }) => state),
  );
}

/** The state of the tile that the renderer knows by `key` within a source. */
export function tileStateOf(map: object, sourceId: string, key: string): TileState {
  const manager = managerOf(map, sourceId);
  const getTile = member(manager, 'getTileByID');
  if (typeof getTile !== 'function') return manager === undefined ? 'gone' : 'unrecognised';
  return describeTile(getTile.call(manager, key))?.state ?? 'gone';
}

/** The tile that an event of the map is about, and the key that the renderer knows it by. */
export function tileOfEvent(event: object): (TilePlace & { key: string }) | null {
  const tile = describeTile(member(event, 'tile'));
  return tile?.key != null && tile.place ? { key: tile.key, ...tile.place } : null;
}

/** The tile that a feature of a source was read from. */
export const tileOfFeature = (feature: object): TilePlace | null =>
  placeOf(member(feature, 'tile'));

/**
 * From the loss of its drawing context until the first frame after the return of it, a map has no style to
 * ask or change.
 */
export const hasStyle = (map: RendererMap): boolean =>
  Boolean(map.style) && member(map.style, '_loaded') !== false;

/** A run of letters of a font that could not be loaded; the renderer draws others in their place. */
export interface GlyphRange {
  fontstack: string;
  /** As it stands in the address of the letters, "0-255". */
  range: string;
}

/** The first range of letters that failed, if any did. */
export async function failedGlyphRange(map: object): Promise<GlyphRange | null> {
  const entries = member(member(member(map, 'style'), 'glyphManager'), 'entries');
  for (const [fontstack, entry] of entriesOf(entries)) {
    for (const [number, request] of entriesOf(member(entry, 'requests'))) {
      if (!(request instanceof Promise) || !(await hasFailed(request))) continue;
      const first = Number(number) * GLYPHS_IN_RANGE;
      return { fontstack, range: `${first}-${first + GLYPHS_IN_RANGE - 1}` };
    }
  }
  return null;
}

const GLYPHS_IN_RANGE = 256;

/** False also for a promise that is still open. */
function hasFailed(promise: Promise<unknown>): Promise<boolean> {
  const open = new Promise<boolean>((resolve) => setTimeout(resolve, 0, false));
  const settled = promise.then(
    () => false,
    () => true,
  );
  return Promise.race([settled, open]);
}

/**
 * The plane that parts the near side of the globe from the far side, as factors of a point on the unit
 * sphere and a constant; null where the projection hides nothing.
 */
export function horizonPlane(map: object): readonly [number, number, number, number] | null {
  const plane = member(member(member(map, '_camera'), 'projectedCamera'), 'clippingPlane');
  const factors = [0, 1, 2, 3].map((index) => member(plane, String(index)));
  const [a, b, c, d] = factors.map((factor) => (typeof factor === 'number' ? factor : Number.NaN));
  return Number.isFinite(a! + b! + c! + d!) ? [a!, b!, c!, d!] : null;
}

/** Whether all that is asked here is where it is looked for. */
export function canAnswer(map: object): boolean {
  const sources = inViewTiles(map);
  return (
    sources !== 'unrecognised' &&
    !sources.includes('unrecognised') &&
    typeof member(member(member(map, 'style'), 'glyphManager'), 'entries') === 'object' &&
    typeof member(member(map, '_camera'), 'projectedCamera') === 'object'
  );
}

function describeTile(tile: unknown): InViewTile | null {
  if (typeof tile !== 'object' || tile === null) return null;
  const id = member(tile, 'tileID');
  const key = member(id, 'key');
  const state = TILE_STATES.find((known) => known === member(tile, 'state'));
  return {
    identity: tile,
    key: typeof key === 'string' ? key : null,
    place: placeOf(member(id, 'canonical')),
    state: state ?? 'unrecognised',
  };
}

function placeOf(value: unknown): TilePlace | null {
  const [x, y, z] = ['x', 'y', 'z'].map((name) => member(value, name));
  const isPlaced = typeof x === 'number' && typeof y === 'number' && typeof z === 'number';
  return isPlaced ? { x, y, z } : null;
}

export const managerOf = (map: object, sourceId: string): unknown =>
  member(member(member(map, 'style'), 'tileManagers'), sourceId);

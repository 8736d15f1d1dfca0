import type { LayerSpecification, Map as RendererMap, SourceSpecification } from 'maplibre-gl';
import { layersAsText } from './sent-layers.ts';
import {
  filterOf,
  isRendererLayer,
  setSharedFilter,
  shareExpressions,
  withoutFilter,
} from './shared-expressions.ts';
import type { TilePlace } from './tile-place.ts';
import { addWaitingLayer, learnToWait } from './waiting-layers.ts';

export { sparePainting } from './renderer-painting.ts';
export type { TilePlace } from './tile-place.ts';

/**
 * What the map renderer can do and has no public way to ask for. Its inner parts are touched here and
 * nowhere else; each is tested first, because a new release may move it.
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
 * Adds a layer without holding it against the style language, for which the renderer writes out the
 * whole style; false when this renderer can't.
 */
export function addLayerUnchecked(map: RendererMap, layer: LayerSpecification): boolean {
  const { style } = map;
  if (typeof style?.addLayer !== 'function' || !('_update' in map)) return false;
  const isWaiting = addWaitingLayer(style, layer);
  if (!isWaiting) style.addLayer(withoutFilter(layer), undefined, { validate: false });
  // The map has something new to draw.
  call(map, '_update', true);
  const added: unknown = isWaiting ? null : style.getLayer(layer.id);
  if (!isRendererLayer(added)) return true;
  shareExpressions(added, LEFT_TO_WORKER);
  setSharedFilter(added, filterOf(layer));
  learnToWait(added);
  return true;
}

/** Which symbols and words are drawn is decided where tiles are laid out. */
const LEFT_TO_WORKER = ['icon-image', 'text-field'];

/** Adds a single layer in the same way, or in the ordinary one where there is no other. */
export function addLayer(map: RendererMap, layer: LayerSpecification): void {
  if (!addLayerUnchecked(map, layer)) map.addLayer(layer);
}

/**
 * Adds a source without holding it against the style language, for which the renderer writes out the whole
 * style as well.
 */
export function addSource(map: RendererMap, id: string, source: SourceSpecification): void {
  const { style } = map;
  if (typeof style?.addSource !== 'function' || !('_update' in map)) {
    map.addSource(id, source);
    return;
  }
  style.addSource(id, source, { validate: false });
  call(map, '_update', true);
}

/**
 * Before each frame the renderer asks every property of every layer whether it is still changing. In a
 * style whose changes take no time none ever is.
 */
export function skipLayerTransitions(map: object): void {
  const style = member(map, 'style');
  const hasTransitions = member(style, 'hasTransitions');
  const { duration, delay } = (call(style, 'getTransition') ?? {}) as Record<string, unknown>;
  if (typeof style !== 'object' || !style || typeof hasTransitions !== 'function') return;
  if (duration !== 0 || delay !== 0 || Object.hasOwn(style, 'hasTransitions')) return;
  const withoutLayers: unknown = Object.create(style, { _layers: { value: {} } });
  Reflect.set(style, 'hasTransitions', () => hasTransitions.call(withoutLayers));
}

/**
 * The renderer hears its own news of a changed style as one more change, and takes labels that were placed
 * all at once for half placed: either has it draw a whole frame again that shows nothing new.
 */
export function drawChangesOnce(map: object): void {
  const style = member(map, 'style');
  const update = member(style, 'update');
  const place = member(style, '_updatePlacement');
  const askForFrame = member(map, '_update');
  if (typeof style !== 'object' || !style || Object.hasOwn(style, 'update')) return;
  if (typeof update !== 'function' || typeof place !== 'function') return;
  if (typeof askForFrame !== 'function') return;
  Reflect.set(style, 'update', (parameters: unknown) => {
    // Whoever else asks for a frame meanwhile gets it: the news comes in any case, and one request is left.
    let isToldOfNews = member(style, '_changed') === true;
    Reflect.set(map, '_update', (isOfStyle?: boolean) => {
      if (!isOfStyle || !isToldOfNews) return askForFrame.call(map, isOfStyle);
      isToldOfNews = false;
      return map;
    });
    try {
      update.call(style, parameters);
    } finally {
      Reflect.deleteProperty(map, '_update');
    }
  });
  Reflect.set(style, '_updatePlacement', (...camera: unknown[]) => {
    const isUnfinished: unknown = place.call(style, ...camera);
    const fadeMs = camera[FADE_ARGUMENT];
    const placement = member(style, 'placement');
    // Labels that fade are placed bit by bit, and others may have come meanwhile.
    if (fadeMs !== 0 || typeof placement !== 'object' || !placement) return isUnfinished;
    Reflect.set(placement, 'stale', false);
    return false;
  });
}

const FADE_ARGUMENT = 3;

/**
 * For each source and frame the renderer goes through all layers in search of symbols that stand above the
 * ground. The sources that there are now have none.
 */
export function expectSymbolsOnGround(map: object): void {
  for (const [, manager] of entriesOf(member(member(map, 'style'), 'tileManagers'))) {
    if (typeof member(manager, HIGHEST_SYMBOL) !== 'function') continue;
    Reflect.set(manager as object, HIGHEST_SYMBOL, () => 0);
  }
}

const HIGHEST_SYMBOL = '_updateMaxContentElevation';

/** Between the loss of its drawing context and the return of it, a map has no style to ask or change. */
export const hasStyle = (map: RendererMap): boolean => Boolean(map.style);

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

/**
 * Changed layers go to the worker as one text, which takes a fraction of the time that their many parts
 * take one by one; the worker reads either.
 */
export function sendLayersAsText(map: object): void {
  const style = member(map, 'style');
  const serialize = member(style, '_serializeByIds');
  if (typeof style !== 'object' || !style || typeof serialize !== 'function') return;
  if (Object.hasOwn(style, '_serializeByIds')) return;
  // Layers that are not asked for as a copy are only sent to the worker, so text will do.
  Reflect.set(style, '_serializeByIds', (ids: string[], isCopy?: boolean) => {
    const layers: unknown = serialize.call(style, ids, isCopy);
    return isCopy ? layers : layersAsText(layers as LayerSpecification[]);
  });
}

/** How long symbols take to appear, in milliseconds. */
export function setFadeDuration(map: object, ms: number): void {
  if (typeof member(map, '_fadeDuration') === 'number') Reflect.set(map, '_fadeDuration', ms);
}

/** How far a finger may slip before a tap becomes a pan, in pixels; null for the renderer's own. */
export function setTouchPanTolerance(map: object, pixels: number | null): void {
  const touchPan = member(member(map, 'dragPan'), '_touchPan');
  const own = member(map, '_clickTolerance');
  if (typeof touchPan !== 'object' || touchPan === null || typeof own !== 'number') return;
  if (typeof member(touchPan, '_clickTolerance') !== 'number') return;
  Reflect.set(touchPan, '_clickTolerance', pixels ?? own);
}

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

const managerOf = (map: object, sourceId: string): unknown =>
  member(member(member(map, 'style'), 'tileManagers'), sourceId);

const entriesOf = (value: unknown): [string, unknown][] =>
  typeof value === 'object' && value !== null ? Object.entries(value) : [];

const member = (value: unknown, name: string): unknown =>
  typeof value === 'object' && value !== null ? Reflect.get(value, name) : undefined;

function call(target: unknown, name: string, ...args: unknown[]): unknown {
  const operation = member(target, name);
  return typeof operation === 'function' ? operation.apply(target, args) : undefined;
}

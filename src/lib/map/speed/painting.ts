import { type TilePlace, tileName } from '../tile-place.ts';

/**
 * How the renderer paints a frame, and what of that it can be spared. For each frame it goes through
 * all layers, cuts the view into tiles anew whenever the source changes, and paints what other layers
 * then cover.
 */

/** What lies hidden under the charts of a source's tiles. */
export interface GroundCover {
  sourceId: string;
  /** Nothing below this layer shows in the tile; null when all layers may. */
  lowestLayer(place: TilePlace): string | null;
}

export interface SparedPainting extends GroundCover {
  /** Whether the last picture may stand for now; the map then needs a repaint later. */
  skipsFrame(): boolean;
}

interface PaintedLayer {
  type: string;
  source?: string;
  isHidden(zoom: number): boolean;
  isTileClipped(): boolean;
}

interface TileId {
  key: string;
  canonical: TilePlace;
}

interface HeldTile {
  tileID: TileId;
  buckets: object;
  state: string;
}

interface Tiles {
  getIds(): string[];
  getRenderableIds(forSymbols?: boolean): string[];
  getTileByID(key: string): HeldTile;
}

interface PaintedStyle {
  _order: readonly string[];
  _layers: Readonly<Record<string, PaintedLayer>>;
  tileManagers: Readonly<Record<string, Tiles>>;
}

/** One frame, with the tiles that its stencil is cut into. */
interface Frame {
  currentStencilSource?: string;
  tileClippingMaskIDs: Readonly<Record<string, number>>;
  renderTileClippingMasks(layer: PaintedLayer, tiles?: readonly TileId[]): void;
}

interface Painter {
  /** The first thing that happens to a frame. */
  maybeDrawDepth(frame: Frame): void;
  render(style: PaintedStyle, camera: { zoom: number }, ...rest: unknown[]): void;
  renderLayer(
    painter: Painter,
    tiles: unknown,
    layer: PaintedLayer & { id: string },
    coords: TileId[] | undefined,
    frame: Frame,
  ): void;
}

const spared = new WeakSet<object>();

/** Spares a map what nobody sees; false for a renderer that paints in another way. */
export function sparePainting(
  map: { painter?: unknown; terrain?: unknown },
  { skipsFrame, ...cover }: SparedPainting,
): boolean {
  const { painter } = map;
  if (!isPainter(painter)) return false;
  if (spared.has(painter)) return true;
  spared.add(painter);
  const { render, renderLayer, maybeDrawDepth } = painter;
  let plan: FramePlan | null = null;

  painter.render = (style, camera, ...rest) => {
    if (skipsFrame()) return;
    // Over terrain the layers are painted into textures, which are kept.
    plan = map.terrain || !isPaintedStyle(style) ? null : planFrame(style, camera.zoom, cover);
    const painted = plan ? Object.create(style, { _order: { value: plan.order } }) : style;
    render.call(painter, painted, camera, ...rest);
  };
  painter.maybeDrawDepth = (frame) => {
    maybeDrawDepth.call(painter, frame);
    if (isFrame(frame)) shareClippingMasks(frame);
  };
  painter.renderLayer = (self, tiles, layer, coords, frame) => {
    const shown = coords?.filter(({ canonical }) => !plan?.isCovered(layer.id, canonical));
    renderLayer.call(painter, self, tiles, layer, shown, frame);
  };
  return true;
}

interface FramePlan {
  /** The layers that have something to show. */
  order: string[];
  isCovered(layer: string, place: TilePlace): boolean;
}

/** Layers whose tiles say whether there is anything to paint. */
const IN_BUCKETS = ['fill', 'line', 'circle', 'symbol'];

/** The content of tiles that have all that covers them. */
const coveredWhole = new WeakSet<object>();

export function planFrame(
  { _order, _layers, tileManagers }: PaintedStyle,
  zoom: number,
  { sourceId, lowestLayer }: GroundCover,
): FramePlan {
  const heights = new Map(_order.map((id, height) => [id, height]));
  /** The lowest height that shows in each tile. */
  const floors = new Map<string, number>();
  const coveringTiles = heldTiles(tileManagers[sourceId], (tiles) => tiles.getIds());
  for (const tile of coveringTiles) {
    const { canonical } = tile.tileID;
    const height = heights.get(lowestLayer(canonical) ?? '') ?? 0;
    if (height > 0 && tile.state === 'loaded') coveredWhole.add(tile.buckets);
    // A tile that is being laid out anew may lack what covers it, unless that was there before.
    floors.set(tileName(canonical), coveredWhole.has(tile.buckets) ? height : 0);
  }
  const floorOf = (place: TilePlace) => floors.get(tileName(place)) ?? 0;
  const floorEverywhere = floors.size > 0 ? Math.min(...floors.values()) : 0;
  const tilesOf = new Map(
    Object.entries(tileManagers).map(([source, manager]) => [
      source,
      heldTiles(manager, (tiles) => [...tiles.getRenderableIds(), ...tiles.getRenderableIds(true)]),
    ]),
  );
  const order = _order.filter((id, height) => {
    const layer = _layers[id];
    if (!layer || layer.isHidden(zoom)) return false;
    if (layer.type === 'background') return height >= floorEverywhere;
    if (!IN_BUCKETS.includes(layer.type)) return true;
    return tilesOf
      .get(layer.source ?? '')
      ?.some(({ buckets, tileID }) => id in buckets && height >= floorOf(tileID.canonical));
  });
  return { order, isCovered: (id, place) => (heights.get(id) ?? 0) < floorOf(place) };
}

function heldTiles(tiles: Tiles | undefined, keysOf: (tiles: Tiles) => string[]): HeldTile[] {
  return tiles ? [...new Set(keysOf(tiles))].map((key) => tiles.getTileByID(key)) : [];
}

/** Sources with the same tiles in view are cut alike. */
function shareClippingMasks(frame: Frame): void {
  const { renderTileClippingMasks } = frame;
  frame.renderTileClippingMasks = (layer, tiles) => {
    const isCut = frame.currentStencilSource !== undefined && tiles && layer.isTileClipped();
    const masks = frame.tileClippingMaskIDs;
    const isSame = isCut && tiles.length === Object.keys(masks).length;
    if (isSame && tiles.every(({ key }) => Object.hasOwn(masks, key))) {
      frame.currentStencilSource = layer.source;
    } else {
      renderTileClippingMasks.call(frame, layer, tiles);
    }
  };
}

const isPainter = (value: unknown): value is Painter =>
  hasMethods(value, 'render', 'renderLayer', 'maybeDrawDepth');

const isFrame = (value: unknown): value is Frame =>
  hasMethods(value, 'renderTileClippingMasks') &&
  typeof Reflect.get(value, 'tileClippingMaskIDs') === 'object';

/** Looked at once: its layers and sources are all of a kind. */
const paintedStyles = new WeakSet<object>();

function isPaintedStyle(value: object): value is PaintedStyle {
  if (paintedStyles.has(value)) return true;
  const [order, layers, managers] = ['_order', '_layers', 'tileManagers'].map((name): unknown =>
    Reflect.get(value, name),
  );
  const isKnown =
    Array.isArray(order) &&
    Object.values(layers ?? {}).every((layer) => hasMethods(layer, 'isHidden', 'isTileClipped')) &&
    Object.values(managers ?? {}).every((tiles) =>
      hasMethods(tiles, 'getIds', 'getRenderableIds', 'getTileByID'),
    );
  if (isKnown) paintedStyles.add(value);
  return isKnown;
}

function hasMethods(value: unknown, ...names: string[]): value is object {
  if (typeof value !== 'object' || value === null) return false;
  return names.every((name) => typeof Reflect.get(value, name) === 'function');
}

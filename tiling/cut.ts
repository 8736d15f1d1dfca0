import { gzipSync } from 'node:zlib';
import GeoJSONVT, { type RawFeature } from 'geojson-vt';
import { zxyToTileId } from 'pmtiles';
import { simplify } from '../src/lib/simplify.ts';
import type { ArchiveTile } from './archive.ts';
import { soundRings } from './area-overlay.ts';
import { encodeTile, TILE_EXTENT, type TileFeature } from './encode-tile.ts';
import type { ChartFeature, ZoomSpan } from './feature-files.ts';
import { splitNamedPart } from './named-part.ts';
import { LAND_SET, type TileSetPlan } from './tile-sets.ts';
import { worldPoint } from './world-point.ts';
import { zoomSpans } from './zoom-spans.ts';

/** In tile units, an eighth of a pixel each: enough to lighten a coast, too little to be seen. */
const SIMPLIFICATION = 1.5;

/** Most tiles hold a few hundred bytes: preparing a whole window for each took most of the time. */
const SMALL_TILE_BYTES = 4096;
const SMALL_WINDOW = { windowBits: 12, memLevel: 5, chunkSize: SMALL_TILE_BYTES };

interface Piece {
  feature: ChartFeature;
  span: ZoomSpan;
  anchor: [number, number] | null;
  /** The attributes of those pieces that don't bear the name. */
  nameless: Record<string, unknown>;
}

interface Tile {
  features: readonly RawFeature[];
  /** The clipped features before simplification: rings as [length, size, x, y, weight, x, …, length, …]. */
  source: { type: number; geometry: ArrayLike<number>; tags: unknown }[] | null;
}

/** The tile index keeps what it was cut from until its children are cut; its typings don't say so. */
type Index = { tiles: Record<number, Tile>; options: { worldScale: number } };

const QUARTERS = [
  [0, 0],
  [1, 0],
  [0, 1],
  [1, 1],
] as const;

/** Cuts features into gzipped vector tiles. */
export class TileCutter {
  readonly #index: GeoJSONVT;
  readonly #plan: TileSetPlan;

  constructor(features: readonly ChartFeature[], plan: TileSetPlan) {
    const spans = zoomSpans(features, plan.maxZoom);
    const pieces = features.map((feature, i) => {
      const anchor = feature.nameAt ? worldPoint(feature.nameAt) : null;
      const nameless = anchor ? { ...feature.properties, _label_anchor: false } : {};
      const piece: Piece = { feature, span: spans[i]!, anchor, nameless };
      return { type: 'Feature' as const, geometry: feature.geometry, properties: { piece } };
    });
    this.#plan = plan;
    this.#index = new GeoJSONVT(
      { type: 'FeatureCollection', features: pieces },
      {
        maxZoom: plan.maxZoom,
        indexMaxZoom: 0,
        indexMaxPoints: 0,
        tolerance: SIMPLIFICATION,
        extent: TILE_EXTENT,
        buffer: plan.buffer,
      },
    );
  }

  /** One tile on its own. Not to be mixed with `all`, which gives up what it has cut. */
  tile(z: number, x: number, y: number): Uint8Array | null {
    return pack(visible(this.#index.getTileRaw(z, x, y)?.features ?? [], z, x, y));
  }

  /** All tiles down to the archive's deepest zoom, in no particular order. */
  *all(): Generator<ArchiveTile> {
    const { archiveZoom, blockZoom, buffer } = this.#plan;
    const index = this.#index;
    const { tiles, options } = index as unknown as Index;

    function* cut(z: number, x: number, y: number): Generator<ArchiveTile> {
      index.getTileRaw(z, x, y);
      const key = (2 ** z * y + x) * 32 + z;
      const tile = tiles[key];
      // What is too small to be drawn here may still show in the tiles below.
      if (!tile?.source?.length) return;
      const side = (options.worldScale / 2 ** z) * (1 + (2 * buffer) / TILE_EXTENT);
      const covering = z >= blockZoom ? coveringPieces(tile, side, z, x, y) : null;
      if (covering) {
        yield* fillSubtree(covering, buffer, z, x, y, archiveZoom);
      } else {
        const data = pack(visible(tile.features, z, x, y));
        if (data) yield { id: zxyToTileId(z, x, y), run: 1, data };
        if (z < archiveZoom) {
          for (const [right, down] of QUARTERS) yield* cut(z + 1, 2 * x + right, 2 * y + down);
        }
      }
      delete tiles[key];
    }
    yield* cut(0, 0, 0);
  }
}

function* visible(features: readonly RawFeature[], z: number, x: number, y: number) {
  for (const raw of features) {
    const piece = pieceOf(raw.tags);
    if (!isShown(piece, z)) continue;
    const { shape, parts } = geometryOf(raw);
    const drawn = isFadedEdge(piece, z) ? parts.map(withoutBends) : parts;
    // What was cut, straightened and rounded may cross itself: the renderer would fill it wrongly.
    const sound = shape === 3 ? soundRings(drawn) : drawn;
    if (shape === 1 || !piece.anchor || !isIn(piece.anchor, z, x, y)) {
      yield asTileFeature(piece, shape, sound, !piece.anchor);
      continue;
    }
    const [atX, atY] = piece.anchor.map((share) => share * 2 ** z * TILE_EXTENT);
    const place = [atX! - x * TILE_EXTENT, atY! - y * TILE_EXTENT] as const;
    const { named, others } = splitNamedPart(shape, sound, place);
    yield asTileFeature(piece, shape, named, true);
    yield asTileFeature(piece, shape, others, false);
  }
}

/** The coast fades out over a band so wide that it would fold over itself in every small bend. */
const isFadedEdge = ({ feature }: Piece, z: number) =>
  feature.class === 'land_edge' && z < LAND_SET.maxZoom;
/** Five pixels, in tile units. */
const FADED_EDGE_TOLERANCE = 40;

function withoutBends(part: ArrayLike<number>): number[] {
  const line = Array.from(
    { length: part.length / 2 },
    (_, i) => [part[2 * i]!, part[2 * i + 1]!] as const,
  );
  return simplify(line, FADED_EDGE_TOLERANCE, 1).flat();
}

function geometryOf(raw: RawFeature): Pick<TileFeature, 'shape' | 'parts'> {
  if (raw.type === 4) return { shape: 1, parts: [[raw.x, raw.y]] };
  if (raw.type === 1) return { shape: 1, parts: [raw.geometry] };
  return { shape: raw.type, parts: raw.geometry };
}

function asTileFeature(
  { feature, nameless }: Piece,
  shape: TileFeature['shape'],
  parts: TileFeature['parts'],
  named: boolean,
): TileFeature {
  return { layer: feature.class, shape, parts, properties: named ? feature.properties : nameless };
}

const pieceOf = (tags: unknown) => (tags as { piece: Piece }).piece;
const isShown = ({ span }: Piece, z: number) => span.from <= z && z <= span.to;
const isIn = ([atX, atY]: [number, number], z: number, x: number, y: number) =>
  Math.floor(atX * 2 ** z) === x && Math.floor(atY * 2 ** z) === y;

export function pack(features: Iterable<TileFeature>): Uint8Array | null {
  const tile = encodeTile(features);
  if (!tile) return null;
  // Its bytes lie in a far larger piece of memory, and charts have a hundred thousand tiles.
  return new Uint8Array(gzipSync(tile, tile.length < SMALL_TILE_BYTES ? SMALL_WINDOW : {}));
}

/**
 * The areas of a tile in which nothing else lies: the open sea, a continent's inside. All tiles below
 * such a tile are alike, however many thousands they are.
 */
function coveringPieces(tile: Tile, side: number, z: number, x: number, y: number): Piece[] | null {
  if (!tile.source?.length) return null;
  const pieces: Piece[] = [];
  for (const { type, geometry, tags } of tile.source) {
    const piece = pieceOf(tags);
    if (type !== 3 || (piece.anchor && isIn(piece.anchor, z, x, y))) return null;
    let layers = 0;
    for (let start = 0; start < geometry.length; start += 2 + 3 * geometry[start]!) {
      const area = ringArea(geometry, start);
      if (Math.abs(area) < side * side * 0.999_999) return null;
      layers += Math.sign(area);
    }
    // A ring around the tile and a hole around it, too, leave nothing.
    if (layers !== 0) pieces.push(piece);
  }
  return pieces;
}

/** Signed by the direction in which the ring runs; `start` is where its length stands. */
function ringArea(geometry: ArrayLike<number>, start: number): number {
  const first = start + 2;
  const end = first + 3 * geometry[start]!;
  const [x0, y0] = [geometry[first]!, geometry[first + 1]!];
  let twice = 0;
  for (let i = first; i + 4 < end; i += 3) {
    twice +=
      (geometry[i]! - x0) * (geometry[i + 4]! - y0) -
      (geometry[i + 3]! - x0) * (geometry[i + 1]! - y0);
  }
  return twice / 2;
}

function* fillSubtree(
  pieces: Piece[],
  buffer: number,
  z: number,
  x: number,
  y: number,
  maxZoom: number,
): Generator<ArchiveTile> {
  const [low, high] = [-buffer, TILE_EXTENT + buffer];
  const square = [[low, low, high, low, high, high, low, high]];
  const firstOf = (zoom: number) => (4 ** zoom - 1) / 3;
  const place = zxyToTileId(z, x, y) - firstOf(z);
  for (let zoom = z; zoom <= maxZoom; zoom++) {
    const shown = pieces.filter((piece) => isShown(piece, zoom));
    const data = pack(shown.map((piece) => asTileFeature(piece, 3, square, !piece.anchor)));
    // The tiles below one tile follow each other in the archive's order.
    const run = 4 ** (zoom - z);
    if (data) yield { id: firstOf(zoom) + place * run, run, data };
  }
}

/*
 * Yields the files of the chart service one by one, so that a caller can write each before the
 * next is made. `servedTiles` walks the archives and passes over the runs of other shares; callers
 * with the same `of`, and each `at` from 0 to `of - 1`, thus divide the tiles without a word
 * between them. `servedBesides` isn't shared out and belongs to one caller. It finds the near
 * views of the world by way of the places that have chart tiles.
 */
import type { TilePlace } from '../../../tiling/tile-archive.ts';
import { CHART_SET, WORLD_SET } from '../../../tiling/tile-sets.ts';
import type { ChartBuild } from '../chart-build.ts';
import type { ChartContents } from '../chart-contents.ts';
import { FONT_STACKS } from '../glyphs/fonts.ts';
import { LAST_CODE_POINT, RANGE_LENGTH } from '../glyphs/glyph-range.ts';
import {
  darkBasemap,
  PUBLIC_SETS,
  type PublicSet,
  publicTile,
  scaleBandOf,
} from '../public-sets.ts';
import { NO_SPRITES, spriteNames } from '../sprites.ts';

/** A path, and the bytes that the client gets there. */
type ServedFile = readonly [path: string, bytes: Uint8Array | string];

/** One of several equal shares of the tiles. */
export interface Share {
  at: number;
  of: number;
}

/** Tiles that lie near each other have much in common. */
const RUNS_TOGETHER = 500;

interface ServedTile {
  path: string;
  bytes: Uint8Array;
  /** What everybody may see of it, where that is anything. */
  open: readonly { path: string; make(): Uint8Array | null }[];
}

/** The tiles that were cut beforehand. */
export async function* servedTiles(
  contents: ChartContents,
  { at, of }: Share,
): AsyncGenerator<ServedTile> {
  let count = 0;
  for (const [set, archive] of contents.archives) {
    if (!contents.sets.includes(set)) continue;
    const shown = Object.entries(PUBLIC_SETS).filter(([, { from }]) => from === set);
    for await (const { places, read } of archive.runs()) {
      // Counts runs, not tiles, and goes on counting from one set to the next, so every share
      // numbers them alike. With `of` at 4, runs 0 to 499 fall to share 0, 500 to 999 to share 1,
      // and 2,000 to 2,499 to share 0 again.
      if (Math.floor(count++ / RUNS_TOGETHER) % of !== at) continue;
      const bytes = read();
      // All places of a run have the same bytes, so each public tile is made once per run. A null
      // result is remembered as well, which is why `has` is asked and not `get`.
      const made = new Map<string, Uint8Array | null>();
      const makeOnce = (id: string, publicSet: PublicSet) => {
        if (!made.has(id)) made.set(id, publicTile(publicSet, bytes));
        return made.get(id) ?? null;
      };
      for (const place of places) {
        const [zoom] = place;
        const name = `${place.join('/')}.mvt`;
        const open = shown
          .filter(([, { minzoom, maxzoom }]) => zoom >= minzoom && zoom <= maxzoom)
          .map(([id, publicSet]) => ({
            path: `v1/public/${id}/${name}`,
            // Left for the caller to call, who can save the work where an earlier file will do.
            make: () => makeOnce(id, publicSet),
          }));
        yield { path: `v1/tiles/${set}/${name}`, bytes, open };
      }
    }
  }
}

/** Everything else. The letters come last: each takes a while to draw. */
export async function* servedBesides(
  contents: ChartContents,
  { address, office }: { address: string; office?: string | undefined },
): AsyncGenerator<ServedFile> {
  const noticeOf = (set: string) => contents.notice(set, office);
  for (const set of contents.sets) {
    const about = { ...noticeOf(set), build_tag: contents.build.tag };
    yield [`v1/tiles/${set}/tiles.json`, JSON.stringify(about)];
  }
  for (const [id, { from }] of Object.entries(PUBLIC_SETS)) {
    yield [`v1/public/${id}/tiles.json`, JSON.stringify(noticeOf(from))];
  }
  if (address) {
    const tiles = `${address}/v1/public/mirl-basemap/{z}/{x}/{y}.mvt`;
    const style = darkBasemap(tiles, noticeOf(WORLD_SET.id).attribution);
    yield ['v1/public/mirl-basemap/style.json', JSON.stringify(style)];
  }
  for (const name of spriteNames()) {
    for (const [ending, bytes] of Object.entries(NO_SPRITES)) {
      yield [`v1/sprites/${name}.${ending}`, bytes];
    }
  }
  yield ['cells.json', `${JSON.stringify(countCells(contents.build), null, 2)}\n`];
  for await (const place of nearPlaces(contents)) {
    const tile = await contents.tile(WORLD_SET.id, ...place);
    // Places for which the world set has no tile are passed over.
    if (tile) yield [`v1/tiles/${WORLD_SET.id}/${place.join('/')}.mvt`, tile];
  }
  for (const stack of FONT_STACKS) {
    // Ranges run 0-255, 256-511 and so on; the last one is yielded whole even if the code points
    // end within it.
    for (let start = 0; start <= LAST_CODE_POINT; start += RANGE_LENGTH) {
      const range = `${start}-${start + RANGE_LENGTH - 1}`;
      yield [`v1/glyphs/${stack}/${range}.pbf`, (await contents.glyphs(stack, start))!];
    }
  }
}

/** What the site's pages say of the charts. */
function countCells({ ownCells, withoutOutline }: ChartBuild) {
  const bands = { Overview: 0, General: 0, Coastal: 0, Approach: 0, Harbor: 0 };
  for (const cell of ownCells) {
    const band = scaleBandOf(cell);
    // Cells whose name gives no band are left out of the counts.
    if (band) bands[band] += 1;
  }
  return { bands, withoutOutline: withoutOutline.length };
}

/** In tiles of the last far view of the world, of 1.4 degrees each. */
const REACH = 3;

/** Near views of the world, which has millions of them, only around the charts. */
async function* nearPlaces({ archives }: ChartContents): AsyncGenerator<TilePlace> {
  const { archiveZoom: z, maxZoom } = WORLD_SET;
  const around = new Map<number, TilePlace>();
  for await (const [zoom, x, y] of archives.get(CHART_SET.id)!.places()) {
    // Stopping here is right only as long as the places come in order of zoom.
    if (zoom > z) break;
    if (zoom < z) continue;
    for (let row = y - REACH; row <= y + REACH; row += 1) {
      for (let east = -REACH; east <= REACH; east += 1) {
        // Columns wrap around the world. Of 256 columns, the one west of column 0 is (0 − 1 + 256)
        // % 256 = 255; without the added width the remainder would be negative.
        const column = (x + east + 2 ** z) % 2 ** z;
        // Neighbouring chart tiles reach many of the same places. The key is unique for each row
        // and column, so each place is kept once and its near views are yielded once.
        around.set(row * 2 ** z + column, [z, column, row]);
      }
    }
  }
  for (const place of around.values()) yield* placesBelow(place, maxZoom);
}

/**
 * Yields the tiles within a place at each finer zoom, not the place itself. One zoom down `side`
 * is 2, and i = 3 gives column 2x + 1 and row 2y + 1.
 */
function* placesBelow([z, x, y]: TilePlace, maxZoom: number): Generator<TilePlace> {
  for (let zoom = z + 1; zoom <= maxZoom; zoom += 1) {
    const side = 2 ** (zoom - z);
    for (let i = 0; i < side * side; i += 1) {
      yield [zoom, x * side + (i % side), y * side + Math.floor(i / side)];
    }
  }
}

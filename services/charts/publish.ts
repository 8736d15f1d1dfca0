import { createHash } from 'node:crypto';
import { copyFile, link, mkdir, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { TilePlace } from '../../tiling/tile-archive.ts';
import { CHART_SET, WORLD_SET } from '../../tiling/tile-sets.ts';
import type { ChartBuild } from './chart-build.ts';
import { ChartContents } from './chart-contents.ts';
import { readChartedFeatures } from './charted-features.ts';
import { archivePath } from './cutting/cut-archives.ts';
import { FONT_STACKS } from './glyphs/fonts.ts';
import { LAST_CODE_POINT, RANGE_LENGTH } from './glyphs/glyph-range.ts';
import { readCells } from './offline/outline.ts';
import { darkBasemap, PUBLIC_SETS, scaleBandOf } from './public-sets.ts';
import { NO_SPRITES, spriteNames } from './sprites.ts';

/** A path, and the bytes that the client gets there. */
type ServedFile = readonly [path: string, bytes: Uint8Array | string];

export interface Publication {
  folder: string;
  /** Under which clients will find it; without one there is no style for the dark map. */
  address: string;
  /** Who issued the charts, where the names of the cells don't tell. */
  office?: string | undefined;
  log(line: string): void;
}

/**
 * Writes everything that the client asks the chart service for, each file under the path of its request:
 * tiles and letters are gzipped. A folder that is there already is replaced once the new one is whole.
 */
export async function publishCharts(build: ChartBuild, publication: Publication): Promise<void> {
  const { folder } = publication;
  const unfinished = `${folder}.part`;
  await rm(unfinished, { recursive: true, force: true });
  const contents = await ChartContents.open(build);
  try {
    const tiles = await contents.archives.get(CHART_SET.id)!.count();
    publication.log(`Writing ${tiles.toLocaleString('en-US')} tiles of the charts, and the rest.`);
    const files = new AlikeFiles(unfinished);
    for await (const [path, bytes] of servedFiles(contents, publication)) {
      await files.add(path, bytes);
    }
    await files.finish();
  } finally {
    await contents.close();
  }
  await mkdir(join(unfinished, 'packs'));
  for (const set of contents.archives.keys()) {
    if (!contents.sets.includes(set)) continue;
    await copyFile(archivePath(build.folder, set), archivePath(join(unfinished, 'packs'), set));
  }
  await rm(folder, { recursive: true, force: true });
  await rename(unfinished, folder);
}

/** The letters come last: each takes a while to draw. */
export async function* servedFiles(
  contents: ChartContents,
  { address, office }: Pick<Publication, 'address' | 'office'>,
): AsyncGenerator<ServedFile> {
  const noticeOf = (set: string) => contents.notice(set, office);
  for (const set of contents.sets) {
    const about = { ...noticeOf(set), build_tag: contents.build.tag };
    yield [`v1/tiles/${set}/tiles.json`, JSON.stringify(about)];
    for await (const place of placesOf(contents, set)) {
      const tile = await contents.tile(set, ...place);
      if (tile) yield [`v1/tiles/${set}/${place.join('/')}.mvt`, tile];
    }
  }
  for (const [id, { from, minzoom, maxzoom }] of Object.entries(PUBLIC_SETS)) {
    const notice = noticeOf(from);
    yield [`v1/public/${id}/tiles.json`, JSON.stringify(notice)];
    for await (const place of contents.archives.get(from)!.places()) {
      const isHeld = place[0] >= minzoom && place[0] <= maxzoom;
      const tile = isHeld && (await contents.publicTile(id, ...place));
      if (tile) yield [`v1/public/${id}/${place.join('/')}.mvt`, tile];
    }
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
  yield ['cells.json', `${JSON.stringify(await countCells(contents.build), null, 2)}\n`];
  for (const stack of FONT_STACKS) {
    for (let start = 0; start <= LAST_CODE_POINT; start += RANGE_LENGTH) {
      const range = `${start}-${start + RANGE_LENGTH - 1}`;
      yield [`v1/glyphs/${stack}/${range}.pbf`, (await contents.glyphs(stack, start))!];
    }
  }
}

/** What the site's pages say of the charts. */
async function countCells({ featureFiles }: ChartBuild) {
  const cells = await readCells(readChartedFeatures(featureFiles));
  const bands = { Overview: 0, General: 0, Coastal: 0, Approach: 0, Harbor: 0 };
  for (const { name } of cells) {
    const band = scaleBandOf(name);
    if (band) bands[band] += 1;
  }
  const withoutOutline = cells.filter(({ coverage }) => coverage.length === 0).length;
  return { bands, withoutOutline };
}

/** In tiles of the last far view of the world, of 1.4 degrees each. */
const REACH = 3;

/** Where a set has tiles; near views of the world, which has millions of them, only around the charts. */
async function* placesOf({ archives }: ChartContents, set: string): AsyncGenerator<TilePlace> {
  yield* archives.get(set)!.places();
  if (set !== WORLD_SET.id) return;
  const { archiveZoom: z, maxZoom } = WORLD_SET;
  const around = new Map<number, TilePlace>();
  for await (const [zoom, x, y] of archives.get(CHART_SET.id)!.places()) {
    if (zoom > z) break;
    if (zoom < z) continue;
    for (let row = y - REACH; row <= y + REACH; row += 1) {
      for (let east = -REACH; east <= REACH; east += 1) {
        const column = (x + east + 2 ** z) % 2 ** z;
        around.set(row * 2 ** z + column, [z, column, row]);
      }
    }
  }
  for (const place of around.values()) yield* placesBelow(place, maxZoom);
}

function* placesBelow([z, x, y]: TilePlace, maxZoom: number): Generator<TilePlace> {
  for (let zoom = z + 1; zoom <= maxZoom; zoom += 1) {
    const side = 2 ** (zoom - z);
    for (let i = 0; i < side * side; i += 1) {
      yield [zoom, x * side + (i % side), y * side + Math.floor(i / side)];
    }
  }
}

const WRITTEN_AT_ONCE = 64;

/** Writes files, those with equal content as one: the open sea is the same tile ten thousand times. */
class AlikeFiles {
  readonly #first = new Map<string, string>();
  readonly #folders = new Set<string>();
  readonly #writing: Promise<void>[] = [];

  constructor(private readonly folder: string) {}

  async add(name: string, bytes: Uint8Array | string): Promise<void> {
    const written = this.#write(join(this.folder, name), bytes);
    // A full disk is told when all are waited for.
    written.catch(() => {});
    this.#writing.push(written);
    if (this.#writing.length >= WRITTEN_AT_ONCE) await this.finish();
  }

  async finish(): Promise<void> {
    await Promise.all(this.#writing.splice(0));
  }

  async #write(path: string, bytes: Uint8Array | string): Promise<void> {
    if (!this.#folders.has(dirname(path))) await mkdir(dirname(path), { recursive: true });
    this.#folders.add(dirname(path));
    const digest = createHash('sha256').update(bytes).digest('base64');
    const first = this.#first.get(digest);
    if (first && (await hasTakenName(first, path))) return;
    await writeFile(path, bytes);
    this.#first.set(digest, path);
  }
}

/** False where a file can't have one more name, and on disks that know no second one. */
const hasTakenName = (file: string, name: string): Promise<boolean> =>
  link(file, name).then(
    () => true,
    () => false,
  );

import { readFile } from 'node:fs/promises';
import { parentPort, workerData } from 'node:worker_threads';
import { worldDetail, worldGround } from '../../../basemap/natural-earth.ts';
import type { NavigationalPurpose } from '../../../src/portrayal/style/navigational-purposes.ts';
import type { ArchiveTile } from '../../../tiling/archive.ts';
import { boxOf } from '../../../tiling/boxes.ts';
import { bearsOn, type ChartPlace, heedsAids, isShared } from '../../../tiling/charts/around.ts';
import { coverageOf } from '../../../tiling/charts/coverage.ts';
import { fitTogether, prepareAlone } from '../../../tiling/charts/prepare.ts';
import { tellPieces, type WrittenOnce } from '../../../tiling/charts/written-once.ts';
import { TileCutter } from '../../../tiling/cut.ts';
import { type ChartFeature, readFeatureFile } from '../../../tiling/feature-files.ts';
import { joinTiles } from '../../../tiling/join-tiles.ts';
import { purposeOf } from '../../../tiling/purposes.ts';
import {
  blockOf,
  FAR_VIEWS,
  type TileSetPlan,
  VECTOR_SETS,
  WORLD_SET,
} from '../../../tiling/tile-sets.ts';
import { digestOf, KeptResults } from './kept-results.ts';

export interface ChartFile {
  path: string;
  digest: string;
  cells: string[];
  /** Null for a file without any chart: land, or the world around. */
  place: ChartPlace | null;
  /** A file may hold cells of several purposes; its place has the finest. */
  coarsest: NavigationalPurpose | undefined;
  /** The cells that don't tell what they cover. */
  withoutOutline: string[];
  /** Where that is kept which most charts around look at. */
  shared: string;
  /** Where that is kept which is written once for all charts. */
  pieces: string;
  /** Where that is kept which it tells of the world around. */
  world: string;
}

/** Where the tiles of a chart are kept: by set and block. */
export type KeptTiles = { set: string; block: number; name: string }[];

export type CutJob =
  | { kind: 'look'; path: string }
  | { kind: 'world' }
  /** `together` are the charts around it and itself, in the order of all files. */
  | { kind: 'chart'; chart: ChartFile; together: ChartFile[]; written: WrittenOnce }
  | { kind: 'join'; names: string[] };

const kept = new KeptResults((workerData as { keptFolder: string }).keptFolder);

parentPort?.on('message', async (job: CutJob) => parentPort?.postMessage(await done(job)));

function done(job: CutJob): Promise<unknown> {
  switch (job.kind) {
    case 'look':
      return look(job.path);
    case 'world':
      return kept.of('world', async () => cut([...worldGround(), ...worldDetail()]));
    case 'chart':
      return cutChart(job);
    case 'join':
      return job.names.length === 1
        ? kept.get(job.names[0]!)
        : kept.of(digestOf(...job.names), () => join(job.names));
  }
}

async function look(path: string): Promise<ChartFile> {
  const digest = digestOf(await readFile(path));
  const found = await kept.of(digest, async () => {
    const features = prepareAlone(await readFeatureFile(path));
    const charted = features.filter((feature) => purposeOf(feature));
    const purposes = charted.map((feature) => purposeOf(feature)!).sort();
    const finest = purposes.at(-1);
    const box = boxOf(charted.map(({ geometry }) => geometry.coordinates));
    const cells = [...new Set(features.map(({ properties }) => properties._cell_id))].filter(
      (cell) => typeof cell === 'string',
    );
    const isOf = (cell: string) => (feature: ChartFeature) => feature.properties._cell_id === cell;
    return {
      cells,
      place: finest ? { box, purpose: finest } : null,
      coarsest: purposes[0],
      withoutOutline: cells.filter((cell) => coverageOf(features.filter(isOf(cell))).length === 0),
      shared: await kept.put(charted.filter(isShared)),
      pieces: await kept.put(tellPieces(features)),
      world: await kept.put(features.filter((feature) => WORLD_SET.holds(feature.class))),
    };
  });
  return { path, digest, ...found };
}

/** Coarse charts, which many others look at one after another. */
const lastRead = new Map<string, Promise<ChartFeature[]>>();
const READ_AT_ONCE = 4;

function readCoarser({ path, digest }: ChartFile): Promise<ChartFeature[]> {
  const read = lastRead.get(digest) ?? readFeatureFile(path).then(prepareAlone);
  lastRead.delete(digest);
  lastRead.set(digest, read);
  const [longestAgo] = lastRead.keys();
  if (lastRead.size > READ_AT_ONCE) lastRead.delete(longestAgo!);
  return read;
}

function cutChart({ chart, together, written }: CutJob & { kind: 'chart' }): Promise<KeptTiles> {
  const isOwnFile = ({ path }: ChartFile) => path === chart.path;
  const digests = together.map(({ digest }) => digest);
  const onceForAll = JSON.stringify(written);
  return kept.of(digestOf(chart.digest, onceForAll, ...digests), async () => {
    const own = prepareAlone(await readFeatureFile(chart.path));
    const heedsAid = heedsAids(own);
    const charts: ChartFeature[][] = [];
    for (const file of together) {
      charts.push(isOwnFile(file) ? own : (await readHeeded(file, chart.place!)).filter(heedsAid));
    }
    // Most of what changes in a chart is no matter to those around it.
    const told = together.map((file, i) =>
      isOwnFile(file) ? file.digest : JSON.stringify(charts[i]),
    );
    return kept.of(digestOf(onceForAll, ...told), () => {
      const around = together.filter((file) => !isOwnFile(file));
      const others = new Set<unknown>(around.flatMap(({ cells }) => cells));
      const isOwn = ({ properties }: ChartFeature) => !others.has(properties._cell_id);
      return cut([...fitTogether(charts.flat(), written.repeated, isOwn), ...written.notes]);
    });
  });
}

/** What a chart has to know of another one. */
async function readHeeded(file: ChartFile, chart: ChartPlace): Promise<ChartFeature[]> {
  const isCoarser = file.coarsest! < chart.purpose;
  const features = await (isCoarser ? readCoarser(file) : kept.get<ChartFeature[]>(file.shared));
  return features.filter((feature) => bearsOn(chart, feature));
}

async function cut(features: readonly ChartFeature[]): Promise<KeptTiles> {
  const found: KeptTiles = [];
  for (const plan of VECTOR_SETS) {
    const held = features.filter((feature) => plan.holds(feature.class));
    if (held.length === 0) continue;
    for (const { block, tiles } of inBlocks(plan, new TileCutter(held, plan).all())) {
      found.push({ set: plan.id, block, name: await kept.put(tiles) });
    }
  }
  return found;
}

/** A cutter finishes one block before the next, with far views between them. */
function* inBlocks(plan: TileSetPlan, tiles: Iterable<ArchiveTile>) {
  const far: ArchiveTile[] = [];
  let near = { block: FAR_VIEWS, tiles: [] as ArchiveTile[] };
  for (const tile of tiles) {
    const block = blockOf(plan, tile.id);
    if (block === FAR_VIEWS) far.push(tile);
    else if (block === near.block) near.tiles.push(tile);
    else {
      if (near.tiles.length > 0) yield near;
      near = { block, tiles: [tile] };
    }
  }
  for (const last of [near, { block: FAR_VIEWS, tiles: far }]) {
    if (last.tiles.length > 0) yield last;
  }
}

async function join(names: readonly string[]): Promise<ArchiveTile[]> {
  const charts: ArchiveTile[][] = [];
  for (const name of names) charts.push(await kept.get(name));
  return [...joinTiles(charts)];
}

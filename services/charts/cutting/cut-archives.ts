import { once } from 'node:events';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { type ArchiveTile, writeArchive } from '../../../tiling/archive.ts';
import { overlap } from '../../../tiling/boxes.ts';
import { surroundingsOf } from '../../../tiling/charts/around.ts';
import { writeOnce, writtenBy } from '../../../tiling/charts/written-once.ts';
import type { ChartFeature } from '../../../tiling/feature-files.ts';
import { type TileSetPlan, VECTOR_SETS } from '../../../tiling/tile-sets.ts';
import { progressOf } from '../progress.ts';
import type { ChartFile, CutJob, KeptTiles } from './cut-worker.ts';
import { KeptResults } from './kept-results.ts';

export interface CutArchivesOptions {
  featureFiles: string[];
  /** Receives one archive for each vector set, named by its id. */
  folder: string;
  /** Where later builds of the same version find what hasn't changed. */
  keptFolder: string;
  metadata(set: TileSetPlan): Record<string, unknown>;
  log(line: string): void;
}

/** What is told of the charts besides their tiles. */
interface CutCharts {
  files: Pick<ChartFile, 'path' | 'cells' | 'withoutOutline'>[];
  /** What they hold of the world around, for its near views. */
  world: ChartFeature[];
}

export const archivePath = (folder: string, set: string) => join(folder, `${set}.pmtiles`);

/**
 * Cuts all vector tile sets on all cores: each chart by itself, with an eye to those around it. Where several
 * have a tile, theirs are joined.
 */
export async function cutArchives(options: CutArchivesOptions): Promise<CutCharts> {
  const { featureFiles, folder, keptFolder, metadata, log } = options;
  const count = Math.min(MOST_WORKERS, availableParallelism());
  const workers = Array.from({ length: count }, () => startWorker(keptFolder));
  try {
    const looks = featureFiles.map((path): CutJob => ({ kind: 'look', path }));
    const files = await inOrder(doJobs<ChartFile>(workers, looks));
    refuseTwice(files);
    const kept = new KeptResults(keptFolder);
    const readAll = async (names: readonly string[]) => {
      const features: ChartFeature[][] = [];
      for (const name of names) features.push(await kept.get(name));
      return features.flat();
    };
    const written = writeOnce(await readAll(files.map(({ pieces }) => pieces)));
    const cuts = files.map(
      (chart): CutJob => ({
        kind: 'chart',
        chart,
        together: files.filter((file) => isNear(chart, file)),
        written: writtenBy(chart.cells, written),
      }),
    );
    const say = progressOf('cells', log);
    let done = 0;
    const cutting = doJobs<KeptTiles>(workers, [{ kind: 'world' }, ...cuts]);
    const charts = await inOrder(cutting, (at) => {
      if (at > 0) say(++done, cuts.length);
    });
    for (const plan of VECTOR_SETS) {
      const blocks = new Map<number, string[]>();
      for (const { set, block, name } of charts.flat()) {
        if (set === plan.id) blocks.set(block, [...(blocks.get(block) ?? []), name]);
      }
      const joins = [...blocks.values()].map((names): CutJob => ({ kind: 'join', names }));
      await writeArchive(archivePath(folder, plan.id), tilesOf(doJobs(workers, joins)), {
        minZoom: 0,
        maxZoom: plan.archiveZoom,
        bounds: [-180, -85.0511, 180, 85.0511],
        metadata: metadata(plan),
      });
    }
    const told = files.flatMap(({ shared, pieces, world }) => [shared, pieces, world]);
    await kept.dropOld([...told, ...charts.flat().map(({ name }) => name)]);
    return { files, world: await readAll(files.map(({ world }) => world)) };
  } finally {
    await Promise.all(workers.map((worker) => worker.terminate()));
  }
}

/** Two editions would be drawn over each other: buoys where they are, and where they were. */
function refuseTwice(files: readonly ChartFile[]): void {
  const holders = new Map<string, string>();
  for (const { path, cells } of files) {
    for (const cell of cells) {
      const other = holders.get(cell);
      if (other) throw new Error(`${other} and ${path} both hold ${cell}. Name one of them.`);
      holders.set(cell, path);
    }
  }
}

/** Whether one of them may have a say in how the chart is drawn. */
function isNear(chart: ChartFile, other: ChartFile): boolean {
  if (!chart.place || !other.place) return chart === other;
  return overlap(surroundingsOf(chart.place, other.place.purpose), other.place.box);
}

type Done<Result> = AsyncGenerator<{ at: number; result: Result }>;

async function inOrder<Result>(
  done: Done<Result>,
  say: (at: number) => void = () => {},
): Promise<Result[]> {
  const results: Result[] = [];
  for await (const { at, result } of done) {
    results[at] = result;
    say(at);
  }
  return results;
}

async function* tilesOf(done: Done<ArchiveTile[]>): AsyncGenerator<ArchiveTile> {
  for await (const { result } of done) yield* result;
}

/** Gives each worker its next job when it is done with one; results come as they are ready. */
async function* doJobs<Result>(workers: readonly Worker[], jobs: readonly CutJob[]): Done<Result> {
  const waiting = jobs.entries();
  const running = new Map<Worker, Promise<{ worker: Worker; at: number; result: Result }>>();
  const startNext = (worker: Worker) => {
    running.delete(worker);
    const next = waiting.next();
    if (next.done) return;
    const [at, job] = next.value;
    worker.postMessage(job);
    const answer = once(worker, 'message') as Promise<[Result]>;
    const done = answer.then(([result]) => ({ worker, at, result }));
    // One that fails while results are written is told when the next is waited for.
    done.catch(() => {});
    running.set(worker, done);
  };
  workers.forEach(startNext);
  while (running.size > 0) {
    const { worker, at, result } = await Promise.race(running.values());
    startNext(worker);
    yield { at, result };
  }
}

/** Each holds a chart with those around it, in half a gigabyte. */
const MOST_WORKERS = 6;
/** Cutting makes much short-lived garbage. */
const GARBAGE_MB = 32;

function startWorker(keptFolder: string): Worker {
  const module = new URL('./cut-worker.ts', import.meta.url).href;
  return new Worker(new URL('../worker-entry.mjs', import.meta.url), {
    workerData: { module, keptFolder },
    execArgv: [],
    resourceLimits: { maxYoungGenerationSizeMb: GARBAGE_MB },
  });
}

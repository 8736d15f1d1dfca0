import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { type ArchiveTile, writeArchive } from '../../../tiling/archive.ts';
import { type TileSetPlan, VECTOR_SETS } from '../../../tiling/tile-sets.ts';
import type { CutOrder, TileBatch } from './cut-worker.ts';

/** Each holds all features in memory, so that more workers than this cost more than they save. */
const MOST_WORKERS = 4;

export interface CutArchivesOptions {
  featureFiles: string[];
  /** Receives one archive for each vector set, named by its id. */
  folder: string;
  metadata(set: TileSetPlan): Record<string, unknown>;
}

export const archivePath = (folder: string, set: string) => join(folder, `${set}.pmtiles`);

/** Cuts all vector tile sets on all cores. */
export async function cutArchives(options: CutArchivesOptions): Promise<void> {
  const workers = Math.min(MOST_WORKERS, availableParallelism());
  const orders = Array.from({ length: workers }, (_, part) => ({
    featureFiles: options.featureFiles,
    share: { part, of: workers },
  }));
  const batches = (await Promise.all(orders.map(runWorker))).flat();
  for (const plan of VECTOR_SETS) {
    const tiles = batches.filter(({ set }) => set === plan.id).flatMap(unpack);
    tiles.sort((a, b) => a.id - b.id);
    await writeArchive(archivePath(options.folder, plan.id), tiles, {
      minZoom: 0,
      maxZoom: plan.archiveZoom,
      bounds: [-180, -85.0511, 180, 85.0511],
      metadata: options.metadata(plan),
    });
  }
}

function unpack({ ids, runs, ends, bytes }: TileBatch): ArchiveTile[] {
  return Array.from(ids, (id, i) => ({
    id,
    run: runs[i]!,
    data: bytes.subarray(ends[i - 1] ?? 0, ends[i]),
  }));
}

function runWorker(order: CutOrder): Promise<TileBatch[]> {
  return new Promise((resolve, reject) => {
    const batches: TileBatch[] = [];
    const module = new URL('./cut-worker.ts', import.meta.url).href;
    const worker = new Worker(new URL('../worker-entry.mjs', import.meta.url), {
      workerData: { module, ...order },
      execArgv: [],
      // Cutting makes much short-lived garbage.
      resourceLimits: { maxYoungGenerationSizeMb: 64 },
    });
    worker.on('message', (batch: TileBatch) => batches.push(batch));
    worker.once('error', reject);
    worker.once('exit', (code) => {
      if (code === 0) resolve(batches);
      else reject(new Error(`Cutting the charts stopped with code ${code}.`));
    });
  });
}

import { once } from 'node:events';
import { copyFile, mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { availableParallelism } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { fingerprint, modulesBehind } from '../../../site-build/build-inputs.ts';
import type { ChartBuild } from '../chart-build.ts';
import { ChartContents } from '../chart-contents.ts';
import { archivePath } from '../cutting/cut-archives.ts';
import { progressOf } from '../progress.ts';
import { AlikeFiles } from './alike-files.ts';
import type { PublishWorkerData } from './publish-worker.ts';
import { servedBesides } from './served-files.ts';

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
  await dropLeftovers(folder);
  const unfinished = `${folder}.${process.pid}.part`;
  const replaced = `${folder}.${process.pid}.old`;
  try {
    await writeCharts(build, unfinished, publication);
    if (await isThere(folder)) await rename(folder, replaced);
    await rename(unfinished, folder);
  } catch (error) {
    // Back to their place, if the earlier charts have left it.
    await rename(replaced, folder).catch(() => {});
    await rm(unfinished, { recursive: true, force: true });
    throw error;
  }
  await rm(replaced, { recursive: true, force: true });
}

/** The file that tells which version of the program wrote the others. */
const VERSION = 'version';
const WORKER = 'services/charts/publishing/publish-worker.ts';

async function writeCharts(
  build: ChartBuild,
  folder: string,
  publication: Publication,
): Promise<void> {
  const { folder: before, log } = publication;
  const contents = await ChartContents.open(build);
  const counts = await Promise.all([...contents.archives.values()].map((set) => set.count()));
  const tiles = counts.reduce((sum, count) => sum + count, 0);
  log(`Writing ${tiles.toLocaleString('en-US')} tiles, and the rest.`);
  const version = fingerprint(await modulesBehind([WORKER]));
  const published = await readFile(join(before, VERSION), 'utf8').catch(() => '');
  const about = { build, folder, before, isSameVersion: published === version };
  const say = progressOf('tiles', log);
  let written = 0;
  const of = availableParallelism();
  const workers = Array.from({ length: of }, (_, at) => {
    const worker = startWorker({ ...about, share: { at, of } });
    return worker.on('message', (count: number) => {
      written += count;
      say(written, tiles);
    });
  });
  const writeBesides = async () => {
    const files = new AlikeFiles(folder, before);
    for await (const [path, bytes] of servedBesides(contents, publication)) files.add(path, bytes);
  };
  try {
    await Promise.all([writeBesides(), ...workers.map((worker) => once(worker, 'exit'))]);
  } finally {
    await Promise.all(workers.map((worker) => worker.terminate()));
    await contents.close();
  }
  await writeFile(join(folder, VERSION), version);
  await mkdir(join(folder, 'packs'));
  for (const set of contents.archives.keys()) {
    if (!contents.sets.includes(set)) continue;
    await copyFile(archivePath(build.folder, set), archivePath(join(folder, 'packs'), set));
  }
}

function startWorker(data: PublishWorkerData): Worker {
  const module = new URL('./publish-worker.ts', import.meta.url).href;
  return new Worker(new URL('../worker-entry.mjs', import.meta.url), {
    workerData: { module, ...data },
    execArgv: [],
  });
}

/** What a publication left that was stopped; another one may be at work right now. */
export async function dropLeftovers(folder: string): Promise<void> {
  for (const name of await readdir(dirname(folder))) {
    const [, pid] = /\.(\d+)\.(?:part|old)$/.exec(name) ?? [];
    if (!pid || !name.startsWith(`${basename(folder)}.`) || isRunning(Number(pid))) continue;
    await rm(join(dirname(folder), name), { recursive: true, force: true });
  }
}

/** In a container, the one that was stopped had this process's own number. */
function isRunning(pid: number): boolean {
  if (pid === process.pid) return false;
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

const isThere = (path: string): Promise<boolean> =>
  stat(path).then(
    () => true,
    () => false,
  );

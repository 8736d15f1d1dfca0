import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { mkdir, readdir, readFile, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { writeSampleCharts } from '../../sample-harbour/index.ts';
import { fingerprint, modulesBehind } from '../../site-build/build-inputs.ts';
import { parseJson } from '../../src/lib/unknown-values.ts';
import type { ChartFeature } from '../../tiling/feature-files.ts';
import { cutArchives } from './cutting/cut-archives.ts';
import { DAMAGED } from './cutting/kept-results.ts';

/** The archives of one state of the charts: the same charts and the same code give the same tag. */
export interface ChartBuild {
  folder: string;
  tag: string;
  featureFiles: string[];
  /** Whether the invented harbour is in it. */
  hasSample: boolean;
  /** The cells in the user's own files. */
  ownCells: readonly string[];
  /** Those of them that don't tell what they cover. */
  withoutOutline: readonly string[];
  /** What the charts hold of the world around, for its near views. */
  world: readonly ChartFeature[];
  /** What builds of one version have in common. */
  keptFolder: string;
}

/** What is known of a build without its charts. */
type Finished = Pick<ChartBuild, 'ownCells' | 'withoutOutline' | 'world'>;

export interface ChartBuildOptions {
  folder: string;
  /** Gzipped feature files of the user's own. */
  extraFeatureFiles: readonly string[];
  /** False leaves the invented harbour out. */
  hasSample?: boolean;
  log(line: string): void;
}

/** Builds of other charts or versions that are kept. */
const KEPT_BUILDS = 3;
const FINISHED = 'finished';
/** What the next build of the same version takes over from this one. */
const PARTS = 'parts';

/** Cuts the charts at the first start and whenever something that they are made from has changed. */
export async function ensureChartBuild(options: ChartBuildOptions): Promise<ChartBuild> {
  const { extraFeatureFiles, hasSample = true, log } = options;
  const version = fingerprint(await modulesBehind(ENTRIES));
  const tag = await tagOf(version, extraFeatureFiles, hasSample);
  const folder = join(options.folder, tag);
  const finished = join(folder, FINISHED);
  const features = join(folder, 'features');
  const keptFolder = join(options.folder, PARTS, version);
  // A full disk or a power cut leaves it empty.
  const known = parseJson(await readFile(finished, 'utf8').catch(() => '')) as Finished | null;
  if (known) {
    await utimes(folder, new Date(), new Date());
    const sample = hasSample ? (await readdir(features)).map((file) => join(features, file)) : [];
    const featureFiles = [...sample, ...extraFeatureFiles];
    return { folder, tag, featureFiles, hasSample, keptFolder, ...known };
  }
  log(`${hasSample ? 'Drawing and cutting' : 'Cutting'} the charts, once; this takes a moment.`);
  for (const path of [folder, keptFolder]) await mkdir(path, { recursive: true });
  const sample = hasSample ? await writeSampleCharts(features) : [];
  const featureFiles = [...sample, ...extraFeatureFiles];
  const cut = () =>
    cutArchives({
      featureFiles,
      folder,
      keptFolder,
      metadata: ({ id }) => ({ name: id, format: 'pbf', 'zavo:build_tag': tag }),
      log,
    });
  const { files, world } = await cut().catch(async (error: Error) => {
    if (error.message !== DAMAGED) throw error;
    await rm(keptFolder, { recursive: true, force: true });
    return cut();
  });
  const own = files.filter(({ path }) => extraFeatureFiles.includes(path));
  const told: Finished = {
    ownCells: own.flatMap(({ cells }) => cells).sort(),
    withoutOutline: own.flatMap(({ withoutOutline }) => withoutOutline),
    world,
  };
  await writeFile(finished, JSON.stringify(told));
  await dropOldBuilds(options.folder);
  await dropOldBuilds(join(options.folder, PARTS));
  return { folder, tag, featureFiles, hasSample, keptFolder, ...told };
}

/** Where the charts, and what is drawn for them, begin: workers are modules of their own. */
const ENTRIES = [
  'services/charts/chart-build.ts',
  'services/charts/cutting/cut-worker.ts',
  'services/charts/draw-worker.ts',
];

async function tagOf(
  version: string,
  extraFeatureFiles: readonly string[],
  hasSample: boolean,
): Promise<string> {
  const hash = createHash('sha256').update(`${version} ${hasSample}`);
  for (const file of extraFeatureFiles) {
    try {
      for await (const part of createReadStream(file)) hash.update(part as Buffer);
    } catch (error) {
      throw new Error(`The chart file ${file} can't be read: ${(error as Error).message}`);
    }
  }
  return hash.digest('hex').slice(0, 12);
}

async function dropOldBuilds(folder: string): Promise<void> {
  const names = (await readdir(folder)).filter((name) => name !== PARTS);
  const builds = await Promise.all(
    names.map(async (name) => {
      const path = join(folder, name);
      return { path, used: (await stat(path)).mtimeMs };
    }),
  );
  builds.sort((a, b) => b.used - a.used);
  for (const { path } of builds.slice(KEPT_BUILDS)) await rm(path, { recursive: true });
}

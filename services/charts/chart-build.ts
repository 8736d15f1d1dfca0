import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { access, mkdir, readdir, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { writeSampleCharts } from '../../sample-harbour/index.ts';
import { fingerprint, modulesBehind } from '../../site-build/build-inputs.ts';
import { readFeatureFile } from '../../tiling/feature-files.ts';
import { cutArchives } from './cutting/cut-archives.ts';

/** The archives of one state of the charts: the same charts and the same code give the same tag. */
export interface ChartBuild {
  folder: string;
  tag: string;
  featureFiles: string[];
}

/** Builds of other charts or versions that are kept. */
const KEPT_BUILDS = 3;
const FINISHED = 'finished';

/** Cuts the charts at the first start and whenever something that they are made from has changed. */
export async function ensureChartBuild(options: {
  folder: string;
  extraFeatureFiles: readonly string[];
  log(line: string): void;
}): Promise<ChartBuild> {
  const tag = await tagOf(options.extraFeatureFiles);
  const folder = join(options.folder, tag);
  const finished = join(folder, FINISHED);
  const features = join(folder, 'features');
  try {
    await access(finished);
    await utimes(folder, new Date(), new Date());
    const sample = (await readdir(features)).map((file) => join(features, file));
    return { folder, tag, featureFiles: [...sample, ...options.extraFeatureFiles] };
  } catch {
    // Reports a wrong file before the sample is drawn.
    for (const file of options.extraFeatureFiles) await readFeatureFile(file);
    options.log('Drawing and cutting the charts, once; this takes a moment.');
  }
  await mkdir(folder, { recursive: true });
  const sample = await writeSampleCharts(features);
  const featureFiles = [...sample, ...options.extraFeatureFiles];
  await cutArchives({
    featureFiles,
    folder,
    metadata: ({ id }) => ({ name: id, format: 'pbf', 'zavo:build_tag': tag }),
  });
  await writeFile(finished, '');
  await dropOldBuilds(options.folder);
  return { folder, tag, featureFiles };
}

/** Where the charts, and what is drawn for them, begin: workers are modules of their own. */
const ENTRIES = [
  'services/charts/chart-build.ts',
  'services/charts/cutting/cut-worker.ts',
  'services/charts/draw-worker.ts',
];

async function tagOf(extraFeatureFiles: readonly string[]): Promise<string> {
  const hash = createHash('sha256').update(fingerprint(await modulesBehind(ENTRIES)));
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
  const builds = await Promise.all(
    (await readdir(folder)).map(async (name) => {
      const path = join(folder, name);
      return { path, used: (await stat(path)).mtimeMs };
    }),
  );
  builds.sort((a, b) => b.used - a.used);
  for (const { path } of builds.slice(KEPT_BUILDS)) await rm(path, { recursive: true });
}

/*
 * Measures processor time and memory for building and publishing 10, 40 and 160 copies of a
 * harbour cell, and then for moving one buoy. Features are written as gzipped lines of JSON into a
 * temporary folder, and `publish` takes these through the chart build and the publishing. The runs
 * share their output folders, so their order matters: the coast goes first, unmeasured, and the
 * buoy run comes last, on top of the largest set.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { CELLS } from '../sample-harbour/cells.ts';
import { drawSampleCharts } from '../sample-harbour/index.ts';
import { ensureChartBuild } from '../services/charts/chart-build.ts';
import { publishCharts } from '../services/charts/publishing/publish.ts';
import type { ChartFeature } from '../tiling/feature-files.ts';
import type { Figure } from './measure.ts';

const [COAST, HARBOUR] = ['ZV3WX10M', 'ZV5WX21M'].map(
  (wanted) => CELLS.find(({ name }) => name === wanted)!,
) as [(typeof CELLS)[number], (typeof CELLS)[number]];
const COUNTS = [10, 40, 160];
/**
 * Columns in the grid of copies: 160 of them fill 12 rows and 4 places of the next.
 */
const SIDE = 13;

/** What it costs to publish the charts of a coast: copies of one harbour side by side under a coast chart. */
export default async function measureCharts(): Promise<Figure[]> {
  const folder = await mkdtemp(join(tmpdir(), 'bench-charts-'));
  const sample = drawSampleCharts().files();
  const write = async (name: string, features: readonly ChartFeature[]) => {
    const path = join(folder, `${name}.ndjson.gz`);
    await writeFile(path, gzipSync(features.map((each) => JSON.stringify(each)).join('\n')));
    return path;
  };
  const publish = async (extraFeatureFiles: readonly string[]) => {
    const log = () => {};
    const charts = { folder: join(folder, 'charts'), extraFeatureFiles, hasSample: false, log };
    const build = await ensureChartBuild(charts);
    await publishCharts(build, { folder: join(folder, 'published'), address: '', log });
  };
  try {
    const harbour = sample.get(HARBOUR.name)!;
    const coast = await write(COAST.name, sample.get(COAST.name)!);
    // The world and the letters are drawn once for all.
    await publish([coast]);
    const figures: Figure[] = [];
    let files: string[] = [];
    for (const count of COUNTS) {
      // The list starts anew for each count and is written before the timing begins. After the
      // loop it still holds the 160 cells, which the buoy run publishes again.
      files = [coast];
      for (let i = 0; i < count; i += 1) files.push(await write(...copyOf(harbour, count, i)));
      const { seconds, megabytes } = await cost(() => publish(files));
      figures.push(
        { name: `One of ${count} cells`, value: seconds / count, unit: 's of a processor' },
        { name: `Memory for ${count} cells`, value: megabytes, unit: 'MB' },
      );
    }
    // The same arguments give the same name and features as the first of the 160 copies, so
    // `write` replaces that one file and leaves the others alone.
    const [name, features] = copyOf(harbour, COUNTS.at(-1)!, 0);
    const isBuoy = (feature: ChartFeature) => feature.class === 'BOYLAT';
    const moved = features.find(isBuoy)!;
    // The buoy is taken out by identity and put back at the end, 0.001 further east; its
    // neighbours stay as they were.
    await write(name, [...features.filter((each) => each !== moved), shifted(moved, 0.001, 0)]);
    const { seconds } = await cost(() => publish(files));
    figures.push({ name: 'A buoy moved in one cell', value: seconds, unit: 's of a processor' });
    return figures;
  } finally {
    await rm(folder, { recursive: true });
  }
}

/** Named so that no count finds what was cut for another one. */
function copyOf(
  features: readonly ChartFeature[],
  count: number,
  i: number,
): [name: string, features: ChartFeature[]] {
  // Count 10 and copy 3 give `ZV510N3`.
  const name = `ZV5${count}N${i}`;
  // Copy 0 lands with its south-west corner on that of the coast cell. Copy 14 is one column east
  // and one row north of it.
  const east = COAST.west - HARBOUR.west + (i % SIDE) * (HARBOUR.east - HARBOUR.west);
  const north =
    COAST.south - HARBOUR.south + Math.floor(i / SIDE) * (HARBOUR.north - HARBOUR.south);
  const copies = features.map((feature) => {
    // `_cell_id` must follow the new name, or the copies would keep the id of the harbour they
    // were made from.
    const { properties, ...copy } = shifted(feature, east, north);
    return { ...copy, properties: { ...properties, _cell_id: name } };
  });
  return [name, copies];
}

type Nested = readonly (number | Nested)[];

function shifted(feature: ChartFeature, east: number, north: number): ChartFeature {
  // Goes down through the nested lists until one begins with a number, which is a position: [1, 2]
  // moved by 3 and 4 becomes [4, 6]. New lists are built, so the sample stays unchanged for the
  // next copy.
  const shift = (part: Nested): Nested =>
    typeof part[0] === 'number'
      ? [part[0] + east, (part[1] as number) + north]
      : part.map((inner) => shift(inner as Nested));
  const coordinates = shift(feature.geometry.coordinates);
  return { ...feature, geometry: { ...feature.geometry, coordinates } as ChartFeature['geometry'] };
}

/** Of the whole process: its workers count, and what else the computer does doesn't. */
async function cost(run: () => Promise<void>): Promise<{ seconds: number; megabytes: number }> {
  let peak = 0;
  // Memory is sampled ten times a second, and the highest sample is the figure.
  const look = setInterval(() => {
    peak = Math.max(peak, process.memoryUsage.rss());
  }, 100);
  const before = process.cpuUsage();
  await run();
  // Given the earlier reading, Node returns the difference in microseconds: 3,000,000 of user and
  // 1,000,000 of system time make 4 seconds.
  const { user, system } = process.cpuUsage(before);
  clearInterval(look);
  return { seconds: (user + system) / 1e6, megabytes: peak / 1e6 };
}

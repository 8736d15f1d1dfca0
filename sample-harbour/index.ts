/*
 * Draws the whole harbour into one Atlas in memory, then packs each of its files as gzipped lines
 * of JSON and writes them to a folder. Drawing is synchronous and complete before the first write
 * starts. The chart steps share the atlas and add to it in turn, and the land comes last because
 * it reads what they charted.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import { chartAids } from './aids.ts';
import { Atlas, type SampleFeature } from './atlas.ts';
import { CELLS } from './cells.ts';
import { chartCoverage, chartDepths, surveyCell } from './depths.ts';
import { chartHazards } from './hazards.ts';
import { chartInlandWaterway } from './inland.ts';
import { drawLand } from './land.ts';
import { chartLimits } from './limits.ts';
import { chartNames } from './names.ts';
import { chartPort } from './port.ts';
import { chartSea } from './sea.ts';
import { chartSoundings } from './soundings.ts';

export { QUAY_HEIGHT, sampleHeight } from './terrain.ts';

/**
 * Writes the charts of an invented harbour, a gzipped feature file for each cell, and answers their
 * paths. Sample data: nothing of it is for navigation. The same version writes the same bytes.
 */
export async function writeSampleCharts(folder: string): Promise<string[]> {
  // With recursive set, a folder that already exists is no error.
  await mkdir(folder, { recursive: true });
  const writes = [...drawSampleCharts().files()].map(async ([name, features]) => {
    const path = join(folder, `${name}.ndjson.gz`);
    await writeFile(path, await pack(features));
    return path;
  });
  // Paths come back in the order of files(), whichever write ends first. One failure rejects the
  // whole call, but files already written stay.
  return Promise.all(writes);
}

export function drawSampleCharts(): Atlas {
  const atlas = new Atlas();
  for (const cell of CELLS) {
    // One survey serves both depths and soundings, so the two agree within a cell.
    const ground = surveyCell(cell);
    chartCoverage(atlas, cell);
    chartDepths(atlas, ground);
    chartSoundings(atlas, ground);
  }
  chartAids(atlas);
  chartHazards(atlas);
  chartSea(atlas);
  chartLimits(atlas);
  chartPort(atlas);
  chartInlandWaterway(atlas);
  chartNames(atlas);
  // Must follow the loop above: the land's shores are copied from the LNDARE and COALNE features
  // of the cells.
  drawLand(atlas);
  return atlas;
}

function pack(features: readonly SampleFeature[]): Promise<Buffer> {
  // Each feature ends with a newline, the last too. Keys set to undefined vanish in
  // JSON.stringify.
  return promisify(gzip)(features.map((feature) => `${JSON.stringify(feature)}\n`).join(''));
}

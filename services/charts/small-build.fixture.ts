/*
 * Cuts a handful of features into one archive for each vector set and writes the same features to
 * a gzipped file, then describes both as a build that the chart service can open.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { writeArchive } from '../../tiling/archive.ts';
import { TileCutter } from '../../tiling/cut.ts';
import type { ChartFeature } from '../../tiling/feature-files.ts';
import { VECTOR_SETS, WORLD_SET } from '../../tiling/tile-sets.ts';
import type { ChartBuild } from './chart-build.ts';
import { archivePath } from './cutting/cut-archives.ts';

/** The archives of a few features, in a folder of the test's own. */
export async function cutSmallBuild(
  folder: string,
  features: readonly ChartFeature[],
): Promise<ChartBuild> {
  for (const plan of VECTOR_SETS) {
    // A set that holds none of the features still gets its archive.
    const held = features.filter((feature) => plan.holds(feature.class));
    // Tiles are handed to the archive in ascending order of id.
    const tiles = [...new TileCutter(held, plan).all()].sort((a, b) => a.id - b.id);
    await writeArchive(archivePath(folder, plan.id), tiles, {
      minZoom: 0,
      maxZoom: plan.archiveZoom,
      bounds: [-180, -85, 180, 85],
      metadata: {},
    });
  }
  const file = join(folder, 'features.ndjson.gz');
  // One JSON object on each line.
  await writeFile(file, gzipSync(features.map((feature) => JSON.stringify(feature)).join('\n')));
  // Tests compare against the tag "first".
  return {
    ...{ folder, tag: 'first', featureFiles: [file], hasSample: true },
    ...{ ownCells: [], withoutOutline: [], keptFolder: join(folder, 'kept') },
    world: features.filter((feature) => WORLD_SET.holds(feature.class)),
  };
}

import { worldDetail, worldGround } from '../../../basemap/natural-earth.ts';
import { prepareCharts } from '../../../tiling/charts/prepare.ts';
import { type ChartFeature, readFeatureFile } from '../../../tiling/feature-files.ts';
import { WORLD_SET } from '../../../tiling/tile-sets.ts';

/** The charts of the given files, ready to be drawn, and the world around them. */
export async function readAllFeatures(featureFiles: readonly string[]): Promise<ChartFeature[]> {
  return [...worldGround(), ...worldDetail(), ...prepareCharts(await readFiles(featureFiles))];
}

export async function readWorldFeatures(featureFiles: readonly string[]): Promise<ChartFeature[]> {
  const charted = (await readFiles(featureFiles)).filter((feature) =>
    WORLD_SET.holds(feature.class),
  );
  return [...worldGround(), ...worldDetail(), ...charted];
}

async function readFiles(featureFiles: readonly string[]): Promise<ChartFeature[]> {
  return (await Promise.all(featureFiles.map(readFeatureFile))).flat();
}

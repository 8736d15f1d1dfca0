import { worldDetail, worldGround } from '../../../basemap/natural-earth.ts';
import { type ChartFeature, readFeatureFile } from '../../../tiling/feature-files.ts';
import { markLoneCells } from '../../../tiling/lone-cells.ts';

/** The charts of the given files and the world around them. */
export async function readAllFeatures(featureFiles: readonly string[]): Promise<ChartFeature[]> {
  const charted = await Promise.all(featureFiles.map(readFeatureFile));
  return [...worldGround(), ...worldDetail(), ...markLoneCells(charted.flat())];
}

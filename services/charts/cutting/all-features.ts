import { worldDetail, worldGround } from '../../../basemap/natural-earth.ts';
import { type ChartFeature, readFeatureFile } from '../../../tiling/feature-files.ts';
import { WORLD_SET } from '../../../tiling/tile-sets.ts';

export async function readWorldFeatures(featureFiles: readonly string[]): Promise<ChartFeature[]> {
  const features = [...worldGround(), ...worldDetail()];
  for (const file of featureFiles) {
    const held = (await readFeatureFile(file)).filter((feature) => WORLD_SET.holds(feature.class));
    features.push(...held);
  }
  return features;
}

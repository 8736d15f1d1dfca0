import type { LayerSpecification } from 'maplibre-gl';
import { opaqueSplitOf } from '../../../portrayal/expressions/depth-area-fill.ts';
import { metadataOf } from '../../../portrayal/language/feature-layer.ts';
import {
  NAVIGATIONAL_PURPOSES,
  type NavigationalPurpose,
} from '../../../portrayal/style/navigational-purposes.ts';

/**
 * For each purpose, the lowest layer that can show where cells of it cover the ground whole: their
 * areas of water and land leave no gap.
 */
export function lowestShownLayers(
  layers: readonly LayerSpecification[],
): ReadonlyMap<NavigationalPurpose, string> {
  const areas = layers.flatMap((layer) => {
    const metadata = metadataOf(layer);
    const isUnderLand = metadata['zavo:role'] === 'under-land' && opaqueSplitOf(layer) === null;
    const { 's52:objectClass': objectClass, 'zavo:purpose': purpose } = metadata;
    return isUnderLand ? [{ id: layer.id, objectClass, purpose }] : [];
  });
  return new Map(
    NAVIGATIONAL_PURPOSES.flatMap((purpose) => {
      const own = areas.filter((area) => area.purpose === purpose);
      const isWhole = ['DEPARE', 'LNDARE'].every((name) =>
        own.some(({ objectClass }) => objectClass === name),
      );
      return isWhole ? [[purpose, own[0]!.id]] : [];
    }),
  );
}

import type { LayerSpecification } from 'maplibre-gl';
import {
  NAVIGATIONAL_PURPOSES,
  type NavigationalPurpose,
} from '../../../portrayal/style/navigational-purposes.ts';

const AREA_UNDER_LAND = /^zavo-([a-z]+)-under-zerevore-b(\d)$/;

/**
 * For each purpose, the lowest layer that can show where cells of it cover the ground whole: their
 * areas of water and land leave no gap.
 */
export function lowestShownLayers(
  layers: readonly LayerSpecification[],
): ReadonlyMap<NavigationalPurpose, string> {
  const areas = layers.flatMap(({ id }) => {
    const [, area, purpose] = AREA_UNDER_LAND.exec(id) ?? [];
    return area ? [{ id, area, purpose }] : [];
  });
  return new Map(
    NAVIGATIONAL_PURPOSES.flatMap((purpose) => {
      const own = areas.filter((area) => area.purpose === purpose);
      const isWhole = ['depare', 'lndare'].every((name) => own.some(({ area }) => area === name));
      return isWhole ? [[purpose, own[0]!.id]] : [];
    }),
  );
}

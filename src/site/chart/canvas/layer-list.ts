import type { LayerSpecification } from 'maplibre-gl';
import { splitOpaqueDepthAreas } from '../../portrayal/expressions/depth-area-fill.ts';
import { objectClassOf } from '../../portrayal/language/feature-layer.ts';

const LAND_LAYER_PREFIX = 'zerevore-';
const UNDER_LAND_FILL = /^s52-(LNDARE|DEPARE|DRGARE|UNSARE|LAKARE)-fill-band(\d)$/;

/**
 * A style's layers as the map holds them. Under the land tiles the charted areas go by other names,
 * because there they stand elsewhere in the order, and the map keeps both.
 */
export function prepareLayerList(layers: readonly LayerSpecification[]): LayerSpecification[] {
  const hasLand = layers.some(({ id }) => id.startsWith(LAND_LAYER_PREFIX));
  const named = hasLand ? layers.map((layer) => ({ ...layer, id: underLandId(layer.id) })) : layers;
  return splitOpaqueDepthAreas(named);
}

function underLandId(id: string): string {
  const [, objectClass, band] = UNDER_LAND_FILL.exec(id) ?? [];
  return objectClass ? `zavo-${objectClass.toLowerCase()}-under-zerevore-b${band}` : id;
}

const GROUND_CLASSES = ['DEPARE', 'DRGARE', 'UNSARE', 'LNDARE', 'LAKARE'];

/** What colours the chart before anything is drawn on it: water by its depth, and land. */
export function isGround(layer: LayerSpecification): boolean {
  if (layer.layout?.visibility === 'none') return false;
  if (layer.type !== 'fill') return layer.type === 'background';
  const objectClass = objectClassOf(layer);
  return objectClass === undefined || GROUND_CLASSES.includes(objectClass);
}

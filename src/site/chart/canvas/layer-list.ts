import type { ExpressionFilterSpecification, LayerSpecification } from 'maplibre-gl';
import {
  appendFilterConditions,
  splitOpaqueDepthAreas,
} from '../../portrayal/expressions/depth-area-fill.ts';
import { objectClassOf } from '../../portrayal/language/feature-layer.ts';
import { UNDOMINATED_FILTER } from '../../portrayal/style/purpose-filters.ts';

const LAND_LAYER_PREFIX = 'zerevore-';
const UNDER_LAND_FILL = /^s52-(LNDARE|DEPARE|DRGARE|UNSARE|LAKARE)-fill-band(\d)$/;

/**
 * A style's layers as the map holds them. Under the land tiles the charted areas go by other names,
 * because there they stand elsewhere in the order, and the map keeps both.
 */
export function prepareLayerList(layers: readonly LayerSpecification[]): LayerSpecification[] {
  const ids = new Set(layers.map(({ id }) => id));
  const hasLand = layers.some(({ id }) => id.startsWith(LAND_LAYER_PREFIX));
  const stacked = hasLand
    ? layers.map((layer) => underLand(layer, ids.has(`${layer.id}-overpair`)))
    : layers;
  return splitOpaqueDepthAreas(joinFadeRings(stacked));
}

/** What is drawn again over the land tiles needs no drawing under them. */
function underLand(layer: LayerSpecification, isRepainted: boolean): LayerSpecification {
  const [, objectClass, band] = UNDER_LAND_FILL.exec(layer.id) ?? [];
  if (!objectClass || layer.type !== 'fill') return layer;
  const named = { ...layer, id: `zavo-${objectClass.toLowerCase()}-under-zerevore-b${band}` };
  if (!isRepainted) return named;
  if (objectClass === 'LNDARE') {
    return { ...named, layout: { ...layer.layout, visibility: 'none' } };
  }
  const filter = layer.filter as ExpressionFilterSpecification | undefined;
  return { ...named, filter: appendFilterConditions(filter, [['!', UNDOMINATED_FILTER]]) };
}

const FADE_RING = /^zerevore-fade-\d+$/;

/** The coast's fade as one soft line in place of rings side by side, which cost as much as a chart. */
function joinFadeRings(layers: readonly LayerSpecification[]): LayerSpecification[] {
  const rings = layers.flatMap((layer) =>
    layer.type === 'line' && FADE_RING.test(layer.id) ? [layer] : [],
  );
  const [inner] = rings;
  const opacity = inner?.paint?.['line-opacity'];
  const ringPx = rings.at(-1)?.paint?.['line-width'];
  if (!inner || typeof opacity !== 'number' || typeof ringPx !== 'number') return [...layers];
  const reachPx = rings.length * ringPx;
  const joined: LayerSpecification = {
    ...inner,
    paint: {
      ...inner.paint,
      'line-width': 2 * reachPx,
      'line-blur': reachPx,
      // The rings have the opacity at their middle.
      'line-opacity': opacity / (1 - 0.5 / rings.length),
    },
  };
  return layers.flatMap((layer) => {
    if (layer === inner) return [joined];
    return FADE_RING.test(layer.id) ? [] : [layer];
  });
}

const GROUND_CLASSES = ['DEPARE', 'DRGARE', 'UNSARE', 'LNDARE', 'LAKARE'];

/** What colours the chart before anything is drawn on it: water by its depth, and land. */
export function isGround(layer: LayerSpecification): boolean {
  if (layer.layout?.visibility === 'none') return false;
  if (layer.type !== 'fill') return layer.type === 'background';
  const objectClass = objectClassOf(layer);
  return objectClass === undefined || GROUND_CLASSES.includes(objectClass);
}

import type { ExpressionFilterSpecification, LayerSpecification } from 'maplibre-gl';
import {
  appendFilterConditions,
  splitOpaqueDepthAreas,
} from '../../../portrayal/expressions/depth-area-fill.ts';
import { objectClassOf } from '../../../portrayal/language/feature-layer.ts';
import { UNDOMINATED_FILTER } from '../../../portrayal/style/purpose-filters.ts';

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

const FADE_RING_PREFIX = 'zerevore-fade-';
/** Wider ones overlap themselves visibly where the coast bends. */
const RINGS_IN_ONE = 4;

/**
 * The coast fades out in thin rings, which cost as much as half a chart. A few soft ones, each fading
 * into the next, look the same.
 */
function joinFadeRings(layers: readonly LayerSpecification[]): LayerSpecification[] {
  const rings = layers.flatMap((layer) =>
    layer.type === 'line' && layer.id.startsWith(FADE_RING_PREFIX) ? [layer] : [],
  );
  const widthPx = RINGS_IN_ONE * Number(rings.at(-1)?.paint?.['line-width']);
  const opacityOf = (ring: number) => Number(rings[ring]?.paint?.['line-opacity']);
  const joined = new Map(
    rings.flatMap((ring, index): [string, LayerSpecification][] => {
      if (index % RINGS_IN_ONE !== 0) return [];
      const paint = {
        ...ring.paint,
        // The innermost is a single line, which reaches to both sides.
        'line-width': index === 0 ? 2 * widthPx : widthPx,
        'line-blur': widthPx,
        // As it is at the inner edge, where the softened ring is strongest.
        'line-opacity': 1.5 * opacityOf(index) - 0.5 * opacityOf(index + 1),
      };
      return [[ring.id, { ...ring, paint }]];
    }),
  );
  return layers.flatMap((layer) =>
    layer.id.startsWith(FADE_RING_PREFIX) ? (joined.get(layer.id) ?? []) : [layer],
  );
}

const GROUND_CLASSES = ['DEPARE', 'DRGARE', 'UNSARE', 'LNDARE', 'LAKARE'];

/** What colours the chart before anything is drawn on it: water by its depth, and land. */
export function isGround(layer: LayerSpecification): boolean {
  if (layer.layout?.visibility === 'none') return false;
  if (layer.type !== 'fill') return layer.type === 'background';
  const objectClass = objectClassOf(layer);
  return objectClass === undefined || GROUND_CLASSES.includes(objectClass);
}

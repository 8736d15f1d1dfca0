import type {
  ExpressionFilterSpecification,
  LayerSpecification,
  LineLayerSpecification,
} from 'maplibre-gl';
import {
  appendFilterConditions,
  splitOpaqueDepthAreas,
} from '../../../portrayal/expressions/depth-area-fill.ts';
import { metadataOf, objectClassOf } from '../../../portrayal/language/feature-layer.ts';
import { isRepaint } from '../../../portrayal/style/land-water-order.ts';
import { UNDOMINATED_FILTER } from '../../../portrayal/style/purpose-filters.ts';

/**
 * A style's layers as the map holds them. Under the land tiles the charted areas go by other names,
 * because there they stand elsewhere in the order, and the map keeps both.
 */
export function prepareLayerList(layers: readonly LayerSpecification[]): LayerSpecification[] {
  const repainted = new Set(layers.filter(isRepaint).map(areaOf));
  const hasLand = layers.some((layer) => metadataOf(layer)['zavo:part'] === 'land');
  const stacked = hasLand
    ? layers.map((layer) => underLand(layer, repainted.has(areaOf(layer))))
    : layers;
  return splitOpaqueDepthAreas(joinFadeRings(stacked));
}

/** Charted areas of one class and purpose. */
function areaOf(layer: LayerSpecification): string {
  const { 's52:objectClass': objectClass, 'zavo:purpose': purpose } = metadataOf(layer);
  return `${layer.type} ${objectClass} ${purpose}`;
}

/** What is drawn again over the land tiles needs no drawing under them. */
function underLand(layer: LayerSpecification, isRepainted: boolean): LayerSpecification {
  const metadata = metadataOf(layer);
  const { 's52:objectClass': objectClass = '', 'zavo:purpose': purpose } = metadata;
  const isArea = metadata['zavo:part'] === 'main' && GROUND_CLASSES.includes(objectClass);
  if (layer.type !== 'fill' || !isArea || !purpose || isRepaint(layer)) return layer;
  const named = {
    ...layer,
    id: `zavo-${objectClass.toLowerCase()}-under-zerevore-b${purpose}`,
    metadata: { ...metadata, 'zavo:role': 'under-land' },
  };
  if (!isRepainted) return named;
  if (objectClass === 'LNDARE') {
    return { ...named, layout: { ...layer.layout, visibility: 'none' } };
  }
  const filter = layer.filter as ExpressionFilterSpecification | undefined;
  return { ...named, filter: appendFilterConditions(filter, [['!', UNDOMINATED_FILTER]]) };
}

const isFadeRing = (layer: LayerSpecification): layer is LineLayerSpecification =>
  layer.type === 'line' && metadataOf(layer)['zavo:part'] === 'coast-fade';
/** Wider ones overlap themselves visibly where the coast bends. */
const RINGS_IN_ONE = 4;

/**
 * The coast fades out in thin rings, which cost as much as half a chart. A few soft ones, each fading
 * into the next, look the same.
 */
function joinFadeRings(layers: readonly LayerSpecification[]): LayerSpecification[] {
  const rings = layers.filter(isFadeRing);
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
  return layers.flatMap((layer) => (isFadeRing(layer) ? (joined.get(layer.id) ?? []) : [layer]));
}

const GROUND_CLASSES = ['DEPARE', 'DRGARE', 'UNSARE', 'LNDARE', 'LAKARE'];

/** What colours the chart before anything is drawn on it: water by its depth, and land. */
export function isGround(layer: LayerSpecification): boolean {
  if (layer.layout?.visibility === 'none') return false;
  if (layer.type !== 'fill') return layer.type === 'background';
  const objectClass = objectClassOf(layer);
  return objectClass === undefined || GROUND_CLASSES.includes(objectClass);
}

import type {
  ExpressionFilterSpecification,
  ExpressionSpecification,
  FillLayerSpecification,
  LayerSpecification,
} from 'maplibre-gl';
import type { ColourTableName } from '../../../portrayal/catalogue/colour-tables.ts';
import {
  appendFilterConditions,
  opaqueSplitOf,
} from '../../../portrayal/expressions/depth-area-fill.ts';
import { attributeNumber } from '../../../portrayal/language/attributes.ts';
import { metadataOf, objectClassOf } from '../../../portrayal/language/feature-layer.ts';
import { isRepaint } from '../../../portrayal/style/land-water-order.ts';

/** The boat's safety depth in metres, and whether the user wants to see it on the chart. */
export interface SafetyWash {
  enabled: boolean;
  basis: { meters: number } | null;
}

export const SAFETY_WASH_COLOURS: Readonly<Record<ColourTableName, string>> = {
  DAY: '#F73BB2',
  DUSK: '#FF5C33',
  NIGHT: '#FF6B4D',
  EINK_COLOR: '#C800C8',
  EINK_MONO: '#000000',
  EINK_NIGHT: '#ffffff',
};
export const SAFETY_WASH_OPACITY = 0.4;

/** Null when there is nothing to tint, or no depth to hold the chart against. */
export function tintedBelowM({ enabled, basis }: SafetyWash): number | null {
  return enabled && basis && Number.isFinite(basis.meters) ? basis.meters : null;
}

/**
 * Tints what is shallower than the given depth, right above the fill of each charted area; without a
 * depth the layers are there, and hidden.
 */
export function insertSafetyWash(
  layers: readonly LayerSpecification[],
  metres: number | null,
  table: ColourTableName,
): LayerSpecification[] {
  const result: LayerSpecification[] = [];
  let pending: { fill: string; wash: LayerSpecification } | null = null;
  for (const layer of layers) {
    if (pending && opaqueSplitOf(layer) !== pending.fill) {
      result.push(pending.wash);
      pending = null;
    }
    result.push(layer);
    const wash = buildSafetyWash(layer, metres, table);
    if (wash) pending = { fill: layer.id, wash };
  }
  if (pending) result.push(pending.wash);
  return result;
}

export function buildSafetyWash(
  fill: LayerSpecification,
  metres: number | null,
  table: ColourTableName,
): FillLayerSpecification | null {
  const id = washId(fill);
  const leastDepth = LEAST_DEPTHS[objectClassOf(fill) ?? ''];
  if (id === null || !leastDepth || fill.type !== 'fill' || !fill['source-layer']) return null;
  return {
    id,
    type: 'fill',
    source: fill.source,
    'source-layer': fill['source-layer'],
    ...(fill.minzoom !== undefined && { minzoom: fill.minzoom }),
    ...(fill.maxzoom !== undefined && { maxzoom: fill.maxzoom }),
    filter: appendFilterConditions(fill.filter as ExpressionFilterSpecification | undefined, [
      ['<', leastDepth, metres ?? 0],
    ]),
    layout: { visibility: metres === null ? 'none' : 'visible' },
    paint: {
      'fill-color': SAFETY_WASH_COLOURS[table],
      'fill-opacity': SAFETY_WASH_OPACITY,
      'fill-antialias': false,
    },
  };
}

/** Null for what is no area. */
function washId(fill: LayerSpecification): string | null {
  const metadata = metadataOf(fill);
  const { 's52:objectClass': name = '', 'zavo:purpose': purpose, 'zavo:role': role } = metadata;
  const isArea = metadata['zavo:part'] === 'main' || metadata['s52:role'] === 'polygon';
  if (!isArea || !purpose || opaqueSplitOf(fill) !== null) return null;
  if (role === 'under-land') return `zavo-safety-wash-${name}-under-zerevore-b${purpose}`;
  const { 'zavo:coveredBy': coveredBy } = metadata;
  const repaint = isRepaint(fill) ? '-overpair' : '';
  return `zavo-safety-wash-${name}-b${purpose}${repaint}${coveredBy ? `-domBy${coveredBy}` : ''}`;
}

/** An area of unknown depth counts as shallow, unless the chart calls it harmless. */
const depthOver = (category: string, harmless: number): ExpressionSpecification => [
  'case',
  ['==', attributeNumber(category, 0), harmless],
  attributeNumber('VALSOU', 999),
  attributeNumber('VALSOU', -1),
];

/** How deep an area is. Foul ground is shoaler than the water around it. */
const LEAST_DEPTHS: Readonly<Record<string, ExpressionSpecification>> = {
  DEPARE: attributeNumber('DRVAL1', -1),
  DRGARE: attributeNumber('DRVAL1', -1),
  OBSTRN: depthOver('CATOBS', 7),
  WRECKS: depthOver('CATWRK', 1),
};

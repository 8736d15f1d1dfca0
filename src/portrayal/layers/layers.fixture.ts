import {
  featureFilter,
  type LayerSpecification,
  type SourceSpecification,
  validateStyleMin,
} from '@maplibre/maplibre-gl-style-spec';
import { evaluate } from '../language/evaluate.fixture.ts';

type Properties = Record<string, unknown>;

/** Whether the renderer draws a feature in a layer at a zoom. */
export function draws(layer: LayerSpecification, properties: Properties, zoom = 12): boolean {
  const { minzoom = 0, maxzoom = 24 } = layer;
  if (zoom < minzoom || zoom >= maxzoom) return false;
  if (layer.type === 'background') return true;
  const { filter } = featureFilter(layer.filter, 'test');
  return filter({ zoom }, { type: 1, properties });
}

/** What a layout or paint property is for a feature. */
export function propertyOf(
  layer: LayerSpecification | undefined,
  name: string,
  properties: Properties = {},
  zoom = 12,
): unknown {
  const parts: Properties = { ...layer?.layout, ...layer?.paint };
  const value = parts[name];
  return Array.isArray(value) && typeof value[0] === 'string'
    ? evaluate(value, properties, { zoom })
    : value;
}

/** What the validator of the style language finds wrong with layers, whose sources are made up. */
export function layerFaults(layers: readonly LayerSpecification[]): string[] {
  const sources: Record<string, SourceSpecification> = {};
  for (const layer of layers) {
    if (layer.type === 'background') continue;
    const type = layer.type === 'hillshade' ? 'raster-dem' : 'vector';
    sources[layer.source] = { type, tiles: [] };
  }
  const errors = validateStyleMin({
    version: 8,
    glyphs: 'https://example.org/{fontstack}/{range}.pbf',
    sources,
    layers: [...layers],
  });
  return errors.map(({ message }) => message);
}

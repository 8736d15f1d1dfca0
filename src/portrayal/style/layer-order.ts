import type { LayerSpecification } from '@maplibre/maplibre-gl-style-spec';

const UNDERLAY_LAYER_TYPES: ReadonlySet<string> = new Set([
  'background',
  'fill',
  'line',
  'raster',
  'hillshade',
  'color-relief',
]);

/** Moves the named layers to the end, in the order of the names. */
export function raiseLayers(
  layers: readonly LayerSpecification[],
  ids: readonly string[],
): LayerSpecification[] {
  const raised = ids.flatMap((id) => layers.find((layer) => layer.id === id) ?? []);
  return [...layers.filter(({ id }) => !ids.includes(id)), ...raised];
}

/** Symbols and circles over areas and lines, each in their former order. */
export function orderLayersByType(layers: readonly LayerSpecification[]): LayerSpecification[] {
  const isUnderlay = ({ type }: LayerSpecification) => UNDERLAY_LAYER_TYPES.has(type);
  return [...layers.filter(isUnderlay), ...layers.filter((layer) => !isUnderlay(layer))];
}

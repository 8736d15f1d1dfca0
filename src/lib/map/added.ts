/*
 * Adds layers and sources by the unchecked way first, and turns to the renderer's own method only
 * when that way reports no success.
 */
import type { LayerSpecification, Map as RendererMap, SourceSpecification } from 'maplibre-gl';
import { addLayerUnchecked, addSourceUnchecked } from './speed/added-layers.ts';

export function addLayer(map: RendererMap, layer: LayerSpecification): void {
  if (!addLayerUnchecked(map, layer)) map.addLayer(layer);
}

export function addSource(map: RendererMap, id: string, source: SourceSpecification): void {
  if (!addSourceUnchecked(map, id, source)) map.addSource(id, source);
}

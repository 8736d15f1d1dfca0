import type { LayerSpecification, Map as RendererMap, SourceSpecification } from 'maplibre-gl';
import { call } from '../members.ts';
import {
  filterOf,
  isRendererLayer,
  setSharedFilter,
  shareExpressions,
  withoutFilter,
} from './shared-expressions.ts';
import { isSpeedOn } from './speed-switch.ts';
import { addWaitingLayer, learnToWait } from './waiting-layers.ts';

/**
 * Adds a layer without holding it against the style language, for which the renderer writes out the
 * whole style; false when this renderer can't.
 */
export function addLayerUnchecked(map: RendererMap, layer: LayerSpecification): boolean {
  const { style } = map;
  if (!isSpeedOn()) return false;
  if (typeof style?.addLayer !== 'function' || !('_update' in map)) return false;
  const isWaiting = addWaitingLayer(style, layer);
  if (!isWaiting) style.addLayer(withoutFilter(layer), undefined, { validate: false });
  // The map has something new to draw.
  call(map, '_update', true);
  const added: unknown = isWaiting ? null : style.getLayer(layer.id);
  if (!isRendererLayer(added)) return true;
  shareExpressions(added, LEFT_TO_WORKER);
  setSharedFilter(added, filterOf(layer));
  learnToWait(added);
  return true;
}

/** Which symbols and words are drawn is decided where tiles are laid out. */
const LEFT_TO_WORKER = ['icon-image', 'text-field'];

/** The same for a source; false when this renderer can't. */
export function addSourceUnchecked(
  map: RendererMap,
  id: string,
  source: SourceSpecification,
): boolean {
  const { style } = map;
  if (!isSpeedOn() || typeof style?.addSource !== 'function' || !('_update' in map)) return false;
  style.addSource(id, source, { validate: false });
  call(map, '_update', true);
  return true;
}

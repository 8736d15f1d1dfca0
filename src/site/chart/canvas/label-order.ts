import type { LayerSpecification, Map as RendererMap } from 'maplibre-gl';
import { hasText, isZoomSplitExempt } from '../../portrayal/style/symbol-scale-groups.ts';

const SOUNDINGS_LABEL = 's52-SOUNDG-label';

/**
 * Labels that give way to soundings stand below them, the others above, and styles differ in which
 * are which. Moves the labels that stand on the wrong side; answers how many.
 */
export function restoreZoomSplitLabelOrder(
  map: Pick<RendererMap, 'getLayersOrder' | 'moveLayer'>,
  newLayers: readonly LayerSpecification[],
): number {
  const order = new Map(map.getLayersOrder().map((id, index) => [id, index]));
  const anchorAt = newLayers.findIndex(
    (layer) => hasText(layer) && layer.id.startsWith(SOUNDINGS_LABEL),
  );
  const anchor = order.get(newLayers[anchorAt]?.id ?? '');
  if (anchor === undefined) return 0;
  const misplaced = newLayers.flatMap((layer, index) => {
    const held = order.get(layer.id);
    const isCandidate =
      held !== undefined &&
      hasText(layer) &&
      !layer.id.startsWith(SOUNDINGS_LABEL) &&
      !isZoomSplitExempt(layer, false);
    return isCandidate && held > anchor !== index > anchorAt ? [index] : [];
  });
  for (const index of misplaced.toReversed()) {
    const next = newLayers.slice(index + 1).find(({ id }) => order.has(id));
    map.moveLayer(newLayers[index]!.id, next?.id);
  }
  return misplaced.length;
}

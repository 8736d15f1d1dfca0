import type { LayerSpecification, Map as RendererMap } from 'maplibre-gl';
import { isSameData } from '../same-data.ts';
import { addLayerUnchecked } from './speed/added-layers.ts';
import { filterOf } from './speed/shared-expressions.ts';
import { changeWaitingLayer } from './speed/waiting-layers.ts';

/**
 * A map keeps one set of layers for its whole life and moves between styles by changing, hiding and
 * showing them: an added layer would make the renderer place every symbol anew.
 */

const MIN_ZOOM = 0;
const MAX_ZOOM = 24;

/** What the map was last given for each layer. */
export type AppliedSpecs = ReadonlyMap<string, LayerSpecification>;

export interface LayerUpdate {
  layer: LayerSpecification;
  prev: LayerSpecification | null;
}

export interface LayerReconcilePlan {
  hideIds: string[];
  showIds: string[];
  updates: LayerUpdate[];
  unchangedCount: number;
  /** Layers that the map doesn't hold. */
  missingIds: string[];
}

/** All layers of all lists; each new one stands before the one that follows it in its own list. */
export function mergeLayerLists(
  lists: readonly (readonly LayerSpecification[])[],
): LayerSpecification[] {
  const [first = [], ...others] = lists;
  let union = [...first];
  for (const list of others) {
    const held = new Set(union.map(({ id }) => id));
    // From the end, so that the layer that follows is always known already.
    const before = new Map<string | null, LayerSpecification[]>();
    let next: string | null = null;
    for (const layer of list.toReversed()) {
      if (held.has(layer.id)) next = layer.id;
      else before.set(next, [layer, ...(before.get(next) ?? [])]);
    }
    union = union.flatMap((layer) => [...(before.get(layer.id) ?? []), layer]);
    union.push(...(before.get(null) ?? []));
  }
  return union;
}

export function hiddenLayerSpec(layer: LayerSpecification): LayerSpecification {
  const hidden = {
    ...layer,
    minzoom: MAX_ZOOM,
    maxzoom: MAX_ZOOM,
    layout: { ...layer.layout, visibility: 'none' },
  };
  return hidden as LayerSpecification;
}

export function planLayerReconcile(
  newLayers: readonly LayerSpecification[],
  residentIds: Iterable<string>,
  applied: AppliedSpecs,
  hidden: ReadonlySet<string>,
): LayerReconcilePlan {
  const wanted = new Set(newLayers.map(({ id }) => id));
  const plan: LayerReconcilePlan = {
    hideIds: [...residentIds].filter((id) => !wanted.has(id) && !hidden.has(id)),
    showIds: [],
    updates: [],
    unchangedCount: 0,
    missingIds: [],
  };
  for (const layer of newLayers) {
    const previous = applied.get(layer.id);
    if (previous === undefined) {
      plan.missingIds.push(layer.id);
      continue;
    }
    if (isSameData(layer, previous)) plan.unchangedCount += 1;
    else plan.updates.push({ layer, prev: previous });
    if (hidden.has(layer.id)) plan.showIds.push(layer.id);
  }
  return plan;
}

/** Gives a layer the filter, zooms and properties in which two specs differ. */
export function updateLayerInPlace(
  map: RendererMap,
  layer: LayerSpecification,
  prev: LayerSpecification | null,
): void {
  const { id } = layer;
  if (changeWaitingLayer(map.style, layer)) return;
  const filter = filterOf(layer);
  if (!isSameData(filter, prev ? filterOf(prev) : undefined))
    map.setFilter(id, filter ?? null, UNCHECKED);
  const [min, max] = zoomsOf(layer);
  const [prevMin, prevMax] = prev ? zoomsOf(prev) : [MIN_ZOOM, MAX_ZOOM];
  if (min !== prevMin || max !== prevMax) map.setLayerZoomRange(id, min, max);
  for (const [name, value] of changedProperties(layer.paint, prev?.paint)) {
    map.setPaintProperty(id, name as PaintName, value as never, UNCHECKED);
  }
  for (const [name, value] of changedProperties(layer.layout, prev?.layout)) {
    if (name !== 'visibility')
      map.setLayoutProperty(id, name as LayoutName, value as never, UNCHECKED);
  }
  if (visibilityOf(layer) !== (prev && visibilityOf(prev))) {
    map.setLayoutProperty(id, 'visibility', visibilityOf(layer));
  }
}

export function showResidentLayer(map: RendererMap, layer: LayerSpecification): void {
  map.setLayerZoomRange(layer.id, ...zoomsOf(layer));
  map.setLayoutProperty(layer.id, 'visibility', visibilityOf(layer));
}

export function hideResidentLayer(map: RendererMap, id: string): void {
  map.setLayoutProperty(id, 'visibility', 'none');
  map.setLayerZoomRange(id, MAX_ZOOM, MAX_ZOOM);
}

let hasWarnedOfSlowAdds = false;

/** Adds layers on top, in their order; one that fails doesn't hold up the others. */
export function addLayerBatch(
  map: RendererMap,
  layers: readonly LayerSpecification[],
): { added: number; failed: string[]; fellBack: boolean } {
  const failed: string[] = [];
  let fellBack = false;
  for (const layer of layers) {
    try {
      if (!fellBack && addLayerUnchecked(map, layer)) continue;
      fellBack = true;
      map.addLayer(layer);
    } catch (error) {
      failed.push(layer.id);
      console.error(`[map] layer ${layer.id} could not be added`, error);
    }
  }
  if (fellBack && !hasWarnedOfSlowAdds) {
    hasWarnedOfSlowAdds = true;
    console.warn(
      '[map] the style-level add is not available: layers are added one validated call at a time, which is quadratic in the layer count',
    );
  }
  return { added: layers.length - failed.length, failed, fellBack };
}

type PaintName = Parameters<RendererMap['setPaintProperty']>[1];
type LayoutName = Parameters<RendererMap['setLayoutProperty']>[1];

/** What the style builder makes is held against the style language by its own tests. */
const UNCHECKED = { validate: false } as const;

const zoomsOf = ({ minzoom = MIN_ZOOM, maxzoom = MAX_ZOOM }: LayerSpecification) =>
  [minzoom, maxzoom] as const;

const visibilityOf = ({ layout }: LayerSpecification) => layout?.visibility ?? 'visible';

function changedProperties(next: object = {}, previous: object = {}): [string, unknown][] {
  const names = new Set([...Object.keys(next), ...Object.keys(previous)]);
  return [...names]
    .filter((name) => !isSameData(Reflect.get(next, name), Reflect.get(previous, name)))
    .map((name) => [name, Reflect.get(next, name)]);
}

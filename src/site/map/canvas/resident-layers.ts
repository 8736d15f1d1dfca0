import type { LayerSpecification, Map as RendererMap } from 'maplibre-gl';
import { restoreLayerOrder } from '../../../lib/map/layer-order.ts';
import {
  addLayerBatch,
  hiddenLayerSpec,
  hideResidentLayer,
  planLayerReconcile,
  showResidentLayer,
  updateLayerInPlace,
} from '../../../lib/map/layer-reconcile.ts';
import { objectClassOf } from '../../../portrayal/language/feature-layer.ts';

/** The layers of the chart on the map, and what each was last told. */
export class ResidentLayers {
  readonly #map: RendererMap;
  readonly #applied = new Map<string, LayerSpecification>();
  readonly #hidden = new Set<string>();

  readonly #union: readonly LayerSpecification[];

  /** The map gets all layers that any configuration needs; those outside `inForce` stay hidden. */
  constructor(
    map: RendererMap,
    union: readonly LayerSpecification[],
    inForce: readonly LayerSpecification[],
  ) {
    this.#map = map;
    const shown = new Map(inForce.map((layer) => [layer.id, layer]));
    this.#union = union.map((layer) => {
      const current = shown.get(layer.id);
      this.#applied.set(layer.id, current ?? layer);
      if (!current) this.#hidden.add(layer.id);
      return current ?? hiddenLayerSpec(layer);
    });
  }

  /** Puts the layers that pass on the map, each in its place. */
  add(passes: (layer: LayerSpecification) => boolean = () => true): void {
    const map = this.#map;
    addLayerBatch(
      map,
      this.#union.filter((layer) => passes(layer) && !map.getLayer(layer.id)),
    );
    restoreLayerOrder(
      map,
      this.#union.map(({ id }) => id),
    );
  }

  /** The layers of an object class as the map was last given them, those out of sight too. */
  ofClass(objectClass: string): LayerSpecification[] {
    return [...this.#applied.values()].filter((layer) => objectClassOf(layer) === objectClass);
  }

  /** Makes the map show exactly these layers; answers what it had to touch. */
  reconcile(layers: readonly LayerSpecification[]) {
    const map = this.#map;
    const start = performance.now();
    const plan = planLayerReconcile(layers, this.#applied.keys(), this.#applied, this.#hidden);
    const planMs = performance.now() - start;
    const specs = new Map(layers.map((layer) => [layer.id, layer]));
    for (const id of plan.hideIds) this.#hidden.add(id);
    for (const id of plan.showIds) this.#hidden.delete(id);
    for (const { layer, prev } of plan.updates) {
      try {
        updateLayerInPlace(map, layer, prev);
      } catch (error) {
        console.warn('[ChartCanvas] in-place update failed', layer.id, error);
      }
      this.#applied.set(layer.id, layer);
    }
    for (const id of plan.showIds) showResidentLayer(map, specs.get(id)!);
    for (const id of this.#hidden) hideResidentLayer(map, id);
    if (plan.missingIds.length > 0) this.#addMissing(plan.missingIds, layers);
    restoreLayerOrder(map, [...specs.keys()]);
    return {
      planMs,
      hidden: plan.hideIds.length,
      updatedInPlace: plan.updates.length,
      shown: plan.showIds.length + plan.missingIds.length,
      unchanged: plan.unchangedCount,
      resident: this.#applied.size,
    };
  }

  #addMissing(ids: readonly string[], layers: readonly LayerSpecification[]): void {
    console.warn(
      '[ChartCanvas] layer ids outside the resident union — adding them (this forces a full symbol placement)',
      ids,
    );
    const missing = layers.filter(({ id }) => ids.includes(id));
    addLayerBatch(this.#map, missing);
    for (const layer of missing) this.#applied.set(layer.id, layer);
  }
}

/*
 * Imitates in memory how a map changes its layers and sources. Adding, moving and removing layers
 * work on one shared array, which is also handed out live, while a separate set holds the hidden
 * ids, so hiding a layer keeps its place. `seen` reads both at each call.
 */
import type { LayerSpecification, Map as RendererMap } from 'maplibre-gl';

/** The layers and sources of a map, with the operations that change them; by name or with what they are. */
export function layeredMap(layers: (string | { id: string; metadata: object })[]) {
  const order = layers.map((layer) => (typeof layer === 'string' ? layer : layer.id));
  const metadata = new Map(
    layers.flatMap((layer): [string, object][] =>
      typeof layer === 'string' ? [] : [[layer.id, layer.metadata]],
    ),
  );
  const hidden = new Set<string>();
  const sources = new Map<string, { data: unknown; setData(data: unknown): void }>();
  const insert = (id: string, before?: string) =>
    void order.splice(before ? order.indexOf(before) : order.length, 0, id);
  const addLayer = ({ id }: LayerSpecification, before?: string) => insert(id, before);
  const getLayer = (id: string) =>
    order.includes(id) ? { id, metadata: metadata.get(id) } : undefined;
  const map = {
    style: { addLayer, getLayer } as object | null,
    addLayer,
    // `addLayerUnchecked` in renderer-internals.ts looks for this name before it uses the
    // `addLayer` of the style.
    _update: () => undefined,
    getLayer,
    getLayersOrder: () => [...order],
    removeLayer: (id: string) => void order.splice(order.indexOf(id), 1),
    moveLayer(id: string, before?: string) {
      // Removal comes first because it drops the first match: with c already inserted before a in
      // a, b, c, it would take out the new c and undo the move.
      map.removeLayer(id);
      insert(id, before);
    },
    setLayerZoomRange: () => undefined,
    // The property name is ignored: any value but 'none' shows the layer.
    setLayoutProperty: (id: string, _: string, value: string) =>
      value === 'none' ? hidden.add(id) : hidden.delete(id),
    setPaintProperty: () => undefined,
    setFilter: () => undefined,
    addSource(id: string, { data }: { data: unknown }) {
      sources.set(id, {
        data,
        setData(next) {
          this.data = next;
        },
      });
    },
    getSource: (id: string) => sources.get(id),
    removeSource: (id: string) => sources.delete(id),
  };
  const seen = () => order.filter((id) => !hidden.has(id)).join(' ');
  return { map: map as unknown as RendererMap, order, seen, sources };
}

/*
 * Checks two things about layer order against a small imitation of the map: how ResidentLayers
 * adds and reconciles sets of layers, and where placeSectorOverlays puts its overlays. The
 * imitation keeps one array of ids, bottom layer first, and a set of hidden ids. Both tests change
 * the map through the class or function under test, then compare that array or its visible part.
 */
import type { LayerSpecification, Map as RendererMap } from 'maplibre-gl';
import { expect, it, vi } from 'vitest';
import { placeSectorOverlays } from './light-overlay-order.ts';
import { ResidentLayers } from './resident-layers.ts';

/** The layers of a map, with the operations that change them. */
function layeredMap(ids: string[]) {
  const order = [...ids];
  const hidden = new Set<string>();
  const insert = (id: string, before?: string) =>
    void order.splice(before ? order.indexOf(before) : order.length, 0, id);
  const addLayer = ({ id }: LayerSpecification, before?: string) => insert(id, before);
  // Both ways of adding a layer, on the map and on its style, end in the same function, so the
  // order comes out right whichever is used.
  const map = {
    style: { addLayer },
    addLayer,
    getLayer: (id: string) => order.find((held) => held === id),
    getLayersOrder: () => [...order],
    moveLayer(id: string, before?: string) {
      // Taken out first, so that the place of `before` is looked up in the list as it is without
      // the moved layer.
      order.splice(order.indexOf(id), 1);
      insert(id, before);
    },
    setLayerZoomRange: () => undefined,
    setLayoutProperty: (id: string, _: string, value: string) =>
      value === 'none' ? hidden.add(id) : hidden.delete(id),
  };
  // Compares only what is visible: a layer that was merely hidden still stands in `order` but is
  // left out here.
  const seen = () => order.filter((id) => !hidden.has(id)).join(' ');
  return { map: map as unknown as RendererMap, order, seen };
}

const list = (ids: string): LayerSpecification[] =>
  ids.split(' ').map((id) => ({
    id,
    type: 'symbol',
    source: 'chart',
  }));

it('goes from one set of layers to another without losing their order', () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const { map, order, seen } = layeredMap(['boot']);
  const layers = new ResidentLayers(map, list('a b c d'), list('a c'));
  // The layer c goes in before the others; the second call must still put a and b below it and d
  // above.
  layers.add(({ id }) => id === 'c');
  layers.add();
  expect(order.join(' ')).toBe('boot a b c d');
  layers.reconcile(list('b new d'));
  expect(seen()).toBe('boot b new d');
  // Two demands at once: a and c come back into view, and c now belongs below a.
  layers.reconcile(list('c a b'));
  expect(seen()).toBe('boot c a b');
  expect(console.warn).toHaveBeenCalledOnce();
});

it('keeps what is drawn over lights right below their symbols', () => {
  const overlays = ['zavo-sector-fill', 'zavo-sector-lamp-core', 'zavo-sector-labels'];
  const { map, order } = layeredMap([...overlays, 's52-A', 's52-LIGHTS-symbol', 's52-A-label']);
  placeSectorOverlays(map);
  expect(order).toEqual(['s52-A', ...overlays, 's52-LIGHTS-symbol', 's52-A-label']);
  placeSectorOverlays(map);
  // One chart layer and three overlays lie below the lights, hence index 4; placing them a second
  // time must not shift anything.
  expect(order.indexOf('s52-LIGHTS-symbol')).toBe(4);
});

import type { LayerSpecification } from 'maplibre-gl';
import { expect, it, vi } from 'vitest';
import { layeredMap } from '../../../lib/map/layered-map.fixture.ts';
import { ResidentLayers } from './resident-layers.ts';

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
  layers.add(({ id }) => id === 'c');
  layers.add();
  expect(order.join(' ')).toBe('boot a b c d');
  layers.reconcile(list('b new d'));
  expect(seen()).toBe('boot b new d');
  layers.reconcile(list('c a b'));
  expect(seen()).toBe('boot c a b');
  expect(console.warn).toHaveBeenCalledOnce();
});

/*
 * Checks the order that `restoreLayerOrder` leaves behind and the number of moves it reports, on a
 * map that is just a list of one-letter ids.
 */
import { expect, it } from 'vitest';
import { restoreLayerOrder } from './layer-order.ts';

it.each([
  { order: 'abcd', wanted: 'abcd', result: 'abcd', moved: 0 },
  { order: 'abcd', wanted: 'bcda', result: 'bcda', moved: 1 },
  { order: 'abcd', wanted: 'dcba', result: 'dcba', moved: 3 },
  // Other layers, written as digits, keep their place among their neighbours.
  { order: '1ab2c3', wanted: 'cab', result: '1cab23', moved: 1 },
  { order: 'b1a2', wanted: 'axb', result: 'ab12', moved: 1 },
  { order: '12', wanted: 'ab', result: '12', moved: 0 },
])('brings $order into the order $wanted: $result', ({ order, wanted, result, moved }) => {
  const held = [...order];
  const map = {
    getLayersOrder: () => [...held],
    moveLayer(id: string, before?: string) {
      held.splice(held.indexOf(id), 1);
      // The id is already taken out, so `before` is looked up in the shortened list; without it
      // the layer goes last, as when a leaves abcd for bcda.
      held.splice(before ? held.indexOf(before) : held.length, 0, id);
    },
  };
  expect(restoreLayerOrder(map as never, [...wanted])).toBe(moved);
  expect(held.join('')).toBe(result);
});

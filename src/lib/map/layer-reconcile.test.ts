/*
 * Checks how layer lists are merged, how a plan is drawn up and how a changed layer is applied,
 * without a real renderer. Specs come from one small builder with single-letter ids, so whole
 * lists can be written and compared as strings. Merging and planning work on plain data; the last
 * case records calls instead.
 */
import type { LayerSpecification, Map as RendererMap } from 'maplibre-gl';
import { expect, it } from 'vitest';
import { mergeLayerLists, planLayerReconcile, updateLayerInPlace } from './layer-reconcile.ts';

const line = (id: string, paint: object = {}, rest: object = {}): LayerSpecification =>
  ({ id, type: 'line', source: 's', 'source-layer': 'l', paint, ...rest }) as LayerSpecification;
const ids = (layers: readonly LayerSpecification[]) => layers.map(({ id }) => id).join('');

// A new layer goes before the next known one of its own list: z and x of 'zxa' land before a,
// while x and y of 'bxy' have none after them and go last.
it.each([
  { lists: ['abc', 'axbyc'], union: 'axbyc' },
  { lists: ['abc', 'bxy'], union: 'abcxy' },
  { lists: ['abc', 'cab', 'zxa'], union: 'zxabc' },
  { lists: ['ad', 'abd', 'abcd'], union: 'abcd' },
])('merges $lists into $union', ({ lists, union }) => {
  expect(ids(mergeLayerLists(lists.map((list) => [...list].map((id) => line(id)))))).toBe(union);
});

it('keeps the layer of the first list that has it', () => {
  const [layer] = mergeLayerLists([[line('a', { 'line-width': 1 })], [line('a')]]);
  expect(layer?.paint).toEqual({ 'line-width': 1 });
});

it('hides, shows and changes layers until the map shows the new style, and then nothing', () => {
  const applied = new Map([line('a'), line('b'), line('c')].map((layer) => [layer.id, layer]));
  const next = [line('b', { 'line-width': 2 }), line('c'), line('d')];
  const plan = planLayerReconcile(next, applied.keys(), applied, new Set(['b']));
  expect(plan).toMatchObject({
    hideIds: ['a'],
    showIds: ['b'],
    updates: [{ layer: next[0], prev: line('b') }],
    unchangedCount: 1,
    missingIds: ['d'],
  });
  // Clones are equal but not identical, so the second plan has to compare contents.
  for (const layer of next) applied.set(layer.id, structuredClone(layer));
  expect(planLayerReconcile(next, applied.keys(), applied, new Set(['a']))).toEqual({
    hideIds: [],
    showIds: [],
    updates: [],
    unchangedCount: 3,
    missingIds: [],
  });
});

it('touches only what differs', () => {
  const calls: unknown[][] = [];
  const map = new Proxy({} as RendererMap, {
    // Every property read gives a recorder; keeping three arguments leaves the validation options
    // out of the comparison.
    get:
      (_, name) =>
      (...args: unknown[]) =>
        calls.push([name, ...args.slice(0, 3)]),
  });
  const before = line('a', { 'line-width': 1, 'line-blur': 1 }, { minzoom: 4 });
  const after = line(
    'a',
    { 'line-width': 1, 'line-color': 'red' },
    { layout: { visibility: 'none' } },
  );
  updateLayerInPlace(map, after, before);
  // Without minzoom 4 the range returns to 0 to 24, and the dropped line-blur is cleared with
  // undefined.
  expect(calls).toEqual([
    ['setLayerZoomRange', 'a', 0, 24],
    ['setPaintProperty', 'a', 'line-color', 'red'],
    ['setPaintProperty', 'a', 'line-blur', undefined],
    ['setLayoutProperty', 'a', 'visibility', 'none'],
  ]);
});

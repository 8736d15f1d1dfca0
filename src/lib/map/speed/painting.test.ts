/*
 * Checks planFrame against a made-up style with three tile sources and two tiles at zoom 1. Each
 * plan builds its style afresh from one layer table, marks the given chart tiles as covered from
 * "fine" upwards, and yields the layer order and the per-tile answers that the tests compare.
 */
import { expect, it } from 'vitest';
import { type TilePlace, tileName } from '../tile-place.ts';
import { planFrame } from './painting.ts';

/**
 * Key order is paint order, so heights run from sea at 0 through fine at 3 to town at 6.
 */
const LAYERS: Record<string, { type: string; source?: string; hidden?: boolean }> = {
  sea: { type: 'background' },
  coarse: { type: 'fill', source: 'chart' },
  shade: { type: 'hillshade', source: 'relief' },
  fine: { type: 'fill', source: 'chart' },
  empty: { type: 'line', source: 'chart' },
  off: { type: 'line', source: 'chart', hidden: true },
  town: { type: 'symbol', source: 'land' },
};
const WEST: TilePlace = { z: 1, x: 0, y: 0 };
const EAST: TilePlace = { z: 1, x: 1, y: 0 };

/**
 * Buckets must be new on each call: planFrame remembers covered ones between plans, which would
 * spoil the reloading case.
 */
const manager = (layers: string[], state = 'loaded') => {
  const held = new Map(
    [WEST, EAST].map((canonical) => [
      tileName(canonical),
      {
        tileID: { key: tileName(canonical), canonical },
        buckets: Object.fromEntries(layers.map((id) => [id, {}])),
        state,
      },
    ]),
  );
  const keys = () => [...held.keys()];
  return { getIds: keys, getRenderableIds: keys, getTileByID: (key: string) => held.get(key)! };
};

function plan(covered: TilePlace[], state?: string) {
  const style = {
    _order: Object.keys(LAYERS),
    _layers: Object.fromEntries(
      Object.entries(LAYERS).map(([id, { hidden = false, ...layer }]) => [
        id,
        { ...layer, isHidden: () => hidden, isTileClipped: () => true },
      ]),
    ),
    tileManagers: {
      chart: manager(['coarse', 'fine', 'off'], state),
      land: manager(['town']),
      relief: manager([]),
    },
  };
  // Compares by identity, so only the WEST and EAST objects themselves match.
  const lowestLayer = (place: TilePlace) => (covered.includes(place) ? 'fine' : null);
  return planFrame(style, 1, { sourceId: 'chart', lowestLayer });
}

it('passes over layers that are hidden or have nothing in any tile', () => {
  expect(plan([]).order).toEqual(['sea', 'coarse', 'shade', 'fine', 'town']);
});

it('leaves out what is covered, tile by tile, and the ground once all tiles are', () => {
  const half = plan([WEST]);
  expect(half.order).toContain('sea');
  expect([WEST, EAST].map((place) => half.isCovered('coarse', place))).toEqual([true, false]);
  expect(half.isCovered('fine', WEST)).toBe(false);
  // The lowest floor is now 3, which drops sea (0) and coarse (1); shade (2) stays because
  // hillshades aren't judged by buckets.
  expect(plan([WEST, EAST]).order).toEqual(['shade', 'fine', 'town']);
  // A tile that is being laid out anew may lack what covers it.
  expect(plan([WEST, EAST], 'reloading').order).toContain('coarse');
});

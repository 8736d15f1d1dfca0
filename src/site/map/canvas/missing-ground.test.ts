/*
 * Checks which chart tiles end up veiled after a sequence of load states. A fixed set of one tile
 * and its four quarters is played through in steps of one second, with the waits of each step
 * handed to the next. Only the last step's result is compared, so a case shows how earlier states
 * carry over.
 */
import { expect, it } from 'vitest';
import type { InViewTile, TileState } from '../../../lib/map/renderer-questions.ts';
import { tileName } from '../../../lib/map/tile-place.ts';
import { missingPlaces, waitsFor } from './missing-ground.ts';

/**
 * The identity objects are made once and shared by every step, because waits are keyed by object
 * and not by name.
 */
const tiles = ['3/1/1', '4/2/2', '4/3/2', '4/2/3', '4/3/3'].map((key): InViewTile => {
  const [z, x, y] = key.split('/').map(Number) as [number, number, number];
  return { identity: { key }, key, place: { z, x, y }, state: 'loaded' };
});

/** Shows tiles in one state after the other, a second each; answers what is veiled in the end. */
function veiled(...steps: Record<string, TileState>[]): string[] {
  let waits: ReturnType<typeof waitsFor> = new Map();
  let shown: InViewTile[] = [];
  for (const [second, states] of steps.entries()) {
    // A tile that a step does not name is out of view then, and its wait is dropped.
    shown = tiles.flatMap((tile) => {
      const state = states[tile.key!];
      return state ? [{ ...tile, state }] : [];
    });
    waits = waitsFor(shown, waits, second * 1000);
  }
  // The time is that of the last step: four steps of loading make a wait of 3000 ms, still under
  // the limit of 4000, and five reach it.
  return missingPlaces(shown, waits, (steps.length - 1) * 1000).map(tileName);
}

const parent = '3/1/1';
/**
 * Three of the four quarters of 3/1/1; whether the ground is covered hangs on 4/3/3.
 */
const parts = { '4/2/2': 'loaded', '4/3/2': 'loaded', '4/2/3': 'loaded' } as const;

it.each([
  { what: 'a tile that failed', steps: [{ [parent]: 'errored' }], veil: [parent] },
  {
    what: 'a failed tile that is asked for again',
    steps: [{ [parent]: 'errored' }, { [parent]: 'expired' }],
    veil: [parent],
  },
  {
    what: 'one that came then',
    steps: [{ [parent]: 'errored' }, { [parent]: 'loaded' }],
    veil: [],
  },
  {
    what: 'a tile that was there and is fetched anew',
    steps: [{ [parent]: 'loaded' }, { [parent]: 'expired' }],
    veil: [],
  },
  { what: 'a tile on its way', steps: Array(4).fill({ [parent]: 'loading' }), veil: [] },
  { what: 'a tile long on its way', steps: Array(5).fill({ [parent]: 'loading' }), veil: [parent] },
  {
    what: 'a tile under finer ones',
    steps: [{ [parent]: 'errored', ...parts, '4/3/3': 'loaded' }],
    veil: [],
  },
  {
    what: 'a tile under three finer ones',
    steps: [{ [parent]: 'errored', ...parts, '4/3/3': 'loading' }],
    veil: [parent],
  },
  {
    what: 'a tile and the finer ones that are missing, too, once',
    steps: [{ [parent]: 'errored', '4/2/2': 'errored', '4/3/3': 'errored' }],
    veil: [parent],
  },
] satisfies { what: string; steps: Record<string, TileState>[]; veil: string[] }[])(
  'veils what is not there: $what',
  ({ steps, veil }) => {
    expect(veiled(...steps)).toEqual(veil);
  },
);

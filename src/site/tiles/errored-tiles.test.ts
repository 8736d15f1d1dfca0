import { expect, it, vi } from 'vitest';
import {
  erroredTilesOf,
  refreshErroredTiles,
  type TrackedMap,
  trackErroredTiles,
} from './errored-tiles.ts';

type Place = [z: number, x: number, y: number];

/** As much of the renderer's map as the record looks at; tiles in view by "source z/x/y". */
function mapOf(states: Record<string, string>) {
  const listeners = new Set<(event: object) => void>();
  const manager = (source: string) => ({
    getIds: () => [],
    getTileByID: (key: string) => {
      const state = states[`${source} ${key}`];
      return state && { state };
    },
  });
  const map = {
    style: { tileManagers: { enc: manager('enc'), land: manager('land') } },
    on: (_type: string, listener: () => void) => listeners.add(listener),
    off: (_type: string, listener: () => void) => listeners.delete(listener),
    refreshTiles: vi.fn(),
  };
  const fail = (sourceId: string, [z, x, y]: Place, name = 'Error', status = 500) => {
    const error = Object.assign(new Error('no'), { name, status });
    const tile = { tileID: { key: `${z}/${x}/${y}`, canonical: { x, y, z } } };
    for (const listener of listeners) listener({ sourceId, error, tile });
  };
  return { map: map as unknown as TrackedMap, refresh: map.refreshTiles, fail, listeners };
}

it('asks once more for the tiles that are still failed', () => {
  const states = { 'enc 1/0/0': 'errored', 'enc 1/0/1': 'loaded', 'land 2/0/0': 'errored' };
  const { map, refresh, fail, listeners } = mapOf(states);
  const refused = vi.fn();
  const detach = trackErroredTiles(map, refused);
  for (const place of [
    [1, 0, 0],
    [1, 0, 1],
    [1, 0, 0],
    [1, 1, 1],
  ] as Place[])
    fail('enc', place);
  expect(refused).not.toHaveBeenCalled();
  fail('land', [2, 0, 0], 'Error', 401);
  expect(refused).toHaveBeenCalledOnce();
  fail('land', [2, 1, 1], 'AbortError');
  expect(erroredTilesOf(map, 'enc')).toEqual([
    { z: 1, x: 0, y: 0 },
    { z: 1, x: 1, y: 1 },
  ]);
  const { style } = map as unknown as { style: object };
  Object.assign(map, { style: undefined });
  expect(refreshErroredTiles(map)).toBe(0);
  Object.assign(map, { style });
  refresh.mockImplementationOnce(() => {
    throw new Error('the source is gone');
  });
  refreshErroredTiles(map);
  expect(refresh.mock.calls).toEqual([
    ['enc', [{ z: 1, x: 0, y: 0 }]],
    ['land', [{ z: 2, x: 0, y: 0 }]],
  ]);
  expect([refreshErroredTiles(map), erroredTilesOf(map, 'enc')]).toEqual([0, []]);
  detach();
  expect(listeners.size).toBe(0);
});

it('remembers the 512 latest', () => {
  const { map, fail } = mapOf({});
  trackErroredTiles(map);
  fail('enc', [9, 0, 0]);
  fail('enc', [9, 1, 0]);
  fail('enc', [9, 0, 0]);
  for (let x = 2; x <= 512; x += 1) fail('enc', [9, x, 0]);
  const kept = erroredTilesOf(map, 'enc').map(({ x }) => x);
  expect([kept.length, kept.includes(0), kept.includes(1)]).toEqual([512, true, false]);
});

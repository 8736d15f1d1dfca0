import { expect, it } from 'vitest';
import { storedBuilds, TileCaches } from './tile-caches.ts';

/** Caches that hold nothing but their name; the browser takes its time to delete one. */
function storage(...tileSetsAndBuilds: string[]) {
  const names = new Set(tileSetsAndBuilds.map((name) => `zavo-tiles-v2-${name}`));
  const caches = {
    keys: async () => [...names],
    delete: async (name: string) => names.delete(name),
    open: async (name: string) => {
      names.add(name);
      return name as unknown as Cache;
    },
  } as Partial<CacheStorage> as CacheStorage;
  const left = () => [...names].map((name) => name.replace('zavo-tiles-v2-', ''));
  return { caches, left };
}

it('keeps the caches of the builds that a page names, and no others', async () => {
  const { caches, left } = storage('NOAA_ENC-a0', 'NOAA_ENC-a1', 'ZAVO_LAND-b2', 'ZAVO_BASE-c1');
  const tiles = new TileCaches(caches);
  for (const nothing of [undefined, {}, { NOAA_ENC: '' }]) await tiles.setBuilds(nothing);
  expect(left()).toHaveLength(4);
  const sweeping = tiles.setBuilds({ NOAA_ENC: 'a1', ZAVO_LAND: 'b2' });
  expect(await tiles.open('ZAVO_BASE')).toBeNull();
  expect(await tiles.open('NOAA_ENC')).toBe('zavo-tiles-v2-NOAA_ENC-a1');
  await sweeping;
  expect(left()).toEqual(['NOAA_ENC-a1', 'ZAVO_LAND-b2']);
});

it('tells which builds are stored', async () => {
  const { caches } = storage('NOAA_ENC-2026-05-a0', 'ZAVO_LAND-b1', 'ZAVO_LAND-b2');
  expect(await storedBuilds(caches)).toEqual({ NOAA_ENC: '2026-05-a0', ZAVO_LAND: 'b2' });
});

it('finds the cache of a tile set again after a restart, unless there are two', async () => {
  const { caches } = storage('NOAA_ENC-a0', 'NOAA_ENC-a1', 'ZAVO_LAND-b2');
  const tiles = new TileCaches(caches);
  expect(await tiles.open('ZAVO_LAND')).toBe('zavo-tiles-v2-ZAVO_LAND-b2');
  expect([await tiles.open('NOAA_ENC'), await tiles.open('ZAVO_BASE')]).toEqual([null, null]);
});

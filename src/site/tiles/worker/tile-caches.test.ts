import { expect, it } from 'vitest';
import { GuardedCache } from './guarded-cache.ts';
import { keepTile, storedBuilds, TileCaches } from './tile-caches.ts';
import { TrialCaches } from './trial-caches.fixture.ts';

async function storage(...tileSetsAndBuilds: string[]) {
  const { storage: caches } = new TrialCaches();
  for (const name of tileSetsAndBuilds) await caches.open(`zavo-tiles-v2-${name}`);
  const left = async () => (await caches.keys()).map((name) => name.replace('zavo-tiles-v2-', ''));
  return { caches, left };
}

it('keeps the caches of the builds that a page names, and no others', async () => {
  const { caches, left } = await storage(
    'NOAA_ENC-a0',
    'NOAA_ENC-a1',
    'ZAVO_LAND-b2',
    'ZAVO_BASE-c1',
  );
  const tiles = new TileCaches(caches);
  for (const nothing of [undefined, {}, { NOAA_ENC: '' }]) await tiles.setBuilds(nothing);
  expect(await left()).toHaveLength(4);
  const sweeping = tiles.setBuilds({ NOAA_ENC: 'a1', ZAVO_LAND: 'b2' });
  expect(await tiles.open('ZAVO_BASE')).toBeNull();
  expect((await tiles.open('NOAA_ENC'))?.name).toBe('zavo-tiles-v2-NOAA_ENC-a1');
  await sweeping;
  expect(await left()).toEqual(['NOAA_ENC-a1', 'ZAVO_LAND-b2']);
});

it('tells which builds are stored', async () => {
  const { caches } = await storage('NOAA_ENC-2026-05-a0', 'ZAVO_LAND-b1', 'ZAVO_LAND-b2');
  expect(await storedBuilds(caches)).toEqual({ NOAA_ENC: '2026-05-a0', ZAVO_LAND: 'b2' });
});

it('finds the cache of a tile set again after a restart, unless there are two', async () => {
  const { caches } = await storage('NOAA_ENC-a0', 'NOAA_ENC-a1', 'ZAVO_LAND-b2');
  const tiles = new TileCaches(caches);
  expect((await tiles.open('ZAVO_LAND'))?.name).toBe('zavo-tiles-v2-ZAVO_LAND-b2');
  expect([await tiles.open('NOAA_ENC'), await tiles.open('ZAVO_BASE')]).toEqual([null, null]);
});

it('gives back the room of old tiles on a full device', async () => {
  const { storage } = new TrialCaches();
  const tiles = await storage.open('tiles');
  const cache = new GuardedCache({ ...storage, open: async () => tiles }, 'tiles');
  for (let x = 0; x < 12; x += 1) await keepTile(cache, `https://t/${x}`, new Response('tile'));
  tiles.put = () => Promise.reject(new DOMException('full', 'QuotaExceededError'));
  await keepTile(cache, 'https://t/12', new Response('tile'));
  expect((await tiles.keys()).map(({ url }) => url)).toEqual(['https://t/10', 'https://t/11']);
});

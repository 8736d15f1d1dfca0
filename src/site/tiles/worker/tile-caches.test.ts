import { expect, it, vi } from 'vitest';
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

it('gives back the room of old tiles on a full device, and has the others meanwhile', async () => {
  vi.useFakeTimers();
  const { storage } = new TrialCaches();
  const tiles = await storage.open('tiles');
  const cache = new GuardedCache({ ...storage, open: async () => tiles }, 'tiles');
  for (let x = 0; x < 40; x += 1) await keepTile(cache, `https://t/${x}`, new Response('tile'));
  tiles.put = () => Promise.reject(new DOMException('full', 'QuotaExceededError'));
  const all = await tiles.keys();
  const look = vi.spyOn(tiles, 'keys').mockImplementation(async () => {
    await new Promise((resolve) => setTimeout(resolve, 5_000));
    return all;
  });
  for (const x of [40, 41]) void keepTile(cache, `https://t/${x}`, new Response('tile'));
  await vi.advanceTimersByTimeAsync(3_000);
  expect(await cache.match('https://t/0')).toBeDefined();
  await vi.advanceTimersByTimeAsync(3_000);
  expect(look).toHaveBeenCalledOnce();
  const kept = await Promise.all([0, 1, 2].map((x) => cache.match(`https://t/${x}`)));
  expect(kept.map(Boolean)).toEqual([false, false, true]);
  vi.useRealTimers();
});

import { beforeEach, expect, it, vi } from 'vitest';
import { fakeRenderer } from './renderer.fixture.ts';
import { createTileProbe, createTileStallWatchdog } from './tile-stall-watchdog.ts';

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
  return () => vi.useRealTimers();
});

const at = (seconds: number) => vi.setSystemTime(seconds * 1000);

function watch(probe = vi.fn(async () => true), canSign = () => true) {
  const renderer = fakeRenderer({
    chart: {},
    relief: { type: 'raster-dem' },
    pack: { tiles: ['zavopack://x'] },
  });
  const watchdog = createTileStallWatchdog(renderer.map, { probe, canSign, isLocal: () => false });
  return { ...renderer, ...watchdog, probe };
}

it('asks again for tiles that are out for 45 s, each kind in its own way', async () => {
  const { show, check, probe, reloaded, aborted, refreshed, reasked, tile } = watch();
  for (const source of ['chart', 'relief', 'pack']) show(source, { 1: 'loading', 2: 'loaded' });
  await check();
  at(40);
  await check();
  expect(probe).not.toHaveBeenCalled();
  at(45);
  await check();
  await vi.runAllTimersAsync();
  expect(probe).toHaveBeenCalledExactlyOnceWith('https://t/chart/5/1/0', expect.anything());
  expect([reloaded, aborted, reasked()]).toEqual([['1'], ['1', '1'], 2]);
  expect(refreshed).toEqual([['relief', [{ x: 1, y: 0, z: 5 }]]]);
  // Otherwise the renderer would go on waiting for the request that was given up.
  expect(tile('chart', '1')?.state).toBe('expired');
});

it('waits longer after each probe that nobody answers, and forgets it when all tiles are in', async () => {
  const probe = vi.fn(async () => false);
  const { show, check } = watch(probe);
  show('chart', { 1: 'loading' });
  await check();
  const probedAt: number[] = [];
  for (let second = 45; second <= 400; second += 5) {
    at(second);
    const before = probe.mock.calls.length;
    await check();
    if (probe.mock.calls.length > before) probedAt.push(second);
  }
  expect(probedAt).toEqual([45, 75, 135, 255, 375]);
  show('chart', { 1: 'loaded' });
  await check();
  show('chart', { 1: 'reloading' });
  await check();
  at(446);
  await check();
  expect(probe).toHaveBeenCalledTimes(6);
});

it('leaves the service alone while no tile can be signed', async () => {
  const { show, check, probe } = watch(undefined, () => false);
  show('chart', { 1: 'loading' });
  await check();
  at(60);
  await check();
  expect(probe).not.toHaveBeenCalled();
});

it('takes any answer for a sign of life, and never probes what the device keeps', async () => {
  const headers = { Authorization: 'Bearer t' };
  const fetcher = vi.fn(async () => new Response(null, { status: 503 }));
  const transform = (url: string) =>
    url.includes('pack') ? { url: 'zavopack://p/1' } : { url: `${url}?v=1`, headers };
  const { probe, isLocal } = createTileProbe(transform, fetcher);
  const { signal } = new AbortController();
  expect([isLocal('https://pack'), await probe('https://pack', signal)]).toEqual([true, false]);
  expect(await probe('https://t', signal)).toBe(true);
  expect(fetcher).toHaveBeenCalledExactlyOnceWith('https://t?v=1', {
    headers,
    cache: 'no-store',
    signal,
  });
  fetcher.mockRejectedValue(new TypeError('offline'));
  expect(await probe('https://t', signal)).toBe(false);
});

import { expect, it, vi } from 'vitest';
import {
  armOfflineShell,
  postBuildTagsToWorker,
  registerTileWorker,
  tellClientComplete,
} from './tile-worker.ts';

it('registers once, arms once, and tells of builds only when they change', async () => {
  const postMessage = vi.fn();
  const register = vi.fn(async () => ({}));
  const ready = Promise.resolve({ active: { postMessage } });
  vi.stubGlobal('navigator', { serviceWorker: { register, ready } });
  for (const _visit of [1, 2]) {
    registerTileWorker();
    armOfflineShell();
    postBuildTagsToWorker({ ZAVO_RELIEF: 'b2', NOAA_ENC: 'a1', ZAVO_LAND: '' });
    postBuildTagsToWorker({});
    postBuildTagsToWorker({ ZAVO_LAND: '' });
  }
  await ready;
  expect(register.mock.calls).toEqual([['/zavo-tile-sw.js']]);
  expect(JSON.stringify(postMessage.mock.calls)).toBe(
    JSON.stringify([
      [{ type: 'arm-offline-shell' }],
      [{ type: 'set-build-tags', builds: { NOAA_ENC: 'a1', ZAVO_RELIEF: 'b2' } }],
    ]),
  );
  // This page began before there was a worker, which hasn't seen its files.
  const ask = vi.fn(async () => new Response());
  vi.stubGlobal('fetch', ask);
  vi.stubGlobal('location', { origin: 'https://site' });
  const own = ['https://site/assets/a.js', 'https://site/first-colours.js?v=2'];
  vi.spyOn(performance, 'getEntriesByType').mockReturnValue(
    [...own, 'https://tiles/v1/tiles/NOAA_ENC/1/0/0.mvt'].map(
      (name) => ({ name }) as PerformanceEntry,
    ),
  );
  await tellClientComplete();
  expect(ask.mock.calls).toEqual(own.map((url) => [url]));
  vi.unstubAllGlobals();
});

// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import { fakeRenderer } from '../../../lib/map/renderer.fixture.ts';
import { guardTiles, whenMapReady } from './map-guards.ts';

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
  return () => vi.useRealTimers();
});

// The style is looked at every 2 s, but not trusted before 6 s. With style data alone the wait is
// 15 s, and the first tick after that comes at 16 s. In the first case the second event must not
// call back again.
it.each([
  { events: ['load', 'style.load'], isLoaded: false, readyAt: [0] },
  { events: [], isLoaded: true, readyAt: [6] },
  { events: ['styledata'], isLoaded: false, readyAt: [16] },
  { events: [], isLoaded: false, readyAt: [] },
])('is ready after $readyAt s: $events, style loaded: $isLoaded', async (given) => {
  const { map, fire } = fakeRenderer({});
  const triggerRepaint = vi.fn();
  Object.assign(map, { triggerRepaint, isStyleLoaded: () => given.isLoaded });
  const readyAt: number[] = [];
  const stop = whenMapReady(map, () => readyAt.push(Date.now() / 1000));
  for (const name of given.events) fire(name);
  await vi.advanceTimersByTimeAsync(30_000);
  // The callback is counted over 30 s, long enough to show that it comes once at most.
  expect(readyAt).toEqual(given.readyAt);
  // A page that has never been seen may only need to be drawn.
  expect(triggerRepaint).toHaveBeenCalledTimes(Math.floor((given.readyAt[0] ?? 30) / 2));
  stop();
});

it('asks for failed tiles after the network has last changed, while they can be signed', async () => {
  const { map, fire, show, tile, refreshed } = fakeRenderer({ chart: {} });
  let canSign = true;
  const provider = { transformRequest: () => undefined, canSign: () => canSign };
  const stop = guardTiles(map, provider, {});
  // Run anew before each step of 100 ms, so that a refresh due in that step finds an errored tile.
  const fail = () => {
    show('chart', { 1: 'errored' });
    fire('error', { sourceId: 'chart', error: new Error('no'), tile: tile('chart', '1') });
  };
  const refreshedAt: number[] = [];
  const pass = async (ms: number) => {
    for (const end = Date.now() + ms; Date.now() < end; ) {
      fail();
      const before = refreshed.length;
      await vi.advanceTimersByTimeAsync(100);
      if (refreshed.length > before) refreshedAt.push(Date.now());
    }
  };
  // Changes at 0, 200 and 400 ms: each cancels the refreshes planned by the one before, so just
  // the last one counts.
  for (let change = 0; change < 3; change += 1) {
    window.dispatchEvent(new Event('online'));
    await pass(200);
  }
  await pass(20_000);
  // Every 5 s they would also have come without a change of the network.
  expect(refreshedAt).toEqual([900, 4_400, 5_000, 10_000, 15_000, 15_400, 20_000]);

  canSign = false;
  window.dispatchEvent(new Event('online'));
  // The refresh due 500 ms after this change falls into this second and is skipped, as nothing can
  // be signed.
  await pass(1_000);
  // Signing works again, so that the silence that follows can only come from `stop`, which also
  // has to cancel the refreshes still planned for 4 and 15 s.
  canSign = true;
  stop();
  await pass(20_000);
  expect(refreshedAt).toHaveLength(7);
});

it('leaves a build for a newer one only while that can be had', async () => {
  const ask = vi.fn(() => Promise.reject(new TypeError('Failed to fetch')));
  vi.stubGlobal('fetch', ask);
  const { map } = fakeRenderer({});
  // The same object serves as the source in the style and as the live one, so its tile URL can be
  // read and `setTiles` observed.
  const chart = { tiles: ['https://t/v1/tiles/CHART/{z}/{x}/{y}.mvt?v=a'], setTiles: vi.fn() };
  Object.assign(map, { getStyle: () => ({ sources: { chart } }), getSource: () => chart });
  // The token that a short line has brought outlives it.
  const provider = { transformRequest: () => undefined, currentBuildTags: () => ({ CHART: 'b' }) };
  const stop = guardTiles(map, provider, { CHART: 'a' });
  await vi.advanceTimersByTimeAsync(600_000);
  expect(ask).toHaveBeenCalled();
  expect(chart.setTiles).not.toHaveBeenCalled();
  vi.stubGlobal('fetch', async () => new Response());
  // Three more polls, one a minute. The first that gets through makes `b` the pinned build, so the
  // later ones find no change and the tiles are set once.
  await vi.advanceTimersByTimeAsync(180_000);
  expect(chart.setTiles).toHaveBeenCalledOnce();
  stop();
  vi.unstubAllGlobals();
});

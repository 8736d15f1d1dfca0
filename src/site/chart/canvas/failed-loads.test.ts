/*
 * Runs the two retry functions on a fake clock and checks at which seconds they ask again. A
 * shared helper calls a retry every five seconds and notes when a counter grew, so the expected
 * arrays are the times of the tries, or of the success for letters. The map is a fake whose tile
 * states and glyph requests the tests set by hand.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { fakeRenderer } from '../../../lib/map/renderer.fixture.ts';
import { trackErroredTiles } from '../../tiles/errored-tiles.ts';
import { createGlyphRetry, createTileRetry } from './failed-loads.ts';

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
  // Vitest runs a function returned from beforeEach as the clean-up after the test.
  return () => vi.useRealTimers();
});

/** Runs a check every five seconds until then; answers when `count` grew, in seconds. */
async function growth(check: () => unknown, count: () => number, until: number): Promise<number[]> {
  const at: number[] = [];
  while (Date.now() < until * 1000) {
    const before = count();
    check();
    await vi.advanceTimersByTimeAsync(5_000);
    // The step has let pending promises settle, so a check that nobody awaited can still count.
    // The clock is now five seconds past that check, hence the subtraction.
    if (count() > before) at.push(Date.now() / 1000 - 5);
  }
  return at;
}

it('asks for failed tiles at once, then less and less often until all have come', async () => {
  const { map, fire, show, tile, refreshed } = fakeRenderer({ chart: {} });
  trackErroredTiles(map);
  const retry = createTileRetry(map);
  const failAgain = () => {
    show('chart', { 1: 'errored', 2: 'loaded' });
    fire('error', { sourceId: 'chart', error: new Error('no'), tile: tile('chart', '1') });
    retry();
    // For a while the tile is under way, which is no success yet.
    show('chart', { 1: 'expired', 2: 'loaded' });
    retry();
  };
  // The waits double: 30, 60 and 120 seconds after the tries at 0, 30 and 90.
  expect(await growth(failAgain, () => refreshed.length, 250)).toEqual([0, 30, 90, 210]);
  show('chart', { 1: 'loaded', 2: 'loaded' });
  retry();
  // With all tiles loaded the back-off starts over, so the new failure at 250 is asked for at
  // once. The next try would be due at 280, where the loop ends.
  expect(await growth(failAgain, () => refreshed.length, 280)).toEqual([250]);
});

it('loads failed letters anew once their service has them', async () => {
  // Key 1 is the failed range: 256 characters from 1 × 256, thus 256-511 in the address expected
  // below.
  const requests = { 0: Promise.resolve({}), 1: Promise.reject(new Error('offline')) };
  const setGlyphs = vi.fn();
  const map = Object.assign(fakeRenderer({}).map, {
    style: { glyphManager: { entries: { 'Open Sans Regular': { requests } } } },
    getGlyphs: () => 'https://t/{fontstack}/{range}.pbf',
    setGlyphs,
  });
  const answers = [
    () => Promise.reject(new TypeError('offline')),
    async () => new Response('', { status: 503 }),
  ];
  const fetcher = vi.fn(async () => (answers.shift() ?? (async () => new Response('letters')))());
  const retry = createGlyphRetry(map, () => undefined, fetcher);
  // The tries at 0 (offline) and 30 (status 503) fail; the one at 90 gets its answer and sets the
  // glyphs.
  expect(await growth(retry, () => setGlyphs.mock.calls.length, 95)).toEqual([90]);
  expect(fetcher.mock.calls.map(([url]: unknown[]) => url)).toEqual(
    Array(3).fill('https://t/Open Sans Regular/256-511.pbf'),
  );
});

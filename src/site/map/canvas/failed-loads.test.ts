/*
 * Checks the retries of tiles and letters against a fake renderer and a fake clock. The tests mark
 * tiles as errored or hand over a rejected glyph request, call the retry as a timer would, and
 * read from the recorded refreshes or fetches what was asked for and when.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { fakeRenderer } from '../../../lib/map/renderer.fixture.ts';
import { trackErroredTiles } from '../../tiles/errored-tiles.ts';
import { createGlyphRetry, createTileRetry, wakeFailedTiles } from './failed-loads.ts';

beforeEach(() => {
  // The clock starts at zero, so the times expected below are seconds since the start of a test.
  vi.useFakeTimers({ now: 0 });
  return () => vi.useRealTimers();
});

/** Runs a check every five seconds until then; answers when `count` grew, in seconds. */
async function growth(check: () => unknown, count: () => number, until: number): Promise<number[]> {
  const at: number[] = [];
  while (Date.now() < until * 1000) {
    const before = count();
    check();
    await vi.advanceTimersByTimeAsync(5_000);
    // The clock has already moved on by the five seconds, which are taken off to give the time of
    // the check.
    if (count() > before) at.push(Date.now() / 1000 - 5);
  }
  return at;
}

it('asks for all failed tiles once, then for one after the other, and for all when one has come', async () => {
  const { map, fire, show, tile, refreshed } = fakeRenderer({ chart: {} });
  const stops = [trackErroredTiles(map), wakeFailedTiles(map)];
  const retry = createTileRetry(map);
  const fail = (...keys: string[]) => {
    for (const key of keys) {
      show('chart', { 1: 'errored', 2: 'errored', 3: 'errored' });
      fire('error', { sourceId: 'chart', error: new Error('no'), tile: tile('chart', key) });
    }
  };
  // Empties the record as it reads it, so each expectation sees just the refreshes since the one
  // before.
  const asked = () =>
    refreshed.splice(0).map((call) => (call as [string, { x: number }[]])[1].map(({ x }) => x));
  fail('1', '2', '3');
  retry();
  fail('1', '2', '3');
  retry();
  fail('1');
  retry();
  // The first retry asks for all three. The later ones ask for one each, and tile 1, just asked
  // for, gives way to tile 2.
  expect(asked()).toEqual([[1, 2, 3], [1], [2]]);

  show('chart', { 1: 'errored', 2: 'loaded', 3: 'errored' });
  fire('sourcedata', { sourceId: 'chart', tile: tile('chart', '2') });
  // The second event of the same tile must do nothing: its failure was struck off by the first.
  fire('sourcedata', { sourceId: 'chart', tile: tile('chart', '2') });
  expect(asked()).toEqual([[3, 1]]);

  // A tile that never comes is not asked for so often for ever.
  const failOne = () => {
    fail('1');
    retry();
  };
  await growth(failOne, () => refreshed.length, 601);
  // The tiles have failed since 0 s, so the ten hopeful minutes end at 600 s. The last request
  // before that was at 595 s, and the next ones follow 30 s apart.
  expect(await growth(failOne, () => refreshed.length, 700)).toEqual([625, 655, 685]);
  for (const stop of stops) stop();
});

it('loads failed letters anew once their service has them', async () => {
  // The request of range 1 is the rejected one, which stands for the characters 256 to 511 in the
  // URL below.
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
  // The rejected fetch and the 503 both leave the letters alone; the third answer, at 90 s, is the
  // first that is ok.
  expect(await growth(retry, () => setGlyphs.mock.calls.length, 95)).toEqual([90]);
  expect(fetcher.mock.calls.map(([url]: unknown[]) => url)).toEqual(
    Array(3).fill('https://t/Open Sans Regular/256-511.pbf'),
  );
});

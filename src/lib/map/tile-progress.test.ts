/*
 * Drives trackTileProgress with a fake renderer and a fake clock, and checks the phases it
 * reports. Each show sets the states of a source's tiles and fires an event, on which the tracker
 * samples at once. Time passes only where a test advances it, which sets off the tracker's own
 * timers.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { fakeRenderer } from './renderer.fixture.ts';
import { type TileProgress, trackTileProgress } from './tile-progress.ts';

beforeEach(() => {
  // The clock starts at 0, and the returned function puts the real timers back after each test.
  vi.useFakeTimers({ now: 0 });
  return () => vi.useRealTimers();
});

function track() {
  const renderer = fakeRenderer({ chart: {}, world: {} });
  const ground = { isCharted: true };
  const seen: TileProgress[] = [];
  const stop = trackTileProgress(renderer.map, (progress) => seen.push(progress), {
    isDispensable: (source) => source === 'world' && ground.isCharted,
  });
  const show = (states: Record<string, string>, source = 'chart') => {
    renderer.show(source, states);
    renderer.fire('data');
  };
  return { ...renderer, ground, show, seen, stop, phases: () => seen.map(({ phase }) => phase) };
}

it('says nothing of tiles that come at once, and counts those that take longer', () => {
  const { show, seen, phases } = track();
  show({ 1: 'loading', 2: 'loading' });
  vi.advanceTimersByTime(100);
  show({ 1: 'loaded', 2: 'loaded' });
  expect(phases()).toEqual(['idle', 'starting', 'settled']);

  show({ 3: 'loading', 4: 'loading' });
  vi.advanceTimersByTime(300);
  // Comes 50 ms after "loading" was reported, too soon for a mere change in numbers to be passed
  // on. The poll at 600 ms delivers it.
  show({ 3: 'loaded', 4: 'loading' });
  vi.advanceTimersByTime(500);
  expect(seen.at(-1)).toEqual({ phase: 'loading', settled: 1, total: 2, run: 2 });
  vi.advanceTimersByTime(12_000);
  expect(phases().at(-1)).toBe('stalled');
  // An errored tile counts as in, and without an error event it isn't noted as failed.
  show({ 3: 'loaded', 4: 'errored' });
  expect(phases().at(-1)).toBe('settled');
});

it('reports a failed tile until it has come after all, or is out of view', () => {
  const { show, fire, tile, phases } = track();
  const fail = (key: string) => {
    show({ 1: 'loaded', [key]: 'errored' });
    fire('error', { sourceId: 'chart', tile: tile('chart', key) });
  };
  fail('2');
  expect(phases().at(-1)).toBe('failed');
  show({ 1: 'loaded', 2: 'loaded' });
  expect(phases().at(-1)).toBe('settled');
  fail('2');
  show({ 1: 'loaded', 2: 'errored', 3: 'loaded' });
  expect(phases().at(-1)).toBe('failed');
  // Fetched while the tile is still in view, so that its error can arrive after it has gone.
  const gone = tile('chart', '2');
  show({ 1: 'loaded', 3: 'loaded' });
  expect(phases().at(-1)).toBe('settled');
  fire('error', { sourceId: 'chart', tile: gone });
  expect(phases().at(-1)).toBe('settled');
});

it('takes a chart for whole without tiles that failed for as long as it can do without them', () => {
  const { ground, show, fire, tile, phases } = track();
  show({ 1: 'loaded' });
  show({ 7: 'errored' }, 'world');
  fire('error', { sourceId: 'world', tile: tile('world', '7') });
  expect(phases().at(-1)).toBe('settled');
  // The failure was remembered all along, so the next sample brings it up without a new error.
  ground.isCharted = false;
  fire('data');
  expect(phases().at(-1)).toBe('failed');
});

it('stops for good, and has nothing to say of a renderer that it does not know', () => {
  const { show, seen, stop } = track();
  show({ 1: 'loading' });
  stop();
  const before = seen.length;
  show({ 1: 'loaded' });
  vi.advanceTimersByTime(60_000);
  expect(seen).toHaveLength(before);

  const emit = vi.fn();
  // An unreadable renderer gives "unavailable", which is also where the tracker starts, so there
  // is no change to report.
  trackTileProgress({ on: vi.fn(), off: vi.fn() }, emit)();
  expect(emit).not.toHaveBeenCalled();
});

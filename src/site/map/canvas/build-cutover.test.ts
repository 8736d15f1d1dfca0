/*
 * Checks the way a chart moves to a new build of its tiles: finding which pinned builds have
 * changed, waiting until a change has stood long enough, and rewriting the tile addresses of the
 * sources concerned. The map is a stub with only the two methods that the rewriting calls.
 */
import type { Map as RendererMap } from 'maplibre-gl';
import { expect, it } from 'vitest';
import type { BuildTags } from '../../tiles/mirl-tile-token.ts';
import { changedBuildTags, createBuildTagSettle, repointBuildTags } from './build-cutover.ts';

const pinned = { CHART: 'a', LAND: 'x' };

it.each<{ offered: BuildTags | null; changes: BuildTags }>([
  { offered: { CHART: 'b', LAND: 'x', NEW: 'n' }, changes: { CHART: 'b' } },
  { offered: { CHART: ' ', LAND: '' }, changes: {} },
  { offered: null, changes: {} },
])('sees $changes in $offered', ({ offered, changes }) => {
  expect(changedBuildTags(pinned, offered)).toEqual(changes);
});

it('takes a build up once it has stood for two minutes without a break', () => {
  const settle = createBuildTagSettle();
  // Build c is first seen at 60 s, but the gap at 120 s forgets it. It counts again from 180 s and
  // passes at 300 s. Passing clears it, so 360 s starts a new wait.
  const offers: [seconds: number, build: string | null][] = [
    [0, 'b'],
    [60, 'c'],
    [120, null],
    [180, 'c'],
    [240, 'c'],
    [300, 'c'],
    [360, 'c'],
  ];
  const taken = offers.filter(
    ([seconds, build]) => 'CHART' in settle.ready(build ? { CHART: build } : {}, seconds * 1000),
  );
  expect(taken).toEqual([[300, 'c']]);
});

it('points only the addresses of that tile set to the new build', () => {
  const source = (...tiles: string[]) => ({ tiles, setTiles: (next: string[]) => next });
  const set: Record<string, string[]> = {};
  const sources: Record<string, ReturnType<typeof source>> = {
    chart: source('https://t/v1/tiles/CHART/{z}/{x}/{y}.mvt?k=1&v=a#f'),
    land: source('https://t/v1/tiles/LAND/{z}/{x}/{y}.png?v=x'),
    unpinned: source('https://t/v1/tiles/CHART/{z}/{x}/{y}.mvt'),
  };
  for (const [id, each] of Object.entries(sources)) {
    each.setTiles = (tiles) => {
      set[id] = tiles;
      return tiles;
    };
  }
  const map = {
    getStyle: () => ({ sources }),
    getSource: (id: string) => sources[id],
  } as unknown as RendererMap;
  // The ampersand must be encoded, or it would begin another parameter. The unpinned address names
  // no build and stays.
  expect(repointBuildTags(map, { CHART: 'b&c' })).toEqual(['chart']);
  expect(set).toEqual({ chart: ['https://t/v1/tiles/CHART/{z}/{x}/{y}.mvt?k=1&v=b%26c#f'] });
});

/*
 * Cuts a small build from one buoy and its coverage, gathers what `servedTiles` and
 * `servedBesides` yield into one map by path, and looks up single files there. The map is filled
 * once, before the tests, and they only read it.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import type { Position } from 'geojson';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { squareAround } from '../../../tiling/charts/coverage.ts';
import { decodeTile, tileAt } from '../../../tiling/decode-tile.ts';
import type { ChartFeature } from '../../../tiling/feature-files.ts';
import { ChartContents } from '../chart-contents.ts';
import { cutSmallBuild } from '../small-build.fixture.ts';
import { servedBesides, servedTiles } from './served-files.ts';

const at = { lon: -80.67, lat: 32.4 };
const cell = { _cell_id: 'US5SC21M' };
const CHARTED: ChartFeature[] = [
  {
    class: 'M_COVR',
    geometry: {
      type: 'Polygon',
      coordinates: squareAround([at.lon, at.lat], 0.1).rings as Position[][],
    },
    properties: { ...cell, CATCOV: 1 },
  },
  {
    class: 'BOYLAT',
    geometry: { type: 'Point', coordinates: [at.lon, at.lat] },
    properties: cell,
  },
];

let folder: string;
let files: Map<string, Uint8Array | string>;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'published-'));
  // Spread last, these values win over those of the small build.
  const build = {
    ...(await cutSmallBuild(folder, CHARTED)),
    ...{ hasSample: false, ownCells: ['US5SC21M', 'NO4D0712'] },
  };
  const contents = await ChartContents.open(build);
  files = new Map();
  const publication = { address: 'https://t.example', office: 'Kartverket' };
  // Two shares, taken in turn, must make up the whole; a tile that both yield fails the check
  // inside.
  for (const at of [0, 1]) {
    for await (const { path, bytes, open } of servedTiles(contents, { at, of: 2 })) {
      expect(files.has(path)).toBe(false);
      files.set(path, bytes);
      for (const { path, make } of open) files.set(path, make() ?? '');
    }
  }
  for await (const [path, bytes] of servedBesides(contents, publication)) {
    files.set(path, bytes);
    // Letters are slow to draw and come last, so the first range is enough: the test looks up no
    // other.
    if (path.startsWith('v1/glyphs/')) break;
  }
  await contents.close();
});
afterAll(() => rm(folder, { recursive: true }));

const layersAt = (set: string, zoom: number) => {
  const { z, x, y } = tileAt(at.lon, at.lat, zoom);
  // A path that is missing gives undefined here, on which `gunzipSync` throws, so a lost tile
  // fails the test too.
  const tile = files.get(`v1/${set}/${z}/${x}/${y}.mvt`) as Uint8Array;
  return Object.keys(decodeTile(gunzipSync(tile), z, x, y));
};

it('holds the named cells under the paths of the chart service, and nothing invented', () => {
  expect(layersAt('tiles/NOAA_ENC', 14)).toContain('BOYLAT');
  expect(layersAt('tiles/ZAVO_BASE', 11)).toContain('base_earth');
  expect(layersAt('public/mirl-hero', 14)).toEqual(['enc_points_nav_aids']);
  expect(layersAt('public/mirl-coverage', 8)).toEqual(['coverage_cells']);
  const read = (path: string) => JSON.parse(files.get(path) as string);
  expect(read('v1/tiles/NOAA_ENC/tiles.json')).toEqual({
    attribution: 'NOAA Office of Coast Survey, Kartverket',
    disclaimer: expect.stringContaining('Not for navigation'),
    build_tag: 'first',
  });
  // Both own cells are counted though only one of them has features in the build: the bands follow
  // from the names alone.
  expect(read('cells.json').bands).toMatchObject({ Approach: 1, Harbor: 1 });
  // Cuts `v1/tiles/NOAA_ENC/14/…` down to `v1/tiles/NOAA_ENC`. The set keeps the order of first
  // sight, which the comparison below relies on.
  const sets = new Set([...files.keys()].map((path) => path.split('/').slice(0, 3).join('/')));
  expect([...sets].filter((path) => path.startsWith('v1/tiles'))).toEqual([
    'v1/tiles/NOAA_ENC',
    'v1/tiles/ZAVO_BASE',
  ]);
  expect(files.has('v1/glyphs/Open Sans Regular/0-255.pbf')).toBe(true);
  expect(files.has('v1/sprites/s52-day@2x.json')).toBe(true);
});

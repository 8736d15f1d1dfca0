import { expect, it } from 'vitest';
import { workerAddresses } from './worker-addresses.ts';

const { tileSetOf, isChartResource, isClientFile } = workerAddresses('http://localhost:4182/');

it.each([
  ['http://localhost:4182/v1/tiles/NOAA_ENC/7/36/50.mvt?v=a1', 'NOAA_ENC'],
  ['https://staging-localhost:4182/v1/tiles/ZAVO_RELIEF/night-2/7/36/50.PNG', 'ZAVO_RELIEF'],
  ['http://localhost:4183/v1/tiles/NOAA_ENC/7/36/50.mvt', null],
  ['http://localhost:4182/v1/tiles/NOAA_ENC/7/36/50.mvt#x', null],
  ['http://localhost:4182/v1/tiles/NOAA_ENC/tiles.json', null],
  ['http://evil.example/?http://localhost:4182/v1/tiles/NOAA_ENC/7/36/50.mvt', null],
])('the tile set of %s', (url, expected) => {
  expect(tileSetOf(url)).toBe(expected);
});

it('knows what a chart and the client need beside tiles', () => {
  const service = 'http://localhost:4182/v1';
  const kept = ['/sprites/s52-DAY.json', '/glyphs/Open%20Sans/0-255.pbf', '/tiles/A/tiles.json'];
  expect(kept.map((path) => isChartResource(service + path))).toEqual([true, true, true]);
  expect(isChartResource(`${service}/elsewhere`)).toBe(false);
  const site = 'http://localhost:4180';
  const own = ['/assets/a-1.js', '/fonts/a.woff2', '/first-colours.js?v=2'];
  expect(
    [...own, '/assets/a.js?x', '/build.json'].filter((path) => isClientFile(site + path)),
  ).toEqual(own);
});

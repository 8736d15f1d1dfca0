import type { Position } from 'geojson';
import { tileIdToZxy } from 'pmtiles';
import { expect, it } from 'vitest';
import { TileCutter } from './cut.ts';
import { decodeTile, tileAt } from './decode-tile.ts';
import type { ChartFeature } from './feature-files.ts';
import { CHART_SET, type TileSetPlan } from './tile-sets.ts';
import { unfilledAreas } from './unfilled-areas.fixture.ts';

const plan: TileSetPlan = { ...CHART_SET, maxZoom: 12, archiveZoom: 12, blockZoom: 8 };
const cell = { _cell_id: 'ZV1AT01M' };

const feature = (
  name: string,
  geometry: ChartFeature['geometry'],
  properties: Record<string, unknown> = {},
): ChartFeature => ({ class: name, geometry, properties: { ...cell, ...properties } });

const point = (...coordinates: Position) => ({ type: 'Point' as const, coordinates });
const box = (west: number, south: number, east: number, north: number) => ({
  type: 'Polygon' as const,
  coordinates: [
    [
      [west, south],
      [east, south],
      [east, north],
      [west, north],
      [west, south],
    ],
  ],
});

/** All tiles as "z/x/y" to their features; runs are laid out tile by tile. */
function cutAll(features: ChartFeature[]) {
  const tiles = new Map<string, ReturnType<typeof decodeTile>>();
  for (const { id, run, data } of new TileCutter(features, plan).all()) {
    for (let i = 0; i < run; i++) {
      const [z, x, y] = tileIdToZxy(id + i);
      const key = `${z}/${x}/${y}`;
      expect(tiles.has(key)).toBe(false);
      tiles.set(key, decodeTile(data, z, x, y));
    }
  }
  return tiles;
}

const keyAt = (lon: number, lat: number, zoom: number) => {
  const { z, x, y } = tileAt(lon, lat, zoom);
  return `${z}/${x}/${y}`;
};

it('keeps the exact values and kinds of attributes', () => {
  const properties = {
    ...cell,
    depth: 2.1,
    VALSOU: -1.4,
    HEIGHT: 12,
    ELEVAT: -3,
    conflict: false,
    COLOUR: '["3","4","3"]',
    OBJNAM: 'Grüne Tonne',
  };
  const extra = { NATSUR: ['4', '6'], SCAMIN: null, INFORM: undefined };
  const tiles = cutAll([feature('resare', point(-71, 42), { ...properties, ...extra })]);
  const [found] = tiles.get(keyAt(-71, 42, 12))!.resare!;
  expect({ ...found!.properties }).toEqual({ ...properties, NATSUR: '["4","6"]' });
});

it('holds what is too small to be seen from afar in the near tiles', () => {
  const rock = feature('LNDARE', box(-71.0002, 42, -71, 42.0002));
  const tiles = cutAll([rock]);
  expect(tiles.get(keyAt(-71, 42, 4))).toBeUndefined();
  expect(tiles.get(keyAt(-71.0001, 42.0001, 12))?.LNDARE).toHaveLength(1);
});

it('covers a wide sea without gaps, with the hole and the rock that lie in it', () => {
  const sea = box(-72, 41, -70, 43);
  const island = box(-71.3, 42, -71, 42.3).coordinates[0]!.toReversed();
  const features = [
    feature('DEPARE', { ...sea, coordinates: [...sea.coordinates, island] }, { DRVAL1: 20 }),
    feature('UWTROC', point(-70.5, 41.5)),
  ];
  const tiles = cutAll(features);
  const layersAt = (lon: number, lat: number) => Object.keys(tiles.get(keyAt(lon, lat, 12)) ?? {});
  expect(layersAt(-70.5, 41.5)).toEqual(['DEPARE', 'UWTROC']);
  expect(layersAt(-71.15, 42.15)).toEqual([]);
  for (let lon = -71.95; lon < -70; lon += 0.17) {
    for (let lat = 41.05; lat < 41.9; lat += 0.17) expect(layersAt(lon, lat)).toContain('DEPARE');
  }
});

it('fills land and water on either side of a ragged shore, at every zoom', () => {
  /** Many small bends, which fold over one another once they are straightened and rounded. */
  const shore = Array.from({ length: 2000 }, (_, i): Position => {
    const angle = (i / 1000) * Math.PI;
    const radius = 0.3 + 0.1 * Math.sin(i * 1.7) + 0.05 * Math.sin(i * 0.31);
    return [-71 + radius * Math.cos(angle), 42 + radius * Math.sin(angle)];
  });
  const island = [...shore, shore[0]!];
  const land = { type: 'Polygon' as const, coordinates: [island] };
  const sea = box(-72, 41, -70, 43);
  sea.coordinates.push(island.toReversed());
  const cutter = new TileCutter([feature('LNDARE', land), feature('DEPARE', sea)], plan);
  const wrong = [...cutter.all()].flatMap(({ id, data }) =>
    unfilledAreas(data).map((name) => `${name} in ${tileIdToZxy(id).join('/')}`),
  );
  expect(wrong).toEqual([]);
});

it('lets one piece only of a wide bay carry its name', () => {
  /** Two basins, which one tile may show both. */
  const basins = [box(-72, 41, -71.05, 43), box(-71, 41, -70, 43)];
  const bay = {
    type: 'MultiPolygon' as const,
    coordinates: basins.map(({ coordinates }) => coordinates),
  };
  const tiles = cutAll([
    { ...feature('SEAARE', bay, { OBJNAM: 'Merrow Bay' }), nameAt: [-71.5, 42] },
  ]);
  for (const zoom of [5, 9, 12]) {
    const pieces = [...tiles]
      .filter(([key]) => key.startsWith(`${zoom}/`))
      .flatMap(([, { SEAARE = [] }]) => SEAARE);
    const named = pieces.filter(({ properties }) => properties?._label_anchor !== false);
    expect(named).toHaveLength(1);
  }
});

it('draws the charts of a purpose from the zoom at which they are used', () => {
  const harbour = { _cell_id: 'ZV5WX22M' };
  const tiles = cutAll([
    feature('BOYLAT', point(-71, 42), harbour),
    feature('LIGHTS', point(-71, 42), harbour),
    feature('LNDARE', box(-71.4, 42, -71, 42.4), { ...harbour, _terminal_fill: true }),
    feature('DEPARE', box(-71.4, 42, -71, 42.4), harbour),
    feature('DEPARE', box(-71.4, 42, -71, 42.4)),
  ]);
  const countsAt = (zoom: number) =>
    Object.fromEntries(
      Object.entries(tiles.get(keyAt(-71, 42, zoom)) ?? {}).map(([name, all]) => [
        name,
        all.length,
      ]),
    );
  expect(countsAt(6)).toEqual({ LIGHTS: 1, LNDARE: 1, DEPARE: 1 });
  expect(countsAt(11)).toEqual({ BOYLAT: 1, LIGHTS: 1, LNDARE: 1, DEPARE: 2 });
});

it('holds a feature back until the scale that its chart asks for, and never longer', () => {
  // The scales of zooms 10.3 and 11.9 there.
  const at = { BOYLAT: 175_000, SOUNDG: 57_000, WRECKS: undefined };
  const tiles = cutAll(
    Object.entries(at).map(([name, SCAMIN]) => feature(name, point(-76.4, 38.9), { SCAMIN })),
  );
  const shownAt = (zoom: number) => Object.keys(tiles.get(keyAt(-76.4, 38.9, zoom)) ?? {});
  expect(shownAt(9)).toEqual(['WRECKS']);
  expect(shownAt(10)).toEqual(['BOYLAT', 'WRECKS']);
  expect(shownAt(11)).toEqual(['BOYLAT', 'SOUNDG', 'WRECKS']);
});

it('keeps the shoalest of soundings that fall together, and all of them near by', () => {
  const depths = [7.2, 3.1, 9.4, 12];
  const tiles = cutAll(
    depths.map((depth, i) => feature('SOUNDG', point(-71 - i * 1e-4, 42), { depth })),
  );
  const shown = (zoom: number) =>
    tiles
      .get(keyAt(-71.0001, 42, zoom))!
      .SOUNDG!.map(({ properties }) => properties?.depth)
      .sort();
  expect(shown(6)).toEqual([3.1]);
  expect(shown(12)).toEqual([12, 3.1, 7.2, 9.4]);
});

/*
 * Builds the world basemap once into a temporary folder, opens the result through PMTiles and
 * checks it as a reader would: first header and metadata, then the land itself. `beforeAll` fills
 * the archive and the close handle that the tests and `afterAll` share, and the handle is closed
 * before the folder is removed. The place tests find the tile over a point, decode it and count
 * the rings around that point.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PMTiles } from 'pmtiles';
import { afterAll, beforeAll, expect, it } from 'vitest';
import {
  BASEMAP_BUNDLE_CREDIT,
  BASEMAP_BUNDLE_LAYERS,
  BASEMAP_BUNDLE_SCHEMA,
} from '../src/portrayal/catalogue/basemap-bundle.ts';
import { decodeTile, tileAt } from '../tiling/decode-tile.ts';
import { fileSource } from '../tiling/tile-archive.ts';
import { buildWorldBasemap } from './build.ts';

let folder: string;
let archive: PMTiles;
let close: () => Promise<void>;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'basemap-'));
  // The folder `deep` doesn't exist yet, so the tests can pass only if the build makes missing
  // folders.
  const path = join(folder, 'deep', 'ZAVO_BASE.pmtiles');
  await buildWorldBasemap(path);
  const file = await fileSource(path);
  archive = new PMTiles(file.source);
  close = file.close;
});
afterAll(async () => {
  await close();
  await rm(folder, { recursive: true });
});

it('keeps the contract that the desktop checks before it draws the archive', async () => {
  expect(await archive.getHeader()).toMatchObject({ minZoom: 0, maxZoom: 6 });
  const metadata = (await archive.getMetadata()) as Record<string, unknown>;
  expect(metadata).toMatchObject({
    'zavo:schema': BASEMAP_BUNDLE_SCHEMA,
    attribution: BASEMAP_BUNDLE_CREDIT,
  });
  const ids = (metadata.vector_layers as { id: string }[]).map(({ id }) => id);
  expect(ids.sort()).toEqual([...BASEMAP_BUNDLE_LAYERS].sort());
});

it.each([
  { place: 'Kansas', lon: -98, lat: 38.5, land: true },
  { place: 'the Chukchi coast beyond the date line', lon: -175, lat: 66.5, land: true },
  { place: 'the South Pole’s continent', lon: 100, lat: -80, land: true },
  { place: 'the open Atlantic', lon: -40, lat: 30, land: false },
  { place: 'the sea north of Siberia', lon: 170, lat: 74, land: false },
])('shows $place as it is, near and far', async ({ lon, lat, land }) => {
  for (const zoom of [3, 6]) {
    const { z, x, y } = tileAt(lon, lat, zoom);
    const found = await archive.getZxy(z, x, y);
    // No tile, or a tile without `base_earth`, counts as no land: just what the two places at sea
    // expect.
    const { base_earth: earth = [] } = found ? decodeTile(new Uint8Array(found.data), z, x, y) : {};
    const within = earth.some(({ geometry }) => {
      const polygons =
        geometry.type === 'MultiPolygon'
          ? geometry.coordinates
          : geometry.type === 'Polygon'
            ? [geometry.coordinates]
            : [];
      // A point in the outer ring alone is in 1 ring, which is odd and means land; in a hole as
      // well it is in 2, which is even.
      return polygons.some((rings) => rings.filter((ring) => encloses(ring, lon, lat)).length % 2);
    });
    expect(within).toBe(land);
  }
});

function encloses(ring: number[][], lon: number, lat: number): boolean {
  let inside = false;
  ring.forEach(([x1 = 0, y1 = 0], i) => {
    const [x2 = 0, y2 = 0] = ring[(i + 1) % ring.length]!;
    // A corner exactly at `lat` counts as below it, so two edges that meet there aren't both
    // counted by mistake. Level edges fail the first test, which keeps `y2 - y1` from being zero.
    if (y1 > lat !== y2 > lat && lon < x1 + ((lat - y1) / (y2 - y1)) * (x2 - x1)) inside = !inside;
  });
  return inside;
}

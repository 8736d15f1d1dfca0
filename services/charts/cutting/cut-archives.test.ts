import { mkdir, mkdtemp, readdir, rm, truncate, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { squareAround } from '../../../tiling/charts/coverage.ts';
import { decodeTile } from '../../../tiling/decode-tile.ts';
import type { ChartFeature } from '../../../tiling/feature-files.ts';
import { TileArchive } from '../../../tiling/tile-archive.ts';
import { archivePath, cutArchives } from './cut-archives.ts';
import { DAMAGED, KeptResults } from './kept-results.ts';

let folder: string;
let keptFolder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'cut-'));
  keptFolder = join(folder, 'kept');
  await mkdir(keptFolder);
  // To cut the world takes long.
  await new KeptResults(keptFolder).of('world', async () => []);
});
afterEach(() => rm(folder, { recursive: true }));

async function cut(...files: ChartFeature[][]) {
  const featureFiles = files.map((_, i) => join(folder, `${i}.ndjson.gz`));
  for (const [i, features] of files.entries()) {
    const lines = features.map((feature) => JSON.stringify(feature));
    await writeFile(featureFiles[i]!, gzipSync(lines.join('\n')));
  }
  return cutArchives({ featureFiles, folder, keptFolder, metadata: () => ({}), log: () => {} });
}

async function tileAt(z: number, x: number, y: number) {
  const archive = await TileArchive.open(archivePath(folder, 'NOAA_ENC'));
  const tile = await archive.tile(z, x, y);
  await archive.close();
  return tile ? decodeTile(tile, z, x, y) : {};
}

it('cuts a chart whose name tells no purpose, and refuses damaged results and one cell in two files', async () => {
  const buoy: ChartFeature = {
    class: 'BOYLAT',
    geometry: { type: 'Point', coordinates: [8.4, 49.5] },
    properties: { _cell_id: 'DE9RH412' },
  };
  expect((await cut([buoy])).files).toMatchObject([{ cells: ['DE9RH412'] }]);
  expect(await tileAt(0, 0, 0)).toHaveProperty('BOYLAT');
  const kept = new KeptResults(keptFolder);
  for (const name of await readdir(keptFolder)) {
    const [tile] = [await kept.get<{ data?: unknown }[]>(name)].flat();
    if (tile?.data) await truncate(join(keptFolder, name));
  }
  await expect(cut([buoy])).rejects.toThrow(DAMAGED);
  // Like an edition beside its successor.
  await expect(cut([buoy], [buoy])).rejects.toThrow(/0.*1.*both hold DE9RH412/);
});

it('closes the gap between two scales where a file holds cells of several purposes', async () => {
  const chart = (_cell_id: string, half: number, SCAMIN: number): ChartFeature[] => [
    {
      class: 'M_COVR',
      geometry: { type: 'Polygon', coordinates: [...squareAround([-71, 41], half).rings] },
      properties: { _cell_id, CATCOV: 1 },
    },
    {
      class: 'CBLSUB',
      geometry: {
        type: 'LineString',
        coordinates: [
          [-71.05, 41],
          [-70.95, 41],
        ],
      },
      properties: { _cell_id, SCAMIN },
    },
  ];
  const harbour = chart('ZV5WX22M', 0.001, 11_999).slice(0, 1);
  await cut([...chart('ZV3AT10M', 1, 699_999), ...harbour], chart('ZV4AT10M', 0.1, 21_999));
  const { CBLSUB = [] } = await tileAt(10, 310, 383);
  expect(CBLSUB.map(({ properties }) => properties?._cell_id)).toContain('ZV4AT10M');
});

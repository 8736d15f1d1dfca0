import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { PMTiles, zxyToTileId } from 'pmtiles';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type ArchiveTile, writeArchive } from './archive.ts';
import { fileSource } from './tile-archive.ts';

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'archive-'));
});
afterAll(() => rm(folder, { recursive: true }));

const about = {
  minZoom: 0,
  maxZoom: 9,
  bounds: [-72, 41, -70, 43] as [number, number, number, number],
  metadata: { attribution: 'Küste · test' },
};
const tile = (text: string) => gzipSync(text);

async function readBack(tiles: ArchiveTile[]) {
  const path = join(folder, `${Math.random()}.pmtiles`);
  await writeArchive(path, tiles, about);
  const { source, close } = await fileSource(path);
  const archive = new PMTiles(source);
  const textAt = async (z: number, x: number, y: number) => {
    const found = await archive.getZxy(z, x, y);
    return found && Buffer.from(found.data).toString();
  };
  return { archive, textAt, close };
}

it('gives back single tiles, runs of equal tiles and what it was told about them', async () => {
  const sea = { id: zxyToTileId(2, 1, 1), run: 1, data: tile('coast') };
  const below = 4 * (sea.id - zxyToTileId(2, 0, 0)) + zxyToTileId(3, 0, 0);
  const { archive, textAt, close } = await readBack([
    { id: 0, run: 1, data: tile('world') },
    sea,
    { id: below, run: 4, data: tile('open sea') },
  ]);
  expect(await textAt(0, 0, 0)).toBe('world');
  expect(await textAt(2, 1, 1)).toBe('coast');
  expect(await Promise.all([2, 3].flatMap((x) => [2, 3].map((y) => textAt(3, x, y))))).toEqual(
    Array(4).fill('open sea'),
  );
  expect(await textAt(3, 4, 2)).toBeUndefined();
  expect(await archive.getMetadata()).toEqual(about.metadata);
  const header = await archive.getHeader();
  expect(header).toMatchObject({
    minZoom: 0,
    maxZoom: 9,
    minLon: -72,
    maxLat: 43,
    numTileContents: 3,
  });
  await close();
});

it('finds every tile of an archive whose directory needs leaves', async () => {
  const first = zxyToTileId(9, 0, 0);
  const start = tile('');
  const tiles = Array.from({ length: 40_000 }, (_, i) => ({
    id: first + 3 * i,
    run: 1,
    data: Buffer.concat([start, Buffer.from(`${i % 9000}`)]),
  }));
  tiles[39_999]!.data = tile('the last');
  tiles[20_000]!.data = tile('the middle');
  const { archive, close } = await readBack(tiles);
  const header = await archive.getHeader();
  expect(header).toMatchObject({ numAddressedTiles: 40_000, numTileContents: 9002 });
  expect(header.rootDirectoryLength).toBeLessThanOrEqual(16_384 - 127);
  const { tileIdToZxy } = await import('pmtiles');
  for (const [i, text] of [
    [20_000, 'the middle'],
    [39_999, 'the last'],
  ] as const) {
    const [z, x, y] = tileIdToZxy(first + 3 * i);
    expect(Buffer.from((await archive.getZxy(z, x, y))!.data).toString()).toBe(text);
  }
  await close();
});

it('refuses a tile that comes twice instead of writing an archive that loses one', async () => {
  const tiles = [5, 4].map((id) => ({ id, run: 2, data: tile('') }));
  await expect(writeArchive(join(folder, 'bad'), tiles, about)).rejects.toThrow('comes twice');
});

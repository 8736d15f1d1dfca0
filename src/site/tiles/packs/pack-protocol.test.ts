import { beforeEach, expect, it, vi } from 'vitest';
import {
  clearPackReaders,
  mountedPackReader,
  mountedPackReaders,
  mountPackReader,
  type PackReader,
  packTileUrl,
  servePackTile,
  setOtherTiles,
  unmountPackReader,
} from './pack-protocol.ts';
import { newPackRecord } from './pack-record.ts';

beforeEach(clearPackReaders);

const packRecord = (region: string, source: string) =>
  newPackRecord(
    {
      region,
      source,
      buildId: 'b1',
      buildTag: 'a1',
      format: 'pmtiles',
      expectedBytes: 1,
      expectedSha256: null,
    },
    0,
  );

/** A pack of one tile set that holds the named tiles; a tile named "broken" fails. */
function packOf(region: string, tiles: Record<string, string>, source = 'NOAA_ENC'): PackReader {
  return {
    region,
    source,
    pack: packRecord(region, source),
    minZoom: 0,
    maxZoom: 14,
    async readTile(z, x, y) {
      const text = tiles[`${z}/${x}/${y}`];
      if (text === 'broken') throw new Error(`${region} can't be read`);
      return text === undefined ? null : new TextEncoder().encode(text);
    },
  };
}

const served = async (place: string) =>
  new TextDecoder().decode((await servePackTile(`zavopack://NOAA_ENC/${place}.mvt`)).data);

it('gives the first tile that a mounted pack holds, and asks elsewhere for the rest', async () => {
  mountPackReader(packOf('north', { '1/0/0': 'north' }));
  mountPackReader(packOf('south', { '1/0/0': 'south', '1/0/1': 'south' }));
  expect([await served('1/0/0'), await served('1/0/1')]).toEqual(['north', 'south']);
  await expect(served('1/1/1')).rejects.toThrow('no pack on this device holds NOAA_ENC 1/1/1');
  setOtherTiles('NOAA_ENC', async ({ z, x, y }) => new TextEncoder().encode(`${z}${x}${y}`).buffer);
  expect([await served('1/1/1'), await served('1/0/1')]).toEqual(['111', 'south']);
});

it('takes the pack of a whole tile set at its word: where it has no tile, there is no chart', async () => {
  mountPackReader(packOf('NOAA_ENC', { '1/0/0': 'chart' }));
  setOtherTiles('NOAA_ENC', async () => Promise.reject(new Error('asked elsewhere')));
  expect([await served('1/0/0'), await served('1/1/1')]).toEqual(['chart', '']);
});

it('asks elsewhere for a tile with a fault, also where missing ones are to stay missing', async () => {
  mountPackReader(packOf('north', { '1/0/0': 'north', '1/0/1': 'broken' }));
  const elsewhere = async () => new TextEncoder().encode('service').buffer;
  setOtherTiles('NOAA_ENC', elsewhere, { onlyUnreadable: true });
  expect([await served('1/0/0'), await served('1/0/1')]).toEqual(['north', 'service']);
  await expect(served('1/1/1')).rejects.toThrow('no pack on this device holds NOAA_ENC 1/1/1');
});

it('goes round a pack that is lost, and reports it once for each mounting', async () => {
  const lost = vi.fn();
  const north = packOf('north', { '1/0/0': 'broken', '1/0/1': 'broken' });
  mountPackReader(north, lost);
  mountPackReader(packOf('south', { '1/0/0': 'south' }));
  expect([await served('1/0/0'), await served('1/0/0')]).toEqual(['south', 'south']);
  await expect(served('1/0/1')).rejects.toThrow("north can't be read");
  expect(lost.mock.calls).toEqual([[north, new Error("north can't be read")]]);
  mountPackReader(north, lost);
  await served('1/0/0');
  expect(lost).toHaveBeenCalledTimes(2);
  expect(mountedPackReader('NOAA_ENC')).toBe(north);

  unmountPackReader('NOAA_ENC', 'north');
  expect(mountedPackReaders('NOAA_ENC').map(({ region }) => region)).toEqual(['south']);
  unmountPackReader('NOAA_ENC');
  await expect(served('1/0/0')).rejects.toThrow('no pack is mounted for NOAA_ENC');
  await expect(servePackTile('zavopack://NOAA_ENC/7/36/50.mvt?v=1')).rejects.toThrow(
    'not a pack tile URL: zavopack://NOAA_ENC/7/36/50.mvt?v=1',
  );
});

it.each([
  ['https://t.example/v1/tiles/NOAA_ENC/7/36/50.mvt?v=abc', 'zavopack://NOAA_ENC/7/36/50.mvt'],
  ['https://t.example/v1/tiles/ZAVO_LAND/7/36/50.mvt', null],
  ['https://t.example/v1/tiles/NOAA_ENC/night/7/36/50.mvt', null],
  ['https://t.example/v1/tiles/NOAA_ENC/7/36/50.png', null],
])('%s', (url, expected) => {
  expect(packTileUrl(url, 'NOAA_ENC')).toBe(expected);
});

import 'fake-indexeddb/auto';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { beforeEach, expect, it, vi } from 'vitest';
import { writeArchive } from '../../../../tiling/archive.ts';
import { memoryFiles, trialPlatform } from '../../offline/trial-packs.fixture.ts';
import { resolveChartSource } from './chart-source.ts';
import { clearPackReaders, mountedPackReaders, servePackTile } from './pack-protocol.ts';
import { newPackRecord } from './pack-record.ts';
import { PackStore } from './pack-store.ts';

beforeEach(clearPackReaders);

/** A chart that is drawn from a whole pack with one tile, whose disk the test steers. */
async function drawnPack() {
  const folder = mkdtempSync(join(tmpdir(), 'pack-'));
  const file = join(folder, 'a');
  await writeArchive(file, [{ id: 0, run: 1, data: gzipSync('chart') }], {
    minZoom: 0,
    maxZoom: 6,
    bounds: [-180, -85, 180, 85],
    metadata: {},
  });
  const bytes = new Uint8Array(readFileSync(file));
  rmSync(folder, { recursive: true });

  const { disk, files } = memoryFiles();
  const faults: Error[] = [];
  const readRange: typeof files.readRange = async (...range) => {
    const fault = faults.shift();
    if (fault) throw fault;
    return files.readRange(...range);
  };
  const platform = trialPlatform({ ...files, readRange });
  const build = { region: 'NOAA_ENC', buildId: 'b1', buildTag: 'a1', format: 'pmtiles' } as const;
  const pack = newPackRecord({ ...build, expectedBytes: bytes.length, expectedSha256: null }, 0);
  disk.set(pack.path, bytes);
  const store = new PackStore(platform);
  await store.put('u', { ...pack, state: 'ready' });
  const scope = { userId: 'u', region: 'NOAA_ENC', liveBuildTag: null, preferPack: true };
  await resolveChartSource({ platform, ...scope });
  const tile = async () =>
    new TextDecoder().decode((await servePackTile('zavopack://NOAA_ENC/0/0/0.mvt')).data);
  const standing = async () => [
    (await store.list('u'))[0]?.state,
    mountedPackReaders('NOAA_ENC').length,
  ];
  return { disk, path: pack.path, faults, tile, standing };
}

it('keeps a pack whose file is whole, whatever a read of it meets', async () => {
  const { faults, tile, standing } = await drawnPack();
  const fault = new Error('input/output error');
  faults.push(fault);
  expect(await tile()).toBe('chart');
  faults.push(fault, fault);
  await expect(tile()).rejects.toThrow('NOAA_ENC 0/0/0');
  expect([await tile(), await standing()]).toEqual(['chart', ['ready', 1]]);
});

it('gives up a pack whose file is gone or no longer whole', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  for (const spoil of ['gone', 'cut']) {
    const { disk, path, faults, tile, standing } = await drawnPack();
    if (spoil === 'gone') disk.delete(path);
    else disk.set(path, disk.get(path)!.slice(0, 100));
    faults.push(new Error('input/output error'));
    await expect(tile()).rejects.toThrow();
    await vi.waitFor(async () => expect(await standing()).toEqual(['failed', 0]));
  }
});

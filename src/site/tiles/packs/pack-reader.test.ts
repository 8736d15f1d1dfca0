import 'fake-indexeddb/auto';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { beforeEach, expect, it, vi } from 'vitest';
import { writeArchive } from '../../../../tiling/archive.ts';
import { memoryFiles, trialPlatform } from '../../offline/trial-packs.fixture.ts';
import { loadPartsAhead } from '../../ui/loaded-later.tsx';
import { resolveChartSource } from './chart-source.ts';
import { clearPackReaders, mountedPackReaders, servePackTile } from './pack-protocol.ts';
import { newPackRecord } from './pack-record.ts';
import { PackStore } from './pack-store.ts';

const fetched = vi.hoisted(() => vi.fn());
vi.mock('pmtiles', (original) => {
  fetched();
  return original();
});

beforeEach(clearPackReaders);

it('has what reads packs before the first one is opened, which may be at sea', async () => {
  await loadPartsAhead();
  expect(fetched).toHaveBeenCalled();
});

async function packWith(tile: string) {
  const folder = mkdtempSync(join(tmpdir(), 'pack-'));
  const file = join(folder, 'a');
  await writeArchive(file, [{ id: 0, run: 1, data: gzipSync(tile) }], {
    minZoom: 0,
    maxZoom: 6,
    bounds: [-180, -85, 180, 85],
    metadata: {},
  });
  const bytes = new Uint8Array(readFileSync(file));
  rmSync(folder, { recursive: true });
  return bytes;
}

/** A chart that is drawn from a whole pack with one tile, whose disk the test steers. */
async function drawnPack() {
  const { disk, files } = memoryFiles();
  const faults: (Error | Promise<Error>)[] = [];
  const readRange: typeof files.readRange = async (...range) => {
    const fault = await faults.shift();
    if (fault) throw fault;
    return files.readRange(...range);
  };
  const platform = trialPlatform({ ...files, readRange });
  const store = new PackStore(platform);
  await store.clearAccount('u');
  const scope = { userId: 'u', region: 'NOAA_ENC', liveBuildTag: null, preferPack: true };
  /** Has a build aboard, and the chart choose its source anew. */
  const add = async (buildId: string, tile: string) => {
    const bytes = await packWith(tile);
    const build = { region: 'NOAA_ENC', buildId, buildTag: buildId, format: 'pmtiles' } as const;
    const size = { expectedBytes: bytes.length, expectedSha256: null };
    const pack = newPackRecord({ ...build, ...size }, Number(buildId.slice(1)));
    disk.set(pack.path, bytes);
    await store.put('u', { ...pack, state: 'ready' });
    await resolveChartSource({ platform, ...scope });
    return pack;
  };
  const { path } = await add('b1', 'chart');
  const tile = async () =>
    new TextDecoder().decode((await servePackTile('zavopack://NOAA_ENC/0/0/0.mvt')).data);
  const standing = async () => [
    (await store.list('u'))[0]?.state,
    mountedPackReaders('NOAA_ENC').length,
  ];
  return { disk, path, faults, add, tile, standing };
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

it('draws the newer of two builds, also when a late read tells that the older one is gone', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { disk, path, faults, add, tile, standing } = await drawnPack();
  let fail = (_: Error) => {};
  faults.push(new Promise((resolve) => (fail = resolve)));
  const late = tile();
  await vi.waitFor(() => expect(faults).toEqual([]));
  await add('b2', 'newer chart');
  disk.delete(path);
  fail(new Error('input/output error'));
  await expect(late).rejects.toThrow();
  await vi.waitFor(async () => expect(await standing()).toEqual(['failed', 1]));
  expect(await tile()).toBe('newer chart');
});

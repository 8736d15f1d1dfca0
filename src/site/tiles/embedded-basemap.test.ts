import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';
import { EmbeddedBasemap } from '../../../desktop/src/chart-store/embedded-basemap.ts';
import { writeArchive } from '../../../tiling/archive.ts';
import type { BasemapBridge } from '../../desktop-bridge/desktop-bridge.ts';
import {
  BASEMAP_BUNDLE_CREDIT,
  BASEMAP_BUNDLE_LAYERS,
  BASEMAP_BUNDLE_SCHEMA,
} from '../../portrayal/catalogue/basemap-bundle.ts';
import { mountEmbeddedBasemap, openEmbeddedBasemap, serveBasemapTile } from './embedded-basemap.ts';
import { openWorldBasemap } from './world-basemap.ts';

let folder: string;

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'basemap-'));
});
afterAll(() => rmSync(folder, { recursive: true }));
afterEach(() => mountEmbeddedBasemap(null));

const CONTRACT = {
  attribution: BASEMAP_BUNDLE_CREDIT,
  vector_layers: [...BASEMAP_BUNDLE_LAYERS].reverse().map((id) => ({ id })),
  'zavo:schema': BASEMAP_BUNDLE_SCHEMA,
  'zavo:build_tag': 'w1',
};

/** The core's reader over an archive whose one tile is the whole world at zoom 0. */
async function archive(name: string, metadata: object = {}, maxZoom = 6): Promise<BasemapBridge> {
  const basemap = new EmbeddedBasemap(join(folder, name));
  await writeArchive(basemap.path, [{ id: 0, run: 1, data: gzipSync('the world') }], {
    minZoom: 0,
    maxZoom,
    bounds: [-180, -85, 180, 85],
    metadata: { ...CONTRACT, ...metadata },
  });
  return basemap as BasemapBridge;
}

it('serves the tiles of an archive that keeps the contract', async () => {
  const opened = await openEmbeddedBasemap(await archive('good'));
  if (opened.kind !== 'open') throw new Error(JSON.stringify(opened));
  expect(opened.basemap).toMatchObject({
    buildTag: 'w1',
    tiles: 'zavobase://ZAVO_BASE/{z}/{x}/{y}.mvt',
    attribution: BASEMAP_BUNDLE_CREDIT,
  });
  const world = 'zavobase://ZAVO_BASE/0/0/0.mvt';
  await expect(serveBasemapTile(world)).rejects.toThrow('no embedded basemap is mounted');
  mountEmbeddedBasemap(opened.basemap);
  const text = async (url: string) => new TextDecoder().decode((await serveBasemapTile(url)).data);
  expect([await text(world), await text('zavobase://ZAVO_BASE/3/4/2.mvt')]).toEqual([
    'the world',
    '',
  ]);
  await expect(serveBasemapTile('zavobase://ZAVO_LAND/3/4/2.mvt')).rejects.toThrow(
    'not an embedded basemap URL: zavobase://ZAVO_LAND/3/4/2.mvt',
  );
});

it.each<[string, object, number, RegExp]>([
  ['zoom', {}, 7, /^the embedded archive is z0–7, not z0–6\. The ceiling is the licence/],
  [
    'schema',
    { 'zavo:schema': undefined },
    6,
    /^the embedded archive declares schema undefined, not zavo/,
  ],
  [
    'layers',
    { vector_layers: [...CONTRACT.vector_layers, { id: 'x' }] },
    6,
    /holds layers \["base_boundary",.*"x"\], not \["base_earth"/,
  ],
  [
    'credit',
    { attribution: 'me' },
    6,
    /^the embedded archive credits "me", and this client renders "©/,
  ],
])('refuses an archive of another %s', async (name, metadata, maxZoom, reason) => {
  const opened = await openEmbeddedBasemap(await archive(name, metadata, maxZoom));
  expect(opened).toEqual({ kind: 'refused', reason: expect.stringMatching(reason) });
});

it('tells a missing archive from a broken one', async () => {
  const missing = new EmbeddedBasemap(join(folder, 'nowhere'));
  const notFound = {
    status: 'error',
    code: 'NotFoundError',
    message: `no embedded basemap at "${missing.path}"`,
  };
  expect(await missing.size()).toEqual(notFound);
  expect(await openEmbeddedBasemap(missing as BasemapBridge)).toEqual({ kind: 'absent' });

  const broken = await archive('broken');
  writeFileSync((broken as EmbeddedBasemap).path, 'not an archive at all'.repeat(10));
  expect(await openEmbeddedBasemap(broken)).toMatchObject({
    kind: 'refused',
    reason: expect.stringMatching(/^the embedded archive could not be read: /),
  });
});

it('reads ranges of the archive up to its end', async () => {
  const basemap = await archive('ranges');
  const { value: size } = (await basemap.size()) as { value: number };
  const range = async (offset: number, length: number) => {
    const answer = await basemap.readRange(offset, length);
    return answer.status === 'ok' ? answer.value.length : answer.message;
  };
  expect(await Promise.all([range(0, 0), range(size, 5), range(size - 3, 5), range(0, 8)])).toEqual(
    [0, 0, 3, 8],
  );
  expect(await range(1.5, 1)).toBe('readRange offset 1.5 is not a non-negative integer');
  expect(await range(0, -1)).toBe('readRange length -1 is not a non-negative integer');
});

it('is silently absent outside the desktop application', async () => {
  const warn = vi.spyOn(console, 'warn');
  expect(await openWorldBasemap()).toBeNull();
  expect(warn).not.toHaveBeenCalled();
});

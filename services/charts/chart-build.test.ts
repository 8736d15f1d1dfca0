import { mkdtemp, rm, truncate, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { ensureChartBuild } from './chart-build.ts';
import { cutArchives } from './cutting/cut-archives.ts';
import { DAMAGED } from './cutting/kept-results.ts';

vi.mock('./cutting/cut-archives.ts', () => ({
  cutArchives: vi.fn(async () => ({ files: [], world: [] })),
}));

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'builds-'));
});
afterAll(() => rm(folder, { recursive: true }));

it('cuts the charts again whose build a power cut left without its last word', async () => {
  const cell = join(folder, 'cell.ndjson.gz');
  const buoy = {
    class: 'BOYLAT',
    geometry: { type: 'Point', coordinates: [-80.67, 32.4] },
    properties: { _cell_id: 'US5SC21M' },
  };
  await writeFile(cell, gzipSync(JSON.stringify(buoy)));
  const said: string[] = [];
  const build = () =>
    ensureChartBuild({
      folder: join(folder, 'charts'),
      extraFeatureFiles: [cell],
      hasSample: false,
      log: (line) => said.push(line),
    });
  const first = await build();
  expect(await build()).toEqual(first);
  expect(said).toHaveLength(1);
  await truncate(join(first.folder, 'finished'));
  vi.mocked(cutArchives).mockRejectedValueOnce(new Error(DAMAGED));
  expect(await build()).toEqual(first);
  expect(said).toHaveLength(2);
});

import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { expect, it } from 'vitest';
import { readChartedFeatures } from './charted-features.ts';

it('tells of each charted feature what is known of its cell', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'features-'));
  const geometry = { type: 'Point', coordinates: [-71, 42] };
  const write = async (name: string, features: { class: string; properties: object }[]) => {
    const lines = features.map((feature) => JSON.stringify({ ...feature, geometry })).join('\n');
    await writeFile(join(folder, name), gzipSync(lines));
    return join(folder, name);
  };
  const files = [
    await write('sample', [
      { class: 'BOYLAT', properties: { _cell_id: 'ZV5WX22M' } },
      { class: 'land_town', properties: { name: 'Wexcombe' } },
    ]),
    await write('own', [{ class: 'HRBFAC', properties: { _cell_id: 'US5SC21M' } }]),
  ];
  const found = [];
  for await (const { class: name, cell } of readChartedFeatures(files)) found.push({ name, cell });
  await rm(folder, { recursive: true });
  const unknown = { edition: null, update_number: null, issue_date: null, scale: null };
  expect(found).toEqual([
    {
      name: 'BOYLAT',
      cell: {
        cell_id: 'ZV5WX22M',
        edition: 3,
        update_number: 1,
        issue_date: '2025-03-01',
        scale: 12_000,
        chart_source: 'Invented sample',
      },
    },
    { name: 'HRBFAC', cell: { cell_id: 'US5SC21M', ...unknown, chart_source: 'NOAA ENC' } },
  ]);
});

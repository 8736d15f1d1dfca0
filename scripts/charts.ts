import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { ensureChartBuild } from '../services/charts/chart-build.ts';
import { unnamedOfficesOf } from '../services/charts/producers.ts';
import { publishCharts } from '../services/charts/publishing/publish.ts';
import { counted } from '../src/lib/counted.ts';
import { PROJECT_ROOT } from '../src/node/project-root.ts';
import { fail } from './install.mjs';

// `npm run charts -- CELLS…`: the named cells, and nothing else, as any web host can serve them.

const FOLDER = join(PROJECT_ROOT, 'dist-charts');

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { office: { type: 'string' } },
});
if (positionals.length === 0) fail('Name the chart cells: npm run charts -- cells/*.ndjson.gz');
const address = process.env.TILE_WORKER_BASE?.trim().replace(/\/+$/, '') ?? '';

try {
  const build = await ensureChartBuild({
    folder: join(PROJECT_ROOT, '.local', 'charts'),
    extraFeatureFiles: positionals.map((file) => resolve(file)),
    hasSample: false,
    log: console.log,
  });
  if (build.ownCells.length === 0) fail('None of their features names its cell in _cell_id.');
  const unnamed = unnamedOfficesOf(build.ownCells);
  if (unnamed.length > 0 && !values.office) {
    fail(`Whose charts are those of ${unnamed.join(', ')}? Say so: --office="Name of the office"`);
  }
  await publishCharts(build, { folder: FOLDER, address, office: values.office, log: console.log });
  if (!address) {
    console.log('Without TILE_WORKER_BASE there is no dark map for the site’s pages.');
  }
  console.log(`Charts of ${counted(build.ownCells.length, 'cell')} are in ${FOLDER}`);
} catch (error) {
  fail(error instanceof Error ? error.message : String(error));
}

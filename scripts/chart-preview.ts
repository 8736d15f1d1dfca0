/**
 * Draws the chart into pictures to look at, as the application would draw it.
 *
 *     node --import tsx scripts/chart-preview.ts <folder> [--at=-76.48,38.97] [--zoom=12,14]
 *         [--table=DAY,NIGHT] [--family=s52,zavo] [--size=1440x900] [--ratio=1]
 *         [--options='{"relief":true}'] [--features=cell.ndjson.gz,…] [--tiles=<address>]
 *
 * One picture for each zoom, colour table and family. Without --at it looks at the sample harbour.
 * --features adds charts to the sample's; --tiles asks a chart service that already runs.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { ChartPictures } from '../e2e/support/chart-pictures.ts';
import { startCharts } from '../services/charts/index.ts';
import { TileTokens } from '../services/tile-tokens.ts';
import type { ColourTableName } from '../src/portrayal/catalogue/colour-tables.ts';
import type { SymbolFamily } from '../src/portrayal/style/chart-style.ts';

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    at: { type: 'string', default: '-71.03,42.357' },
    zoom: { type: 'string', default: '12' },
    table: { type: 'string', default: 'DAY' },
    family: { type: 'string', default: 's52' },
    size: { type: 'string', default: '1440x900' },
    ratio: { type: 'string', default: '1' },
    options: { type: 'string', default: '{}' },
    features: { type: 'string', default: '' },
    tiles: { type: 'string' },
  },
});
const [folder] = positionals;
if (!folder) {
  console.error('Name the folder for the pictures: chart-preview.ts <folder>');
  process.exit(2);
}
mkdirSync(folder, { recursive: true });

const dataDir = resolve('.local/preview');
const tileTokens = TileTokens.fromFile(join(dataDir, 'keys', 'tile-tokens'));
const extraFeatureFiles = values.features
  .split(',')
  .filter(Boolean)
  .map((file) => resolve(file));
const charts = values.tiles
  ? null
  : await startCharts({ port: 0, dataDir, tileTokens, extraFeatureFiles, log: console.log });
const pictures = await ChartPictures.open(values.tiles ?? charts?.url ?? '', tileTokens);
try {
  const [longitude = 0, latitude = 0] = values.at.split(',').map(Number);
  const [width = 1440, height = 900] = values.size.split('x').map(Number);
  for (const table of values.table.split(',') as ColourTableName[]) {
    for (const family of values.family.split(',') as SymbolFamily[]) {
      for (const zoom of values.zoom.split(',').map(Number)) {
        const { png, notes } = await pictures.draw({
          center: [longitude, latitude],
          zoom,
          table,
          family,
          width,
          height,
          pixelRatio: Number(values.ratio),
          options: JSON.parse(values.options),
        });
        const picture = join(folder, `${table}-${family}-${zoom}.png`);
        writeFileSync(picture, png);
        console.log([picture, ...notes].join('\n  '));
      }
    }
  }
} finally {
  await pictures.close();
  await charts?.close();
}

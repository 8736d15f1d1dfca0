/**
 * Draws sheets of symbols to look at: every drawing of a module, in one picture per colour table,
 * at four, two and one times its size on the chart, over deep water, shoal water and land.
 *
 *     node --import tsx scripts/symbol-sheet.ts <folder> [module.ts …] [--tables=DAY,NIGHT]
 *
 * Without modules, all point symbols in src/site/portrayal/artwork are drawn.
 */
import { mkdirSync, readdirSync } from 'node:fs';
import { basename, join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { chromium } from 'playwright-core';
import { svgPixelSize, themeSymbolSvg } from '../src/site/portrayal/artwork/symbol-theming.ts';
import {
  type ColourTableName,
  S52_COLOUR_TABLES,
} from '../src/site/portrayal/catalogue/colour-tables.ts';
import { resolveColourToken } from '../src/site/portrayal/catalogue/colours.ts';
import { findChromium } from './chromium.mjs';

const ARTWORK = 'src/site/portrayal/artwork';

/** Every drawing among a module's exported tables. */
async function drawingsOf(module: string): Promise<[name: string, svg: string][]> {
  const exported: Record<string, unknown> = await import(pathToFileURL(resolve(module)).href);
  return Object.values(exported)
    .filter((table): table is object => typeof table === 'object' && table !== null)
    .flatMap((table) => Object.entries(table))
    .filter((entry): entry is [string, string] => String(entry[1]).startsWith('<svg'));
}

function sheetPage(drawings: readonly [string, string][], table: ColourTableName): string {
  const colour = (token: string) => resolveColourToken(token, table);
  const cells = drawings.map(([name, svg]) => {
    const themed = themeSymbolSvg(svg, table);
    const { w, h } = svgPixelSize(svg) ?? { w: 32, h: 32 };
    const image = (times: number) =>
      `<img width="${w * times}" height="${h * times}" src="data:image/svg+xml,${encodeURIComponent(themed)}">`;
    const small = ['DEPVS', 'LANDA'].map(
      (ground) => `<span style="background:${colour(ground)}">${image(2)}${image(1)}</span>`,
    );
    return `<figure><span style="background:${colour('DEPDW')}">${image(4)}</span><div>${small.join('')}</div><figcaption>${name}</figcaption></figure>`;
  });
  return `<style>
    body { margin: 8px; font: 12px sans-serif; display: flex; flex-wrap: wrap; gap: 8px; }
    figure { margin: 0; border: 1px solid #999; display: grid; grid-template-columns: auto auto; align-self: start; }
    figure > span, div > span { display: flex; align-items: center; }
    figcaption { grid-column: span 2; text-align: center; padding: 2px; }
  </style>${cells.join('')}`;
}

const words = process.argv.slice(2);
const [folder, ...modules] = words.filter((word) => !word.startsWith('--'));
if (!folder) {
  console.error('Name the folder for the sheets: symbol-sheet.ts <folder> [module.ts …]');
  process.exit(2);
}
const allTables = Object.keys(S52_COLOUR_TABLES) as ColourTableName[];
const asked = words.find((word) => word.startsWith('--tables='))?.slice('--tables='.length);
const tables = asked ? allTables.filter((table) => asked.split(',').includes(table)) : allTables;
const sources = modules.length
  ? modules
  : readdirSync(ARTWORK)
      .filter((file) => /^points-.*(?<!\.test)\.ts$/.test(file))
      .map((file) => join(ARTWORK, file));

mkdirSync(folder, { recursive: true });
const browser = await chromium.launch({ executablePath: findChromium(), args: ['--no-sandbox'] });
try {
  const page = await browser.newPage({ viewport: { width: 1500, height: 200 } });
  for (const source of sources) {
    const drawings = await drawingsOf(source);
    for (const table of tables) {
      await page.setContent(sheetPage(drawings, table));
      const sheet = join(folder, `${basename(source, '.ts')}-${table}.png`);
      await page.screenshot({ path: sheet, fullPage: true });
      console.log(`${sheet}: ${drawings.length} drawings`);
    }
  }
} finally {
  await browser.close();
}

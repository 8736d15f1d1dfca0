/**
 * Draws sheets of chart images to look at, one picture for each family and colour table: every
 * image at four, two and one times its official size, over deep water, shoal water and land.
 *
 *     node --import tsx scripts/symbol-sheet.ts <folder> [--family=s52,zavo] [--table=DAY,NIGHT]
 *         [--names=BOY,TOPMAR]
 *
 * The families are s52, s101, zavo and raster, and patterns: areas and lines, repeated as on the
 * chart. Names are the beginnings of those to draw.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { chromium } from 'playwright-core';
import type { SymbolImageSpec } from '../src/lib/map/image-sheets.ts';
import { findBrowser } from '../src/node/find-browser.ts';
import { SPRITE_SVGS } from '../src/portrayal/artwork/sprites.ts';
import {
  type ColourTableName,
  S52_COLOUR_TABLES,
} from '../src/portrayal/catalogue/colour-tables.ts';
import { resolveColourToken } from '../src/portrayal/catalogue/colours.ts';
import { familyImageIds, symbolImageSpec } from '../src/site/map/canvas/symbol-image-specs.ts';

const FAMILIES = ['s52', 's101', 'zavo', 'raster', 'patterns'] as const;
type Family = (typeof FAMILIES)[number];

/** Pixels of the screen, of 0.26 mm, to one of the map's at icon size 1. */
const OFFICIAL_SIZE = 0.6;

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    family: { type: 'string', default: FAMILIES.join() },
    table: { type: 'string', default: Object.keys(S52_COLOUR_TABLES).join() },
    names: { type: 'string', default: '' },
  },
});
const [folder] = positionals;
if (!folder) {
  console.error('Name the folder for the sheets: symbol-sheet.ts <folder>');
  process.exit(2);
}

const isPattern = (id: string) => /^(AP|LC):/.test(id);

function idsOf(family: Family): string[] {
  const official = Object.keys(SPRITE_SVGS).filter((id) => !id.startsWith('SL:'));
  if (family === 'patterns') return official.filter(isPattern);
  return family === 's52' ? official.filter((id) => !isPattern(id)) : familyImageIds(family);
}

const withoutPrefix = (id: string) => id.replace(/^\w+:/, '');

function sheetPage(ids: readonly string[], table: ColourTableName): string {
  const ground = (token: string) => `background-color:${resolveColourToken(token, table)}`;
  const figures = ids.flatMap((id) => {
    const image = symbolImageSpec(id, table);
    if (!image) return [];
    const drawn = isPattern(id)
      ? `<span style="${ground('DEPVS')};${repeated(id, image)}"></span>`
      : [
          `<span style="${ground('DEPDW')}">${picture(image, 4)}</span>`,
          ...['DEPVS', 'LANDA'].map(
            (token) =>
              `<span style="${ground(token)}">${picture(image, 2)}${picture(image, 1)}</span>`,
          ),
        ].join('');
    return [`<figure>${drawn}<figcaption>${withoutPrefix(id)}</figcaption></figure>`];
  });
  return `<style>
    body { margin: 8px; font: 12px sans-serif; display: flex; flex-wrap: wrap; gap: 8px; }
    figure { margin: 0; border: 1px solid #999; display: grid; grid-template-columns: auto auto; }
    span { display: flex; align-items: center; }
    span:first-child { grid-row: span 2; }
    figcaption { grid-column: span 2; text-align: center; padding: 2px; }
  </style>
  <svg width="0" height="0" style="position: absolute"><filter id="tinted"><feComponentTransfer>
    <feFuncA type="linear" slope="16" intercept="-11.5"/>
  </feComponentTransfer></filter></svg>${figures.join('')}`;
}

const address = ({ svg }: SymbolImageSpec) => `data:image/svg+xml,${encodeURIComponent(svg)}`;

/** Tinted images are fields of distances: the filter finds their edges, as the renderer does. */
function picture(image: SymbolImageSpec, times: number): string {
  const width = (image.width / image.pixelRatio) * OFFICIAL_SIZE * times;
  const edge = image.sdf ? ' style="filter: url(#tinted)"' : '';
  return `<img width="${width}" src="${address(image)}"${edge}>`;
}

function repeated(id: string, image: SymbolImageSpec): string {
  const [width, height] = [image.width / image.pixelRatio, image.height / image.pixelRatio];
  // Lines are drawn for a renderer that mirrors them.
  const size = id.startsWith('LC:')
    ? `width:560px;height:${height}px;transform:scaleY(-1)`
    : 'width:180px;height:180px';
  return `${size};background-size:${width}px;background-image:url('${address(image)}')`;
}

mkdirSync(folder, { recursive: true });
const browser = await chromium.launch({ executablePath: findBrowser(), args: ['--no-sandbox'] });
try {
  const page = await browser.newPage({ viewport: { width: 2000, height: 200 } });
  const beginnings = values.names.split(',');
  for (const family of values.family.split(',') as Family[]) {
    const ids = idsOf(family).filter((id) =>
      beginnings.some((beginning) => withoutPrefix(id).startsWith(beginning)),
    );
    for (const table of values.table.split(',') as ColourTableName[]) {
      await page.setContent(sheetPage(ids, table));
      const sheet = join(folder, `${family}-${table}.png`);
      await page.screenshot({ path: sheet, fullPage: true });
      console.log(`${sheet}: ${ids.length} images`);
    }
  }
} finally {
  await browser.close();
}

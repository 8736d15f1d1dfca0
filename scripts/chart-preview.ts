/**
 * Draws the chart into pictures to look at, as the application would draw it.
 *
 *     node --import tsx scripts/chart-preview.ts <folder> [--at=-76.48,38.97] [--zoom=12,14]
 *         [--table=DAY,NIGHT] [--family=s52,zavo] [--size=1440x900] [--ratio=1]
 *         [--options='{"land":true,"base":true}'] [--features=cell.ndjson.gz,…] [--tiles=<address>]
 *
 * One picture for each zoom, colour table and family. Without --at it looks at the sample harbour.
 * --features adds charts to the sample's; --tiles asks a chart service that already runs.
 */
import { mkdirSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import type { StyleSpecification } from '@maplibre/maplibre-gl-style-spec';
import type { Page } from 'playwright-core';
import { launchBrowser } from '../e2e/support/browser.ts';
import { listen } from '../services/listen.ts';
import { TileTokens } from '../services/tile-tokens.ts';
import type { SymbolImageSpec } from '../src/lib/map/image-sheets.ts';
import { familyImageIds, symbolImageSpec } from '../src/site/chart/canvas/symbol-image-specs.ts';
import { HOUSE_ICON_SVGS } from '../src/site/portrayal/artwork/house-icons.ts';
import { SPRITE_SVGS } from '../src/site/portrayal/artwork/sprites.ts';
import type { ColourTableName } from '../src/site/portrayal/catalogue/colour-tables.ts';
import { houseIconId } from '../src/site/portrayal/palette-light.ts';
import { buildChartStyle } from '../src/site/portrayal/style/build-chart-style.ts';
import type { SymbolFamily } from '../src/site/portrayal/style/chart-style.ts';

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    at: { type: 'string', default: '-71.03,42.357' },
    zoom: { type: 'string', default: '12' },
    table: { type: 'string', default: 'DAY' },
    family: { type: 'string', default: 's52' },
    size: { type: 'string', default: '1440x900' },
    ratio: { type: 'string', default: '1' },
    options: { type: 'string', default: '{"land":true,"base":true,"dangerDepthPlacers":true}' },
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
const charts = values.tiles ? null : await startChartService();
const tileBaseUrl = values.tiles ?? charts?.url ?? '';
const renderer = await listen(createServer(serveRenderer), 0);
const browser = await launchBrowser();
try {
  const [width = 1440, height = 900] = values.size.split('x').map(Number);
  const context = await browser.newContext({
    viewport: { width, height },
    deviceScaleFactor: Number(values.ratio),
  });
  for (const table of values.table.split(',') as ColourTableName[]) {
    for (const family of values.family.split(',') as SymbolFamily[]) {
      const style = buildChartStyle(table, {
        tileBaseUrl,
        symbolSet: family,
        ...JSON.parse(values.options),
      });
      for (const zoom of values.zoom.split(',').map(Number)) {
        const page = await context.newPage();
        const notes = await draw(page, style, imagesOf(table, family), zoom);
        const picture = join(folder, `${table}-${family}-${zoom}.png`);
        await page.screenshot({ path: picture });
        await page.close();
        console.log([picture, ...notes].join('\n  '));
      }
    }
  }
} finally {
  await browser.close();
  await renderer.close();
  await charts?.close();
}

async function startChartService() {
  const { startCharts } = await import('../services/charts/index.ts');
  return startCharts({
    port: 0,
    dataDir,
    tileTokens,
    extraFeatureFiles: values.features
      ? values.features.split(',').map((file) => resolve(file))
      : [],
    log: console.log,
  });
}

function imagesOf(table: ColourTableName, family: SymbolFamily): SymbolImageSpec[] {
  const house = Object.keys(HOUSE_ICON_SVGS).map(houseIconId);
  const ids = new Set([...Object.keys(SPRITE_SVGS), ...house, ...familyImageIds(family)]);
  return [...ids].flatMap((id) => symbolImageSpec(id, table) ?? []);
}

/** The map renderer's own files, and a page to run it in. */
async function serveRenderer(
  ...[request, response]: Parameters<Parameters<typeof createServer>[1] & object>
) {
  const name = new URL(request.url ?? '/', 'http://localhost').pathname.slice(1);
  if (!/^[\w.-]+$/.test(name)) {
    response.setHeader('Content-Type', 'text/html');
    response.end('<!doctype html><div id="map" style="position:fixed;inset:0"></div>');
    return;
  }
  try {
    const file = await readFile(join('node_modules/maplibre-gl/dist', name));
    response.setHeader('Content-Type', name.endsWith('.css') ? 'text/css' : 'text/javascript');
    response.end(file);
  } catch {
    response.writeHead(404).end();
  }
}

/** Answers what went wrong: images that nobody drew, and errors. */
async function draw(
  page: Page,
  style: StyleSpecification,
  images: SymbolImageSpec[],
  zoom: number,
): Promise<string[]> {
  const expiresAt = Date.now() / 1000 + 3600;
  const token = tileTokens.seal({ region: 'NOAA_ENC', userId: 'preview', expiresAt });
  // The compiler that runs this script calls `__name` in every function, the page's included.
  await page.addInitScript('globalThis.__name = (value) => value');
  await page.goto(renderer.url);
  return page.evaluate(
    async ({ styleText, images, center, zoom, token, tileBaseUrl }) => {
      const address = './maplibre-gl.mjs';
      const maplibre: typeof import('maplibre-gl') = await import(address);
      const notes = new Set<string>();
      const pixels = await Promise.all(
        images.map(async ({ id, svg, width, height, pixelRatio, sdf }) => {
          const picture = new Image(width, height);
          picture.src = `data:image/svg+xml,${encodeURIComponent(svg)}`;
          await picture.decode().catch(() => notes.add(`undrawable image: ${id}`));
          const canvas = new OffscreenCanvas(width, height);
          const context = canvas.getContext('2d');
          context?.drawImage(picture, 0, 0, width, height);
          const data = context?.getImageData(0, 0, width, height);
          return { id, data, options: { pixelRatio, sdf } };
        }),
      );
      const map = new maplibre.Map({
        container: 'map',
        style: JSON.parse(styleText),
        center,
        zoom,
        fadeDuration: 0,
        interactive: false,
        attributionControl: false,
        canvasContextAttributes: { preserveDrawingBuffer: true },
        transformRequest: (url) => ({
          url,
          headers: url.startsWith(tileBaseUrl) ? { Authorization: `Bearer ${token}` } : {},
        }),
      });
      map.on('error', ({ error }) => notes.add(`error: ${error.message}`));
      map.on('styleimagemissing', ({ id }) => notes.add(`no image: ${id}`));
      map.on('style.load', () => {
        for (const { id, data, options } of pixels) {
          if (data && !map.hasImage(id)) map.addImage(id, data, options);
        }
      });
      await map.once('idle');
      return [...notes].sort();
    },
    {
      styleText: JSON.stringify(style),
      images,
      center: values.at.split(',').map(Number) as [number, number],
      zoom,
      token,
      tileBaseUrl,
    },
  );
}

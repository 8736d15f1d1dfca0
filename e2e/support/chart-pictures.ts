import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { join } from 'node:path';
import type { Browser } from 'playwright-core';
import { listen } from '../../services/listen.ts';
import type { RunningService } from '../../services/service.ts';
import type { TileTokens } from '../../services/tile-tokens.ts';
import type { SymbolImageSpec } from '../../src/lib/map/image-sheets.ts';
import { PROJECT_ROOT } from '../../src/node/project-root.ts';
import { houseIconId } from '../../src/portrayal/artwork/house-icon-images.ts';
import { HOUSE_ICON_SVGS } from '../../src/portrayal/artwork/house-icons.ts';
import { SPRITE_SVGS } from '../../src/portrayal/artwork/sprites.ts';
import type { ColourTableName } from '../../src/portrayal/catalogue/colour-tables.ts';
import { buildChartStyle } from '../../src/portrayal/style/build-chart-style.ts';
import type { ChartStyleOptions, SymbolFamily } from '../../src/portrayal/style/chart-style.ts';
import { familyImageIds, symbolImageSpec } from '../../src/site/map/canvas/symbol-image-specs.ts';
import { launchBrowser } from './browser.ts';

export interface ChartView {
  center: [longitude: number, latitude: number];
  zoom: number;
  table: ColourTableName;
  family: SymbolFamily;
  options?: ChartStyleOptions;
  width: number;
  height: number;
  pixelRatio?: number;
}

export interface ChartPicture {
  png: Buffer;
  /** What went wrong: pictures that nobody drew, and errors. */
  notes: string[];
}

/** Draws the chart as the application would, without the application around it. */
export class ChartPictures {
  private constructor(
    private readonly browser: Browser,
    private readonly renderer: RunningService,
    private readonly tileBaseUrl: string,
    private readonly token: string,
  ) {}

  static async open(tileBaseUrl: string, tileTokens: TileTokens): Promise<ChartPictures> {
    const expiresAt = Date.now() / 1000 + 3600;
    const token = tileTokens.seal({ region: 'NOAA_ENC', userId: 'pictures', expiresAt });
    const renderer = await listen(createServer(serveRenderer), 0);
    return new ChartPictures(await launchBrowser(), renderer, tileBaseUrl, token);
  }

  async close(): Promise<void> {
    await this.browser.close();
    await this.renderer.close();
  }

  async draw({ center, zoom, table, family, options, ...size }: ChartView): Promise<ChartPicture> {
    const { tileBaseUrl, token } = this;
    const style = buildChartStyle(table, {
      land: true,
      base: true,
      ...options,
      tileBaseUrl,
      symbolSet: family,
    });
    const page = await this.browser.newPage({
      viewport: { width: size.width, height: size.height },
      deviceScaleFactor: size.pixelRatio ?? 1,
    });
    try {
      // A compiler that keeps functions' names calls `__name` in each, the page's included.
      await page.addInitScript('globalThis.__name = (value) => value');
      await page.goto(this.renderer.url);
      const notes = await page.evaluate(drawMap, {
        styleText: JSON.stringify(style),
        images: imagesOf(table, family),
        center,
        zoom,
        token,
        tileBaseUrl,
      });
      return { png: await page.screenshot(), notes };
    } finally {
      await page.close();
    }
  }
}

function imagesOf(table: ColourTableName, family: SymbolFamily): SymbolImageSpec[] {
  const house = Object.keys(HOUSE_ICON_SVGS).map(houseIconId);
  const ids = new Set([...Object.keys(SPRITE_SVGS), ...house, ...familyImageIds(family)]);
  return [...ids].flatMap((id) => symbolImageSpec(id, table) ?? []);
}

const PAGE = `<!doctype html><div id="map" style="position:fixed;inset:0"></div>
  <script type="module">
    import * as renderer from './maplibre-gl.mjs';
    globalThis.maplibregl = renderer;
  </script>`;

/** The map renderer's own files, and a page to run it in. */
async function serveRenderer(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const name = new URL(request.url ?? '/', 'http://localhost').pathname.slice(1);
  if (!/^[\w.-]+$/.test(name)) {
    response.setHeader('Content-Type', 'text/html');
    response.end(PAGE);
    return;
  }
  try {
    const file = await readFile(join(PROJECT_ROOT, 'node_modules/maplibre-gl/dist', name));
    response.setHeader('Content-Type', 'text/javascript');
    response.end(file);
  } catch {
    response.writeHead(404).end();
  }
}

interface MapOrder {
  styleText: string;
  images: SymbolImageSpec[];
  center: [number, number];
  zoom: number;
  token: string;
  tileBaseUrl: string;
}

/** Runs in the page. */
async function drawMap(order: MapOrder): Promise<string[]> {
  const { maplibregl } = globalThis as unknown as { maplibregl: typeof import('maplibre-gl') };
  const notes = new Set<string>();
  const pixels = await Promise.all(
    order.images.map(async ({ id, svg, width, height, pixelRatio, sdf }) => {
      const picture = new Image(width, height);
      picture.src = `data:image/svg+xml,${encodeURIComponent(svg)}`;
      await picture.decode().catch(() => notes.add(`cannot be drawn: ${id}`));
      const context = new OffscreenCanvas(width, height).getContext('2d');
      context?.drawImage(picture, 0, 0, width, height);
      const data = context?.getImageData(0, 0, width, height);
      return { id, data, options: { pixelRatio, sdf } };
    }),
  );
  const map = new maplibregl.Map({
    container: 'map',
    style: JSON.parse(order.styleText),
    center: order.center,
    zoom: order.zoom,
    fadeDuration: 0,
    interactive: false,
    attributionControl: false,
    canvasContextAttributes: { preserveDrawingBuffer: true },
    transformRequest: (url) => ({
      url,
      headers: url.startsWith(order.tileBaseUrl) ? { Authorization: `Bearer ${order.token}` } : {},
    }),
  });
  map.on('error', ({ error }) => notes.add(`error: ${error.message}`));
  map.on('styleimagemissing', ({ id }) => notes.add(`nobody drew ${id}`));
  map.on('style.load', () => {
    for (const { id, data, options } of pixels) {
      if (data && !map.hasImage(id)) map.addImage(id, data, options);
    }
  });
  await map.once('idle');
  return [...notes].sort();
}

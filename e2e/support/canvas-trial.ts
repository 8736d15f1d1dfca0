import type { Browser, BrowserContext, Page } from 'playwright-core';
import { afterAll } from 'vitest';
import type { ChartCanvasProps } from '../../src/site/map/canvas/ChartCanvas.tsx';
import { launchBrowser } from './browser.ts';
import type {} from './chart-page/page.tsx';
import { prepareCharts } from './chart-screen.ts';
import { signIn } from './trial-page.ts';

/** Charts are drawn without a graphics card here, so every pixel takes its time. */
export const VIEWPORT = { width: 640, height: 480 };
export const HARBOUR: ChartCanvasProps['initialView'] = { center: [-71.03, 42.357], zoom: 13 };

export let browser: Browser;
export let context: BrowserContext;
export let page: Page;
export let userId: string;

/** Signs a new user in, in a browser that ends with the test's file. */
export async function startCanvas(
  siteUrl: string,
  chartUser?: Parameters<typeof prepareCharts>[1],
): Promise<void> {
  browser = await launchBrowser();
  context = await browser.newContext({ viewport: VIEWPORT, baseURL: siteUrl });
  await prepareCharts(context, chartUser);
  page = await context.newPage();
  userId = await signIn(page);
}
afterAll(() => browser?.close());

/** Works in another page from now on; answers the function that goes back to the usual one. */
export function workIn(other: Page): () => void {
  const usual = page;
  page = other;
  return () => {
    page = usual;
  };
}

/** Draws the canvas with these properties changed, and waits until the chart is complete. */
export async function draw(changes: Partial<ChartCanvasProps>): Promise<void> {
  await page.evaluate(([id, props]) => window.canvas.draw(id, props), [userId, changes] as const);
  await settle();
}

export async function settle(): Promise<void> {
  await page.waitForFunction(() => window.canvas.state?.bootStep === 'layered');
  await page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        // The event itself holds the whole map, which would take seconds to hand over.
        window.canvas.map?.once('idle', () => resolve());
        window.canvas.map?.triggerRepaint();
      }),
  );
}

export async function open(...how: Parameters<typeof begin>): Promise<void> {
  await begin(...how);
  await settle();
}

/** The same for tests that don't look at the chart: it has its layers, and draws on meanwhile. */
export async function begin(
  changes: Partial<ChartCanvasProps> = {},
  address = '/trial/',
): Promise<void> {
  await page.goto(address);
  await page.waitForFunction(() => window.canvas);
  const view = { land: true, base: true, initialView: HARBOUR, ...changes };
  await page.evaluate(([id, props]) => window.canvas.draw(id, props), [userId, view] as const);
  await page.waitForFunction(() => window.canvas.state?.bootStep === 'layered');
}

/** What the map shows of layers whose ids begin so. */
export const shown = (prefix: string) =>
  page.evaluate((start) => {
    const map = window.canvas.map!;
    const layers = map.getLayersOrder().filter((id) => id.startsWith(start));
    return map.queryRenderedFeatures({ layers }).map(({ properties }) => properties);
  }, prefix);

export const paint = (layer: string, property: string) =>
  page.evaluate(([id, name]) => window.canvas.map!.getPaintProperty(id, name as 'fill-color'), [
    layer,
    property,
  ] as const);

import { join } from 'node:path';
import type { Browser, BrowserContext, Page } from 'playwright-core';
import { afterAll, beforeAll } from 'vitest';
import { PROJECT_ROOT } from '../../services/client-build.ts';
import type { Fault } from '../../services/faults.ts';
import type { Stack } from '../../services/stack.ts';
import type { ChartCanvasProps } from '../../src/site/chart/canvas/ChartCanvas.tsx';
import { launchBrowser } from './browser.ts';
import type {} from './chart-page/page.tsx';
import { skipFirstRun } from './chart-screen.ts';
import { freePorts } from './free-ports.ts';
import { order, signIn, startTrialSite } from './trial-page.ts';

/** Services of its own, because this test breaks them for everybody. */
const PORT = await freePorts(4580 + 80 * Number(process.env.VITEST_POOL_ID ?? 0));
const DATA = join(PROJECT_ROOT, '.local', `e2e-chart-${PORT}`);
/** Charts are drawn without a graphics card here, so every pixel takes its time. */
export const VIEWPORT = { width: 640, height: 480 };
export const HARBOUR: ChartCanvasProps['initialView'] = { center: [-71.03, 42.357], zoom: 13 };

export let stack: Stack;
export let browser: Browser;
export let context: BrowserContext;
export let page: Page;
export let userId: string;

beforeAll(async () => {
  stack = await startTrialSite('chart-page', PORT, DATA);
  browser = await launchBrowser();
  context = await browser.newContext({ viewport: VIEWPORT, baseURL: stack.url });
  await skipFirstRun(context);
  page = await context.newPage();
  userId = await signIn(page);
});

afterAll(async () => {
  await browser?.close();
  await stack?.close();
});

/** Works in another page from now on; answers the function that goes back to the usual one. */
export function workIn(other: Page): () => void {
  const usual = page;
  page = other;
  return () => {
    page = usual;
  };
}

export const breakPath = (service: string, fault: Omit<Fault, 'times'>) =>
  order(service, 'fault', { times: 100_000, ...fault });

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

export async function open(changes: Partial<ChartCanvasProps> = {}): Promise<void> {
  await page.goto('/trial/');
  await page.waitForFunction(() => window.canvas);
  await draw({ land: true, base: true, initialView: HARBOUR, ...changes });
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

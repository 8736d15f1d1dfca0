import { rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Browser, BrowserContext, Page } from 'playwright-core';
import { launchBrowser } from '../e2e/support/browser.ts';
import type {} from '../e2e/support/chart-page/page.tsx';
import { buildTrialPage, signIn } from '../e2e/support/trial-page.ts';
import { PROJECT_ROOT } from '../services/client-build.ts';
import { startStack } from '../services/stack.ts';
import { type Figure, median } from './measure.ts';

const PORT = 4880;
const DATA = join(PROJECT_ROOT, '.local', 'bench-chart');
const VIEW = { center: [-71.03, 42.357] as [number, number], zoom: 13 };
const VIEWPORT = { width: 1280, height: 800 };
const RUNS = 5;
const SWITCHES = 20;

/** The chart itself, and a page of the bare renderer with the same tiles and five layers. */
type Kind = 'chart' | 'bare';

/** What the chart costs over the renderer that draws it. */
export default async function measureChart(): Promise<Figure[]> {
  rmSync(DATA, { recursive: true, force: true });
  const site = join(DATA, 'site');
  const stack = await startStack({
    port: PORT,
    dataDir: DATA,
    chartsDir: join(PROJECT_ROOT, '.local'),
    outDir: site,
    log: () => {},
  });
  await buildTrialPage('chart-page', stack, site);
  const browser = await launchBrowser();
  try {
    const user = await browser.newContext({ viewport: VIEWPORT, baseURL: stack.url });
    const userId = await signIn(await user.newPage());
    const session = await user.storageState({ indexedDB: true });
    const newContext = () => freshContext(browser, stack.url, session);
    const figures: Figure[] = [];
    for (const cache of ['cold', 'warm'] as const) {
      const times = { chart: [] as Picture[], bare: [] as Picture[] };
      for (let run = 0; run < RUNS; run += 1) {
        for (const kind of ['bare', 'chart'] as const) {
          const context = await newContext();
          if (cache === 'warm') await openPage(context, kind, userId);
          times[kind].push((await openPage(context, kind, userId)).picture);
          await context.close();
        }
      }
      const first = (kind: Kind) => median(times[kind].map((time) => time.first));
      figures.push(...compared(`First picture, ${cache} cache`, first('chart'), first('bare')), {
        name: `Complete chart, ${cache} cache`,
        value: median(times.chart.map((time) => time.complete)),
        unit: 'ms',
      });
    }
    const context = await newContext();
    const { page } = await openPage(context, 'chart', userId);
    const { page: barePage } = await openPage(context, 'bare', userId);
    figures.push(
      ...compared('Frame while panning', await panFrame(page), await panFrame(barePage)),
    );
    await barePage.close();
    figures.push(...(await switchColours(page, userId)));
    return figures;
  } finally {
    await browser.close();
    await stack.close();
  }
}

function freshContext(
  browser: Browser,
  baseURL: string,
  storageState: Awaited<ReturnType<BrowserContext['storageState']>>,
): Promise<BrowserContext> {
  return browser.newContext({ viewport: VIEWPORT, baseURL, storageState });
}

const compared = (name: string, chart: number, bare: number): Figure[] => [
  { name, value: chart, unit: 'ms' },
  { name: `${name}, bare renderer`, value: bare, unit: 'ms' },
  { name: `${name}, ratio`, value: chart / bare, unit: '×' },
];

/** Milliseconds since the navigation. */
interface Picture {
  first: number;
  complete: number;
}

async function openPage(context: BrowserContext, kind: Kind, userId: string) {
  const page = await context.newPage();
  // The compiler that runs this script calls `__name` in every function, the page's included.
  await page.addInitScript('globalThis.__name = (value) => value');
  await page.goto('/trial/');
  await page.waitForFunction(() => window.canvas);
  const picture = await page.evaluate(
    async ({ kind, userId, view }) => {
      const { canvas } = window;
      if (kind === 'chart') {
        canvas.draw(userId, { land: true, base: true, chrome: 'bare', initialView: view });
        while (!canvas.map) await new Promise(requestAnimationFrame);
      } else {
        const provider = canvas.access.createMirlTokenProvider(userId);
        const { buildTags } = await provider.mint();
        canvas.map = canvas.bare({ ...view, provider, buildTags });
      }
      const { map } = canvas;
      const drawn = (isDue: () => boolean) =>
        new Promise<number>((resolve) => {
          const look = () => {
            if (!isDue() || !map.getSource('NOAA_ENC') || !map.isSourceLoaded('NOAA_ENC')) return;
            if (!map.areTilesLoaded()) return;
            map.off('render', look);
            resolve(performance.now());
          };
          map.on('render', look);
        });
      const first = await drawn(() => true);
      if (kind === 'bare') return { first, complete: first };
      while (canvas.state?.bootStep !== 'layered') await new Promise(requestAnimationFrame);
      await map.once('idle');
      return { first, complete: performance.now() };
    },
    { kind, userId, view: VIEW },
  );
  return { page, picture };
}

/** The median time between two frames while the chart is moved for two seconds. */
async function panFrame(page: Page): Promise<number> {
  await page.bringToFront();
  const frames = await page.evaluate(async () => {
    const map = window.canvas.map!;
    const times: number[] = [];
    let last = performance.now();
    const note = () => {
      const now = performance.now();
      times.push(now - last);
      last = now;
    };
    map.on('render', note);
    map.panBy([600, 0], { duration: 2_000, easing: (part) => part });
    await map.once('moveend');
    map.off('render', note);
    return times.slice(1);
  });
  return median(frames);
}

async function switchColours(page: Page, userId: string): Promise<Figure[]> {
  await page.bringToFront();
  const cdp = await page.context().newCDPSession(page);
  const heapMiB = async () => {
    await cdp.send('HeapProfiler.collectGarbage');
    return (await cdp.send('Runtime.getHeapUsage')).usedSize / 2 ** 20;
  };
  const switchTo = (palette: 'DAY' | 'NIGHT') =>
    page.evaluate(
      async ({ palette, userId }) => {
        const map = window.canvas.map!;
        const layers = map.getLayersOrder().length;
        const start = performance.now();
        window.canvas.draw(userId, { palette });
        await map.once('render');
        const shown = performance.now() - start;
        await map.once('idle');
        return { shown, added: map.getLayersOrder().length - layers };
      },
      { palette, userId },
    );
  const both = async () => [await switchTo('NIGHT'), await switchTo('DAY')];
  await both();
  const before = await heapMiB();
  const switches = [];
  while (switches.length < SWITCHES) switches.push(...(await both()));
  return [
    { name: 'Colour switch', value: median(switches.map(({ shown }) => shown)), unit: 'ms' },
    {
      name: 'Layers added by colour switches',
      value: switches.reduce((sum, { added }) => sum + added, 0),
      unit: 'layers',
    },
    { name: `Memory after ${SWITCHES} switches`, value: (await heapMiB()) - before, unit: 'MiB' },
  ];
}

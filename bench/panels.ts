import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { launchBrowser } from '../e2e/support/browser.ts';
import { chartIsDrawn, openChart, SET_UP } from '../e2e/support/chart-screen.ts';
import { signIn } from '../e2e/support/trial-page.ts';
import { startStack } from '../services/stack.ts';
import { PROJECT_ROOT } from '../src/node/project-root.ts';
import { type Figure, median, pageIsStill, workOf } from './measure.ts';

const PORT = Number(process.env.PORT ?? 4870);
const LOCAL = join(PROJECT_ROOT, '.local');
const VIEW = '?c=42.357,-71.03&z=13';
/** Small, because every pixel of the chart is drawn without a graphics card. */
const VIEWPORT = { width: 900, height: 620 };
const SLOWED = 4;
const RUNS = 5;
const BUTTONS = {
  Menu: 'chart.menuButton',
  Settings: 'chart.settingsButton',
  Search: 'chart.searchButton',
  Position: 'chart.whereAmIButton',
};

/** The script that the chart page loads before its picture, and how soon a slow computer opens a panel. */
export default async function measurePanels(): Promise<Figure[]> {
  const dataDir = join(LOCAL, 'bench-panels');
  const outDir = join(dataDir, 'site');
  const stack = await startStack({ port: PORT, dataDir, chartsDir: LOCAL, outDir, log: () => {} });
  const browser = await launchBrowser();
  try {
    // The worker that keeps files would hide what comes over the wire.
    const context = await browser.newContext({
      viewport: VIEWPORT,
      baseURL: stack.url,
      serviceWorkers: 'block',
    });
    await context.addInitScript((kept) => Object.assign(localStorage, kept), SET_UP);
    await signIn(await context.newPage());
    await openChart(await context.newPage(), VIEW);

    const page = await context.newPage();
    // The compiler that runs this script calls `__name` in every function, the page's included.
    await page.addInitScript('globalThis.__name = (value) => value');
    await page.addInitScript(noteScriptsWhenDrawn);
    await openChart(page, VIEW);
    await chartIsDrawn(page);
    const script = await page.evaluate(() => Number(Reflect.get(globalThis, 'scriptBytes')));
    await pageIsStill(page, await workOf(page));
    const session = await context.newCDPSession(page);
    await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWED });
    const figures: Figure[] = [
      { name: 'Script before the first picture', value: script / 1000, unit: 'kB' },
    ];
    const stills: number[] = [];
    for (const [name, button] of Object.entries(BUTTONS)) {
      const times: number[] = [];
      while (times.length < RUNS) {
        const { opens, still } = await opening(page, button);
        times.push(opens);
        stills.push(still);
      }
      figures.push({ name: `${name} opens, first time`, value: times[0]!, unit: 'ms' });
      figures.push({ name: `${name} opens`, value: median(times), unit: 'ms' });
    }
    const still = Math.max(...stills);
    return [...figures, { name: 'Longest stop while a panel slides in', value: still, unit: 'ms' }];
  } finally {
    await browser.close();
    await stack.close();
  }
}

/**
 * From the press to the frame that shows the panel with its content; it slides in from then on, and
 * nothing on the page moves for as long as a frame takes.
 */
export async function opening(
  page: Page,
  button: string,
): Promise<{ opens: number; still: number }> {
  const times = await page.evaluate(async (button) => {
    const start = performance.now();
    document.querySelector<HTMLElement>(`[data-testid="${button}"]`)?.click();
    const open = '[data-testid="chart.sidePanel"][data-open="true"]';
    do await new Promise(requestAnimationFrame);
    while (!document.querySelector(open) || document.querySelector(`${open} .mirl-panel-busy`));
    // The browser shows a frame when the task that drew it has ended.
    await new Promise((resolve) => setTimeout(resolve));
    const opens = performance.now() - start;
    let still = 0;
    for (let last = performance.now(); last < start + opens + 300; ) {
      await new Promise(requestAnimationFrame);
      const now = performance.now();
      still = Math.max(still, now - last);
      last = now;
    }
    return { opens, still };
  }, button);
  await page.keyboard.press('Escape');
  await page.waitForTimeout(600);
  return times;
}

/**
 * Runs in the page: adds up the scripts that had come when the chart could be read. The renderer's
 * worker isn't among them: the browser doesn't always list it in time.
 */
function noteScriptsWhenDrawn(): void {
  let wasBooting = false;
  const watch = new MutationObserver(() => {
    const isBooting = document.querySelector('[data-testid="chart.boot"]') !== null;
    wasBooting ||= isBooting;
    if (!wasBooting || isBooting) return;
    watch.disconnect();
    const entries = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
    const scripts = entries.filter(
      ({ name, initiatorType }) => name.endsWith('.js') && initiatorType !== 'other',
    );
    const bytes = scripts.reduce((sum, script) => sum + script.encodedBodySize, 0);
    Object.assign(globalThis, { scriptBytes: bytes });
  });
  watch.observe(document, { childList: true, subtree: true });
}

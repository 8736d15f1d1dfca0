import type { Browser, BrowserContextOptions, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { DESKTOP, launchBrowser, watchErrors } from './support/browser.ts';

let browser: Browser;

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser.close());

const newPage = async (options: BrowserContextOptions = {}): Promise<Page> => {
  const context = await browser.newContext({
    ...{ ...DESKTOP, baseURL: inject('siteUrl') },
    ...options,
  });
  return context.newPage();
};

it('shows the device in hand on the home page, and more of one on a press', async () => {
  const page = await newPage({
    userAgent: 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) Chrome/140.0.0.0',
  });
  const errors = watchErrors(page);
  await page.goto('/');
  await page.getByRole('heading', { level: 1, name: /navigation for everyone$/ }).waitFor();
  const download = page.getByRole('link', { name: 'Download for Windows', exact: true });
  expect(await download.getAttribute('href')).toMatch(/\/desktop\/latest\/setup\.exe$/);
  expect(await page.getByRole('link', { name: 'Start with DUDAriva' }).getAttribute('href')).toBe(
    '/signup',
  );

  const trigger = page.getByRole('button', { name: 'Show DUDAriva for tablet larger' });
  await trigger.click();
  const dialog = page.getByRole('dialog', { name: 'iPad' });
  const focused = () => page.evaluate(() => document.activeElement?.textContent);
  expect(await focused()).toBe('Close iPad details');
  await page.keyboard.press('Shift+Tab');
  expect(await focused()).toBe('Everything about iPad →');
  await page.keyboard.press('Tab');
  expect(await focused()).toBe('Close iPad details');
  await page.keyboard.press('Escape');
  await dialog.waitFor({ state: 'detached' });
  expect(await trigger.evaluate((button) => button === document.activeElement)).toBe(true);
  // Every picture is there.
  const pictures = await page.locator('main img').evaluateAll((all) =>
    Promise.all(
      all.map(async (image) => {
        const { src } = image as HTMLImageElement;
        return { src, status: (await fetch(src)).status, type: new URL(src).pathname };
      }),
    ),
  );
  expect(pictures.filter(({ status }) => status !== 200)).toEqual([]);
  expect(errors).toEqual([]);
  await page.context().close();
});

it('sends an iPad to the store, also one that calls itself a Mac', async () => {
  const page = await newPage({
    ...{ viewport: { width: 820, height: 1180 }, hasTouch: true },
    userAgent: 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) Version/18.0 Safari/605.1.15',
  });
  await page.addInitScript(() => Object.defineProperty(navigator, 'maxTouchPoints', { value: 5 }));
  await page.goto('/');
  const start = page.getByRole('link', { name: 'Start with DUDAriva' });
  await expect.poll(() => start.getAttribute('href')).toMatch(/^https:\/\/apps\.apple\.com/);
  await page.context().close();
});

it('fetches no map where none can be drawn, and the page stands without it', async () => {
  const page = await newPage();
  await page.addInitScript(() => {
    HTMLCanvasElement.prototype.getContext = () => null;
  });
  const fetched: string[] = [];
  page.on('request', (request) => fetched.push(request.url()));
  await page.goto('/navigational-charts');
  await page.getByText('The coverage map is not available right now').waitFor();
  await page.getByText('6,944 current cells.').waitFor();
  await page.evaluate(() => new Promise((done) => requestIdleCallback(done)));
  expect(fetched.filter((url) => /maplibre|HeroChart|CoverageChart|\.mvt/.test(url))).toEqual([]);
  await page.context().close();
});

it('names whose data is on the screen, and gives every map back', async () => {
  const page = await newPage();
  await page.addInitScript(countDrawings);
  await page.route('**/mirl-hero/*/**', (route) => route.abort());
  await page.goto('/mirl');
  const credits = page.getByText(/Not for primary navigation · Not SOLAS-compliant$/);
  await page.getByText(/^Basemap Made with Natural Earth · Not for/).waitFor();
  await page.unrouteAll();

  const go = (name: string) => page.getByRole('link', { name }).first().click();
  for (let round = 0; round < 2; round += 1) {
    await go('Charts');
    await credits.first().filter({ hasText: 'Charts: ' }).waitFor();
    await go('ZAVO — home');
    await credits.last().filter({ hasText: 'Charts: ' }).waitFor();
  }
  expect(await page.evaluate('drawings()')).toBe(1);
  await go('Log in');
  await page.getByRole('heading', { name: 'Sign in' }).waitFor();
  expect(await page.evaluate('drawings()')).toBe(0);
  await page.context().close();
});

/** Runs in the page: how many drawing contexts are in use. */
function countDrawings(): void {
  const contexts = new Set<WebGLRenderingContext>();
  const original = HTMLCanvasElement.prototype.getContext;
  HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, ...args: unknown[]) {
    const context = Reflect.apply(original, this, args);
    if (context && /webgl/.test(String(args[0]))) contexts.add(context);
    return context;
  } as typeof original;
  Object.assign(globalThis, {
    drawings: () => [...contexts].filter((context) => !context.isContextLost()).length,
  });
}

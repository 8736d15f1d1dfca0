import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { launchBrowser } from './support/browser.ts';
import { chartIsDrawn, openChart, prepareCharts } from './support/chart-screen.ts';
import { signIn } from './support/trial-page.ts';

/** Small, because every pixel of the chart is drawn without a graphics card. */
const VIEWPORT = { width: 800, height: 600 };
const MIDDLE = { x: 400, y: 300 };
const BERTH = { latitude: 42.355, longitude: -71.035, accuracy: 5 };

let browser: Browser;

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser.close());

/** Where the boat is on the screen, to the pixel. */
const boatAt = (page: Page) =>
  page
    .locator('[data-testid="chart.ownShip"] [data-part="mark"][visibility="visible"]')
    .evaluate((mark) => {
      const { e, f } = (mark as SVGGElement).getCTM()!;
      return { x: Math.round(e), y: Math.round(f) };
    });

it('finds the boat by the device, and stays with her until the chart is taken in hand', async () => {
  const context = await browser.newContext({
    viewport: VIEWPORT,
    baseURL: inject('siteUrl'),
    geolocation: BERTH,
    permissions: ['geolocation'],
  });
  await prepareCharts(context);
  const page = await context.newPage();
  await signIn(page);
  await openChart(page, '?c=42.3,-70.9&z=9');
  await chartIsDrawn(page);
  await page.getByTestId('chart.whereAmI').getByText('42°21.3′ N 71°02.1′ W').waitFor();

  const locate = page.getByTestId('chart.locate');
  const follows = () => locate.getAttribute('data-face');
  await locate.click();
  await page
    .getByText(/· Z 12\.0/)
    .first()
    .waitFor();
  await expect.poll(() => boatAt(page)).toEqual(MIDDLE);
  // A zoom around her leaves her where she is; far enough, she is brought back.
  await page.mouse.move(MIDDLE.x, MIDDLE.y);
  await page.mouse.wheel(0, -200);
  await expect.poll(() => page.url()).not.toContain('z=12&');
  // So far at once is believed only when more than one fix says it.
  const moved = async () => {
    await context.setGeolocation({ ...BERTH, longitude: -71.025 });
    return page.url();
  };
  await expect.poll(moved, { interval: 1_000 }).toMatch(/c=42\.355\d*,-71\.025/);
  // She may stray a little before the chart moves again.
  const astray = async () => {
    const { x, y } = await boatAt(page);
    return Math.hypot(x - MIDDLE.x, y - MIDDLE.y);
  };
  await expect.poll(astray).toBeLessThan(25);
  expect(await follows()).toBe('on');

  await page.mouse.down();
  await page.mouse.move(MIDDLE.x + 120, MIDDLE.y, { steps: 4 });
  await page.mouse.up();
  await expect.poll(follows).toBeNull();
  expect((await boatAt(page)).x).toBeGreaterThan(MIDDLE.x + 60);
  await context.close();
});

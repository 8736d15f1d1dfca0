import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { launchBrowser } from './support/browser.ts';
import { chartIsDrawn, openChart, prepareCharts } from './support/chart-screen.ts';
import { PAGE_INSTRUMENT, playOn, wireInstruments } from './support/instruments-on-page.ts';
import { signIn } from './support/trial-page.ts';

let browser: Browser;
let page: Page;
let endTraffic = () => {};

beforeAll(async () => {
  browser = await launchBrowser();
  const context = await browser.newContext({
    viewport: { width: 1000, height: 700 },
    baseURL: inject('siteUrl'),
  });
  await wireInstruments(context);
  await prepareCharts(context, { settings: PAGE_INSTRUMENT });
  page = await context.newPage();
  await signIn(page);
  await openChart(page, '?c=42.3466,-70.9066&z=14');
  await chartIsDrawn(page);
});
afterAll(async () => {
  endTraffic();
  await browser.close();
});

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first();
const part = (name: string) => page.getByTestId(`chart.${name}`);

async function goTo(x: number, y: number): Promise<void> {
  const item = page.getByRole('menuitem', { name: /^Navigate to this point/ });
  await expect
    .poll(async () => {
      await page.mouse.click(x, y, { button: 'right' });
      return item.isVisible();
    })
    .toBe(true);
  await item.click();
  // The line leads to where the target stands.
  const end = () => part('courseLine').locator('path').last().getAttribute('d');
  await expect.poll(end).toMatch(new RegExp(`L${x}\\.0,${y}\\.0$`));
}

async function dress(theme: 'day' | 'night'): Promise<void> {
  await page.evaluate((chosen) => {
    localStorage.setItem('zavo.chart.theme', chosen);
    const detail = { key: 'zavo.chart.theme' };
    dispatchEvent(new CustomEvent('zavo:chart-preference', { detail }));
  }, theme);
  await page.locator(`html.chart-${theme}`).waitFor();
}

it('keeps the way back, the alarm and the way out in reach with all three at once', async () => {
  endTraffic = await playOn(page, 'traffic', 240);
  await goTo(700, 250);
  await page.locator('[data-kind="approach"][data-sounding="true"]').first().waitFor();
  await part('mob').press('Enter');
  await button('MARK').click();

  for (const theme of ['day', 'night'] as const) {
    await dress(theme);
    for (const [width, height] of [
      [667, 375],
      [844, 390],
      [1180, 760],
      [1440, 900],
    ] as const) {
      await page.setViewportSize({ width, height });
      // Each is on the screen, whole, and nothing lies over it.
      for (const control of [
        part('mobBearing'),
        button(/^Acknowledge( all)?$/),
        button('Silence 5 min'),
        part('navigateStop'),
      ]) {
        await control.click({ trial: true });
        await expect
          .poll(() => control.evaluate(isWhole), { message: `${control} at ${width} × ${height}` })
          .toBe(true);
      }
    }
  }

  await page.setViewportSize({ width: 667, height: 375 });
  await button('Silence 5 min').click();
  await button(/^Silenced · /).waitFor();
  const alert = page.locator('[data-kind="approach"] > p').first();
  await expect.poll(() => alert.evaluate(isWhole)).toBe(true);
  await part('navigateStop').click();
  await button('STOP').click();
  await part('navigateStop').waitFor({ state: 'detached' });
  await part('mobBearing').click({ trial: true });
});

/** Whether every corner of an element can be seen and pressed. */
function isWhole(element: Element): boolean {
  const { left, right, top, bottom } = element.getBoundingClientRect();
  const inset = 6;
  return [left + inset, right - inset].every((x) =>
    [top + inset, bottom - inset].every((y) => {
      const hit = document.elementFromPoint(x, y);
      return hit !== null && element.contains(hit);
    }),
  );
}

import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { launchBrowser } from './support/browser.ts';
import { chartIsDrawn, openChart, prepareCharts } from './support/chart-screen.ts';
import { signIn } from './support/trial-page.ts';

let browser: Browser;
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser();
  const context = await browser.newContext({
    viewport: { width: 1000, height: 600 },
    baseURL: inject('siteUrl'),
  });
  await prepareCharts(context);
  page = await context.newPage();
  await signIn(page);
  await openChart(page, '?c=42.347,-70.907&z=13');
  await chartIsDrawn(page);
});
afterAll(() => browser.close());

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const handles = () =>
  page.locator('[data-handle]').evaluateAll((found) =>
    found.map((handle) => {
      const { x, y, width, height } = handle.getBoundingClientRect();
      return [Math.round(x + width / 2), Math.round(y + height / 2)];
    }),
  );

it('lays a ruler across the middle, whose points follow the finger and the keyboard', async () => {
  await button('Measure').click();
  expect(await handles()).toEqual([
    [392, 300],
    [608, 300],
  ]);
  const said = page.getByTestId('chart.measure.announcement');
  await expect.poll(() => said.textContent()).toMatch(/^\d.* m|nm, 090°T\. STRAIGHT-LINE/);

  // Taken hold of beside its middle, the point keeps its distance from the pointer.
  await page.mouse.move(612, 304);
  await page.mouse.down();
  await page.mouse.move(622, 304);
  await page.mouse.move(652, 354, { steps: 3 });
  await page.mouse.up();
  await expect.poll(handles).toEqual([
    [392, 300],
    [648, 350],
  ]);
  await page.locator('[data-handle="1"]').press('Shift+ArrowLeft');
  await expect.poll(async () => (await handles())[1]).toEqual([624, 350]);

  await button('Add a point to the measurement. 2 placed.').click();
  await expect.poll(async () => (await handles()).length).toBe(3);
  await page.locator('[data-handle="0"]').press('Delete');
  await expect.poll(async () => (await handles())[0]).toEqual([624, 350]);
  expect(await page.evaluate(() => document.activeElement?.getAttribute('data-handle'))).toBe('0');
});

it('shows its figures on a phone while the boat goes somewhere', async () => {
  await page.getByTestId('chart.tide').waitFor();
  await page.mouse.click(700, 150, { button: 'right' });
  await page.getByRole('menuitem', { name: /^Navigate to this point/ }).click();
  const figures = page.getByRole('region', { name: 'MEASURE' }).locator('dd');
  // Phones, with the browser's own bars.
  for (const [width, height] of [
    [390, 664],
    [667, 331],
  ] as const) {
    await page.setViewportSize({ width, height });
    // Nothing lies over them.
    await figures.first().click({ trial: true, timeout: 20_000 });
  }
  await page.getByTestId('chart.navigateStop').click();
  await button('STOP').click();
  await page.setViewportSize({ width: 1000, height: 600 });
});

it('lets the card give way to a tab, and come back', async () => {
  const card = page.getByRole('region', { name: 'MEASURE' });
  const grip = button(/^Move the measure card/);
  const box = (await grip.boundingBox())!;
  await page.mouse.move(box.x + 10, box.y + 10);
  await page.mouse.down();
  await page.mouse.move(200, 250, { steps: 3 });
  await page.mouse.move(25, 250, { steps: 3 });
  await page.mouse.up();
  await card.waitFor({ state: 'detached' });
  await button(/^MEASURE, .*collapsed\. Show the measure card\.$/).click();
  await card.waitFor();
  expect(await grip.evaluate((element) => element === document.activeElement)).toBe(true);
  await page.keyboard.press('Escape');
  await card.waitFor({ state: 'detached' });
});

it('measures from a place that the menu was opened on to the next one that is clicked', async () => {
  await page.mouse.click(300, 250, { button: 'right' });
  await page.getByRole('menuitem', { name: 'Measure from here' }).click();
  await page.mouse.move(700, 350);
  await page.mouse.click(700, 350);
  await expect.poll(handles).toEqual([
    [300, 250],
    [700, 350],
  ]);
});

it('shows a figure of the scale whole or not at all', async () => {
  const figure = page.getByTestId('chart.scale').locator('span').last();
  const card = await page.evaluateHandle(() => document.createElement('div'));
  await figure.evaluate((element, over) => {
    const { left, top, height } = element.getBoundingClientRect();
    const place = { left: `${left - 8}px`, top: `${top}px`, width: '16px', height: `${height}px` };
    Object.assign(over.style, { position: 'fixed', zIndex: '99', ...place });
    document.body.append(over);
  }, card);
  await figure.waitFor({ state: 'hidden' });
  await card.evaluate((over) => over.remove());
  await figure.waitFor();

  // Nor are depths left without their unit on a small phone; the smallest one has both lines whole.
  const legend = page.getByTestId('chart.soundingsUnit');
  const band = page.getByTestId('chart.scaleBandChip');
  for (const [width, text] of [
    [330, 'M'],
    [320, 'SOUNDINGS M'],
    [1000, 'SOUNDINGS M'],
  ] as const) {
    await page.setViewportSize({ width, height: 600 });
    await expect.poll(() => legend.innerText()).toBe(text);
  }
  await page.setViewportSize({ width: 320, height: 600 });
  await expect.poll(() => band.evaluate((line) => line.scrollWidth - line.clientWidth)).toBe(0);
});

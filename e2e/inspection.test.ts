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
    viewport: { width: 900, height: 700 },
    hasTouch: true,
    baseURL: inject('siteUrl'),
  });
  await prepareCharts(context, { settings: { 'dudariva.openInApp.dismissed': '' } });
  page = await context.newPage();
  await signIn(page);
  await openChart(page, '?c=42.357,-71.03&z=13');
  await chartIsDrawn(page);
});
afterAll(() => browser.close());

const card = () => page.getByTestId('inspect.card');
const menu = () => page.getByRole('menu');

/** The card lies beside the place that it tells of, and the mark on it. */
async function cardLeavesItsPlaceFree(): Promise<void> {
  const [box, mark] = [
    await card().boundingBox(),
    await page.getByTestId('inspect.mark').boundingBox(),
  ];
  const isBeside = mark!.x < box!.x || mark!.x > box!.x + box!.width;
  expect(isBeside || mark!.y < box!.y || mark!.y > box!.y + box!.height).toBe(true);
}

it('finds a marina by its name, and tells what is charted there', async () => {
  const offer = page.getByTestId('chart.openInApp');
  await offer.waitFor();
  // The boat's speed and course stand beside the buttons.
  const { y, height } = (await page.getByTestId('chart.menuButton').boundingBox())!;
  await expect.poll(async () => (await offer.boundingBox())?.y).toBeGreaterThan(y + height);
  await page.getByTestId('chart.searchButton').click();
  const field = page.getByRole('combobox', { name: 'FIND A PLACE' });
  await field.fill('saltbox marina');
  await field.press('Enter');
  await page
    .getByRole('option', { name: /^Saltbox Marina/ })
    .first()
    .click();
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'Saltbox Marina', exact: true }).click();
  await card().getByRole('heading', { name: 'CHARTED FACILITIES' }).waitFor();
  await card().getByText('Yacht harbour/marina').waitFor();
  await cardLeavesItsPlaceFree();
  // On a phone the offer of the application would lie over the card's head.
  expect(await offer.count()).toBe(0);
  await page.keyboard.press('Escape');
  await card().waitFor({ state: 'detached' });
  await offer.waitFor();
  // Nor does it look out from under the card of a mark that was just dropped.
  await page.mouse.click(450, 400, { button: 'right' });
  await page.getByRole('menuitem', { name: /^Drop a waypoint/ }).click();
  const discard = page.getByRole('button', { name: /^Discard/ });
  await discard.waitFor();
  await expect.poll(() => offer.count()).toBe(0);
  await discard.click();
});

it('names a marina beside its sign while the chart itself is too simple to', async () => {
  const name = page.locator('.maplibregl-marker span', { hasText: 'Saltbox Marina' });
  await name.waitFor({ state: 'hidden' });
  const choose = async (detail: string) => {
    await page.getByRole('button', { name: 'Settings', exact: true }).click();
    await page.getByRole('radio', { name: detail, exact: true }).click();
    await page.keyboard.press('Escape');
  };
  await choose('Simple');
  await name.waitFor();
  await choose('Medium');
  await name.waitFor({ state: 'hidden' });
});

it('keeps a mark in sight that is dropped beside an open panel, and takes that part for the chart', async () => {
  const open = async (panel: string) => {
    await page.getByTestId('chart.menuButton').click();
    await page.getByTestId(`menu.${panel}`).click();
  };
  await open('routes');
  const panel = page.locator('.mirl-chrome-panel[data-open="true"]');
  const panelLeft = () => panel.evaluate((element: HTMLElement) => element.offsetLeft);
  await page.mouse.click((await panelLeft()) - 60, 450, { button: 'right' });
  await page.getByRole('menuitem', { name: /^Drop a waypoint/ }).click();
  await page.getByRole('button', { name: /^Discard/ }).waitFor();
  const dock = page.locator('.mirl-dock');
  const isClear = async () => {
    const [card, mark] = [
      await dock.boundingBox(),
      await page.locator('[data-mark]').boundingBox(),
    ];
    const x = mark!.x + mark!.width / 2;
    const y = mark!.y + mark!.height / 2;
    return x < (await panelLeft()) && (x < card!.x || y < card!.y || y > card!.y + card!.height);
  };
  await expect.poll(isClear).toBe(true);
  await page.getByRole('button', { name: /^Discard/ }).click();

  await open('waypoints');
  await page.getByRole('button', { name: 'Add waypoint' }).click();
  const longitude = Number(await page.getByLabel('Longitude').inputValue());
  const [, middle] = /c=[\d.]+,(-[\d.]+)/.exec(page.url())!;
  expect(longitude).toBeLessThan(Number(middle) - 0.01);
  // On a phone the panel leaves nothing in sight but the controls.
  await page.setViewportSize({ width: 390, height: 700 });
  await page.getByRole('button', { name: 'Use the chart centre' }).click();
  expect(Number(await page.getByLabel('Longitude').inputValue())).toBeCloseTo(Number(middle), 3);
  await page.setViewportSize({ width: 900, height: 700 });
  await page.getByRole('button', { name: 'Cancel' }).click();
  await page.keyboard.press('Escape');
});

it('is asked by the keyboard, for the middle of the chart', async () => {
  await page.locator('.maplibregl-canvas').focus();
  await page.keyboard.press('Shift+F10');
  await menu().waitFor();
  await page.keyboard.press('Escape');
  await menu().waitFor({ state: 'detached' });
  expect(await page.evaluate(() => document.activeElement?.tagName)).toBe('CANVAS');
  await page.keyboard.press('Shift+F10');
  await menu().waitFor();
  await page.keyboard.press('Tab');
  await menu().waitFor({ state: 'detached' });
  // Escape takes away what was opened last.
  const settings = page.getByTestId('chart.settingsButton');
  await settings.click();
  await page.locator('.maplibregl-canvas').press('Shift+F10');
  await menu().waitFor();
  await page.keyboard.press('Escape');
  await menu().waitFor({ state: 'detached' });
  expect(await settings.getAttribute('aria-expanded')).toBe('true');
  await page.keyboard.press('Escape');
  await expect.poll(() => settings.getAttribute('aria-expanded')).toBe('false');
  await page.locator('.maplibregl-canvas').press('Shift+F10');
  await menu().waitFor();
  await page.keyboard.press('Enter');
  await card().waitFor();
  await cardLeavesItsPlaceFree();
  expect(await card().evaluate((dialog) => dialog === document.activeElement)).toBe(true);

  // The chart is drawn under the card: the card gives way.
  await page.mouse.move(300, 550);
  await page.mouse.down();
  await page.mouse.move(450, 550, { steps: 5 });
  await page.mouse.up();
  await expect
    .poll(() =>
      cardLeavesItsPlaceFree().then(
        () => true,
        () => false,
      ),
    )
    .toBe(true);
  expect((await page.getByTestId('inspect.mark').boundingBox())!.x).toBeGreaterThan(560);

  await card().getByTestId('inspect.close').click();
  expect(await page.evaluate(() => document.activeElement?.tagName)).toBe('CANVAS');
});

it('is asked by a finger that rests, which chooses nothing as it lifts', async () => {
  const devtools = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', x?: number) =>
    devtools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: x === undefined ? [] : [{ x, y: 300 }],
    });
  await touch('touchStart', 500);
  await touch('touchMove', 508);
  await menu().waitFor();
  await touch('touchEnd');
  // Long enough for the click that a browser may make of it.
  await page.waitForTimeout(400);
  // The chart moves on meanwhile: what was pressed is farther to the right by now.
  await page.mouse.move(300, 300);
  await page.mouse.wheel(0, -200);
  await page.waitForTimeout(600);
  await menu().getByRole('menuitem', { name: 'What is here?' }).tap();
  await card().waitFor();
  expect((await page.getByTestId('inspect.mark').boundingBox())!.x).toBeGreaterThan(520);
});

it('tells of an inland bridge, and of no tide above the lock that it stands behind', async () => {
  // So near that the lock is out of view.
  await openChart(page, '?c=42.37093,-71.1357&z=16');
  await chartIsDrawn(page);
  // Whoever listens for it comes after the chart's first picture.
  await expect
    .poll(async () => {
      await page.mouse.click(450, 350, { button: 'right' });
      return menu().isVisible();
    })
    .toBe(true);
  await menu().getByRole('menuitem', { name: 'What is here?' }).click();
  await card().getByText('Ashdown Bridge').waitFor();
  await card().getByText('A lock, gate or dam closes the water').waitFor();
});

it('has a middle also where a panel stands over the whole of a small globe', async () => {
  await openChart(page, '?c=42.357,-71.03&z=0.3');
  await chartIsDrawn(page);
  await page.getByTestId('chart.menuButton').click();
  await page.getByTestId('menu.waypoints').click();
  await page.getByRole('button', { name: 'Add waypoint' }).click();
  expect(Number(await page.getByLabel('Longitude').inputValue())).toBeCloseTo(-71.03, 1);
});

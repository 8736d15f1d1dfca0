import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { launchBrowser } from './support/browser.ts';
import { openChart, prepareCharts } from './support/chart-screen.ts';
import { signIn } from './support/trial-page.ts';

let browser: Browser;

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser.close());

const ground = (page: Page) =>
  page.evaluate(() => getComputedStyle(document.documentElement).backgroundColor);

/** Gives the user a boat, and puts her figures in force. */
async function takeBoat(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name: 'Add a boat' }).click();
  await page.getByLabel('Name', { exact: true }).fill(name);
  await page.getByLabel('Draught (m)', { exact: true }).fill('1.8');
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('button', { name: new RegExp(`^${name}`) }).click();
  const use = page.getByRole('button', { name: 'Use these numbers' });
  // A press that comes at once could be a stray one.
  await expect
    .poll(async () => {
      if (await use.isVisible()) await use.click();
      return use.isVisible();
    })
    .toBe(false);
}

const PHONE = [
  [390, 844],
  [667, 375],
] as const;

/** Changes a preference as another part of the page does. */
const keepOnPage = (page: Page, key: string, value: string, event: string) =>
  page.evaluate(
    ([key, value, event]) => {
      localStorage.setItem(key, value);
      dispatchEvent(new CustomEvent(event, { detail: { key } }));
    },
    [key, value, event] as const,
  );

/** Controls around the chart, and the figures of its scale, that are cut or lie over one another. */
function partsThatCollide(): string[] {
  const parts = [
    ...document.querySelectorAll('.mirl-chrome-button, .mirl-chrome-panel[data-open="true"]'),
    ...document.querySelectorAll('[data-testid="chart.scale"] span'),
  ].filter((part) => part.checkVisibility());
  const cut = parts.filter((part) => {
    const { left, right } = part.getBoundingClientRect();
    return left < 0 || right > innerWidth;
  });
  const overlaps = parts.flatMap((one, index) =>
    parts.slice(index + 1).flatMap((other) => {
      const [a, b] = [one.getBoundingClientRect(), other.getBoundingClientRect()];
      const isApart =
        a.right <= b.left || b.right <= a.left || a.bottom <= b.top || b.bottom <= a.top;
      const [name, otherName] = [one, other].map(
        (part) => part.getAttribute('aria-label') ?? part.textContent,
      );
      return isApart || one.contains(other) ? [] : [`${name} / ${otherName}`];
    }),
  );
  return [...cut.map((part) => `cut: ${part.textContent}`), ...overlaps];
}

it('opens the chart in the colours it was left in, before the client runs', async () => {
  const page = await browser.newPage({ baseURL: inject('siteUrl'), colorScheme: 'light' });
  await prepareCharts(page.context());
  await signIn(page);
  await takeBoat(page, 'Halcyon of Port Wexcombe');
  await openChart(page, '?c=42.355,-71&z=11.2');
  await page.getByTestId('chart.settingsButton').click();
  await page.getByRole('radio', { name: 'Night' }).first().click();
  await expect.poll(() => ground(page)).toBe('rgb(6, 7, 6)');
  // Larger buttons beside an open panel: a phone has the least room there.
  await keepOnPage(page, 'zavo.chart.einkMode', 'mono', 'zavo:eink-mode');
  for (const [width, height] of PHONE) {
    await page.setViewportSize({ width, height });
    await expect
      .poll(() => page.evaluate(partsThatCollide), { message: `at ${width} × ${height}` })
      .toEqual([]);
  }
  await page.setViewportSize({ width: 390, height: 844 });
  await page.getByTestId('chart.menuButton').click();
  // The boat's name stands beside the view's, and is the one that wraps.
  const heightOf = async (view: string) =>
    (await page.getByTestId('menu.boats').getByText(view, { exact: true }).boundingBox())!.height;
  expect(await heightOf('BOATS')).toBeLessThan(await heightOf('HALCYON OF PORT WEXCOMBE'));
  await keepOnPage(page, 'zavo.chart.einkMode', 'off', 'zavo:eink-mode');
  // With large letters a panel shows all of its width, and is scrolled in one piece.
  const showsAll = async (panel: string) => {
    const open = page.locator(`.mirl-chrome-panel[data-open="true"][aria-label="${panel}"]`);
    await open.waitFor();
    const letters = (size: string) =>
      page.evaluate((size) => document.documentElement.style.setProperty('font-size', size), size);
    await letters('24px');
    const hiddenPx = () =>
      open.evaluate((all) => [
        all.scrollWidth - all.clientWidth,
        ...[...all.children].map((part) => part.scrollHeight - part.clientHeight),
      ]);
    await expect.poll(async () => Math.max(...(await hiddenPx())), { message: panel }).toBe(0);
    await letters('');
  };
  await showsAll('MENU');
  await page.getByTestId('menu.report').click();
  await showsAll('Send a report');
  await page.getByTestId('chart.settingsButton').click();
  await showsAll('SETTINGS');
  await page.goto('/account');
  await page.getByRole('heading', { name: 'Your account', exact: true }).waitFor();
  expect(await ground(page)).toBe('rgb(6, 7, 6)');
  await page.goBack();
  await page.getByTestId('chart.settingsButton').waitFor();

  await page.route('**/assets/index.mirl-*.js', () => {});
  await page.reload({ waitUntil: 'commit' });
  await expect.poll(() => ground(page)).toBe('rgb(6, 7, 6)');
  await page.close();
});

it('shows the position and a warning whole on a small phone with large letters', async () => {
  const context = await browser.newContext({
    baseURL: inject('siteUrl'),
    viewport: { width: 360, height: 640 },
  });
  await prepareCharts(context);
  const page = await context.newPage();
  await signIn(page);
  await openChart(page);
  await page.addStyleTag({ content: ':root { font-size: 20.8px }' });
  const isInSight = (part: Element) => {
    const { left, right, top, bottom } = part.getBoundingClientRect();
    return [left + 16, right - 16].every((x) =>
      part.contains(document.elementFromPoint(x, (top + bottom) / 2)),
    );
  };
  const isWhole = (testId: string) => page.getByTestId(testId).evaluate(isInSight);
  await expect.poll(() => isWhole('chart.whereAmI')).toBe(true);
  await page.setViewportSize({ width: 320, height: 568 });
  const larger = await page.addStyleTag({ content: ':root { font-size: 26px }' });
  await expect.poll(() => isWhole('chart.settingsButton')).toBe(true);
  await larger.evaluate((style) => style.parentNode!.removeChild(style));
  await page.setViewportSize({ width: 360, height: 640 });
  // The card of a new mark needs the position's place: its buttons stand below the field.
  const drop = page.getByRole('menuitem', { name: /^Drop a waypoint/ });
  await expect
    .poll(async () => {
      await page.mouse.click(180, 360, { button: 'right' });
      return drop.isVisible();
    })
    .toBe(true);
  await drop.click();
  const card = page.getByTestId('chart.dropCard');
  const discard = card.getByRole('button', { name: /^Discard/ });
  await expect.poll(() => discard.evaluate(isInSight)).toBe(true);
  await card.getByRole('button', { name: 'Keep this mark and close' }).click();
  await context.setOffline(true);
  await expect.poll(() => isWhole('chart.cutOff')).toBe(true);
  // On its side, below the browser's own bars.
  await page.addStyleTag({ content: ':root { font-size: 16px }' });
  await page.setViewportSize({ width: 740, height: 280 });
  await expect.poll(() => isWhole('chart.cutOff.dismiss')).toBe(true);
  // With letters twice as large the buttons need another row.
  await page.addStyleTag({ content: ':root { font-size: 32px }' });
  await page.setViewportSize({ width: 390, height: 844 });
  await expect.poll(() => isWhole('chart.settingsButton')).toBe(true);
  await page.getByTestId('chart.cutOff.dismiss').click();
  await context.close();
});

it('shows no white to a dark system', async () => {
  const page = await browser.newPage({ baseURL: inject('siteUrl'), colorScheme: 'dark' });
  await page.route('**/assets/index.mirl-*.js', () => {});
  await page.goto('/app/chart', { waitUntil: 'commit' });
  await expect.poll(() => ground(page)).toBe('rgb(11, 17, 22)');
  await page.close();
});

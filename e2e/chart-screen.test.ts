import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { Browser, BrowserContext, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, inject, it } from 'vitest';
import { launchBrowser } from './support/browser.ts';
import { chartIsDrawn, openChart, skipFirstRun } from './support/chart-screen.ts';

const AXE = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');
/** Small, because every pixel of the chart is drawn without a graphics card. */
const VIEWPORT = { width: 900, height: 620 };
const HARBOUR = '?c=42.357,-71.03&z=13';

let browser: Browser;
let context: BrowserContext;
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser.close());
beforeEach(async () => {
  context = await browser.newContext({ viewport: VIEWPORT, baseURL: inject('siteUrl') });
  page = await context.newPage();
});
afterEach(() => context.close());

const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const heading = (name: string) => page.getByRole('heading', { name }).waitFor();

async function signInAs(name: string): Promise<void> {
  await press('Continue with Apple');
  await page.getByLabel('Name').fill(name);
  await page.getByLabel('Email').fill(`${name.toLowerCase()}@example.com`);
  await press('Continue');
}

/** What an automated check finds that keeps people from using a part of the page. */
async function barriers(part = 'body'): Promise<string[]> {
  await page.evaluate(AXE);
  return page.evaluate(async (part) => {
    const axe = Reflect.get(window, 'axe') as {
      run(
        context: object,
        options: object,
      ): Promise<{ violations: { id: string; impact: string; nodes: { html: string }[] }[] }>;
    };
    const { violations } = await axe.run(
      { include: [part], exclude: ['.maplibregl-map'] },
      // Spoken names part with dashes what is written in two lines.
      { rules: { 'label-content-name-mismatch': { enabled: false } } },
    );
    return violations
      .filter(({ impact }) => impact === 'serious' || impact === 'critical')
      .map(({ id, nodes }) => `${id}: ${nodes.map(({ html }) => html.slice(0, 120)).join(' ')}`);
  }, part);
}

/** Goes through a part of the page with the Tab key, and answers the controls it didn't come to. */
async function outOfReach(part = 'body'): Promise<string[]> {
  const noteFocused = (part: string) => {
    const focused = document.activeElement?.closest(`${part}, ${part} *`);
    return !focused?.hasAttribute('data-reached') && focused?.toggleAttribute('data-reached');
  };
  await page.locator(part).focus();
  do await page.keyboard.press('Tab');
  while (await page.evaluate(noteFocused, part));
  return page.evaluate((part) => {
    const kinds = 'a[href], button:enabled, input:enabled, select:enabled, textarea:enabled';
    const missed = [...document.querySelectorAll<HTMLElement>(`${part} :is(${kinds})`)].filter(
      (control) =>
        control.tabIndex >= 0 &&
        !control.matches('[data-reached], [inert] *') &&
        control.checkVisibility({ visibilityProperty: true }),
    );
    for (const reached of document.querySelectorAll('[data-reached]')) {
      reached.removeAttribute('data-reached');
    }
    return missed.map(({ outerHTML }) => outerHTML.slice(0, 120));
  }, part);
}

it('leads a new user from a link to the chart that it names', async () => {
  await page.goto(`/app/chart${HARBOUR}`);
  await signInAs('Newcomer');
  await heading('Before you open the chart');
  await press('I understand — continue');
  await heading('Your boat');
  await page.getByLabel('Draught (m)', { exact: true }).fill('1.8');
  await press('Continue');
  await heading('How much on screen?');
  await press('Continue');
  await heading('Keep your settings on every device');
  await press('Turn on settings sync');
  await chartIsDrawn(page);
  await page.getByText('HARBOR · Z 13.0').first().waitFor();

  await page.reload();
  await chartIsDrawn(page);
});

it('keeps its view in the address, and goes where a link leads', async () => {
  await skipFirstRun(context);
  await page.goto('/signin');
  await signInAs('Mariner');
  await heading('Your account');
  await openChart(page, HARBOUR);
  await chartIsDrawn(page);
  const entries = await page.evaluate(() => history.length);
  await page.mouse.move(450, 300);
  await page.mouse.down();
  await page.mouse.move(350, 250, { steps: 5 });
  await page.mouse.up();
  await expect.poll(() => page.url()).not.toContain('c=42.357,-71.03');
  expect(await page.evaluate(() => history.length)).toBe(entries);
  await page.evaluate(() => {
    history.pushState({}, '', '/app/chart?c=42.4,-70.9&z=11&m=1');
    dispatchEvent(new PopStateEvent('popstate', { state: {} }));
  });
  await page.getByTestId('chart.sharedPoint.value').filter({ hasText: '42°24.0′ N' }).waitFor();
  await page
    .getByText(/· Z 11\.0/)
    .first()
    .waitFor();
});

it('keeps the chart through a reload at sea, and says so', async () => {
  await skipFirstRun(context);
  await page.goto('/signin');
  await signInAs('Offshore');
  await heading('Your account');
  await openChart(page, HARBOUR);
  // Tiles are stored from the moment on when the page has its worker.
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  await page.reload();
  await chartIsDrawn(page);

  await context.setOffline(true);
  await page.reload();
  await chartIsDrawn(page);
  await page.getByText('HARBOR · Z 13.0 · OFFLINE').first().waitFor();
  await page.getByTestId('chart.cutOff').waitFor();
});

it('can be used with the keyboard alone, and without seeing it', async () => {
  await skipFirstRun(context);
  await page.goto('/signin');
  await signInAs('Keys');
  await heading('Your account');
  await openChart(page, HARBOUR);
  await chartIsDrawn(page);
  expect(await barriers()).toEqual([]);
  expect(await outOfReach()).toEqual([]);
  const isFocused = (element: Element) => element === document.activeElement;
  const open = '[data-testid="chart.sidePanel"][data-open="true"]';
  const menu = 'Menu — switch view';
  for (const [name, entry] of [
    ...[[menu], ['Settings'], ['Layers'], ['Find a place'], ['WHERE AM I']],
    ...['Logbook', 'Waypoints', 'Routes', 'Weather', 'Send a report'].map((name) => [menu, name]),
  ]) {
    const button = page.getByRole('button', { name, exact: true });
    await button.focus();
    await page.keyboard.press('Enter');
    await expect.poll(() => button.getAttribute('aria-expanded')).toBe('true');
    if (entry) {
      await page.locator(open).getByRole('button', { name: entry }).focus();
      await page.keyboard.press('Enter');
      await page.locator(`${open}:not([data-side="leading"])`).waitFor();
    }
    await page.locator(`${open} .mirl-panel-busy`).waitFor({ state: 'detached' });
    await expect.poll(() => page.locator(`${open} :focus, ${open}:focus`).count()).toBe(1);
    await page.waitForTimeout(400);
    expect(await barriers(open), entry ?? name).toEqual([]);
    expect(await outOfReach(open), entry ?? name).toEqual([]);
    await page.locator(`${open} button`).first().focus();
    await page.keyboard.press('Escape');
    await expect.poll(() => button.getAttribute('aria-expanded')).toBe('false');
    const message = `back from ${entry ?? name}`;
    await expect.poll(() => button.evaluate(isFocused), { message }).toBe(true);
  }
});

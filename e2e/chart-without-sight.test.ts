/*
 * Goes through the chart screen and its panels with the keyboard, and checks in each that axe-core
 * finds nothing serious and that the Tab key comes to the controls. One signed-in page serves the
 * whole run. `barriers` and `outOfReach` take a selector and answer a list of texts, so a failed
 * expectation prints what is in the way. They look at the whole page first, then at one open panel
 * after another, when it has loaded and stopped moving.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { launchBrowser } from './support/browser.ts';
import { chartIsDrawn, openChart, prepareCharts } from './support/chart-screen.ts';
import { signIn } from './support/trial-page.ts';

/**
 * Kept as source text, because it is run inside the page, where it puts `axe` on the window.
 */
const AXE = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');
/** Small, because every pixel of the chart is drawn without a graphics card. */
const VIEWPORT = { width: 900, height: 620 };
const HARBOUR = '?c=42.357,-71.03&z=13';

let browser: Browser;
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser();
  const context = await browser.newContext({ viewport: VIEWPORT, baseURL: inject('siteUrl') });
  await prepareCharts(context);
  page = await context.newPage();
  await signIn(page);
});
afterAll(() => browser.close());

/** What an automated check finds that keeps people from using a part of the page. */
async function barriers(part = 'body'): Promise<string[]> {
  await page.evaluate(AXE);
  // The selector is handed over as an argument, since a function sent to the page can't see the
  // variables around it.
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
    // Findings of lesser impact are let through. The HTML is cut to 120 characters to keep the
    // message readable.
    return violations
      .filter(({ impact }) => impact === 'serious' || impact === 'critical')
      .map(({ id, nodes }) => `${id}: ${nodes.map(({ html }) => html.slice(0, 120)).join(' ')}`);
  }, part);
}

/** Goes through a part of the page with the Tab key, and answers the controls it didn't come to. */
async function outOfReach(part = 'body'): Promise<string[]> {
  // Marks the focused control and answers true if it is new. A control that has its mark already,
  // or a focus outside the part, answers something falsy and ends the loop. With three buttons in
  // a panel that keeps the focus, the fourth Tab is back at the first and stops.
  const noteFocused = (part: string) => {
    const focused = document.activeElement?.closest(`${part}, ${part} *`);
    return !focused?.hasAttribute('data-reached') && focused?.toggleAttribute('data-reached');
  };
  await page.locator(part).focus();
  do await page.keyboard.press('Tab');
  while (await page.evaluate(noteFocused, part));
  return page.evaluate((part) => {
    const kinds = 'a[href], button:enabled, input:enabled, select:enabled, textarea:enabled';
    // Counts as missed what has no mark although Tab should come to it: enabled, visible, not
    // taken out by a negative tabindex, and not within something inert.
    const missed = [...document.querySelectorAll<HTMLElement>(`${part} :is(${kinds})`)].filter(
      (control) =>
        control.tabIndex >= 0 &&
        !control.matches('[data-reached], [inert] *') &&
        control.checkVisibility({ visibilityProperty: true }),
    );
    // Marks left behind would end the next round at its first control.
    for (const reached of document.querySelectorAll('[data-reached]')) {
      reached.removeAttribute('data-reached');
    }
    return missed.map(({ outerHTML }) => outerHTML.slice(0, 120));
  }, part);
}

/** A panel that still slides in has other colours, and isn't where it will be. */
const hasArrived = (panel: Element) =>
  Promise.allSettled(
    panel
      .getAnimations({ subtree: true })
      .filter((each) => each.effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY)
      .map(({ finished }) => finished),
  ).then(() => undefined);

it('can be used with the keyboard alone, and without seeing it', async () => {
  await openChart(page, HARBOUR);
  await chartIsDrawn(page);
  // The last to come into view.
  await page.getByTestId('chart.marina').first().waitFor();
  expect(await barriers()).toEqual([]);
  expect(await outOfReach()).toEqual([]);
  const isFocused = (element: Element) => element === document.activeElement;
  const open = '[data-testid="chart.sidePanel"][data-open="true"]';
  const menu = 'Menu — switch view';
  // The first five are buttons that open a panel directly. The other five panels are reached by an
  // entry of the menu, so `name` is the menu's button there, and the focus has to come back to it.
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
      // An open panel on the leading side isn't taken for the one that the entry leads to.
      await page.locator(`${open}:not([data-side="leading"])`).waitFor();
    }
    await page.locator(`${open} .mirl-panel-busy`).waitFor({ state: 'detached' });
    // Exactly one element has the focus, in the panel or the panel itself. Zero would mean that it
    // stayed behind on the page.
    await expect.poll(() => page.locator(`${open} :focus, ${open}:focus`).count()).toBe(1);
    // Endless animations aren't waited for, as they never finish, and a cancelled one doesn't fail
    // the wait. Colours and positions are checked after this.
    await page.locator(open).evaluate(hasArrived);
    expect(await barriers(open), entry ?? name).toEqual([]);
    expect(await outOfReach(open), entry ?? name).toEqual([]);
    // The Tab round may have left the focus elsewhere; Escape has to be pressed from inside the
    // panel.
    await page.locator(`${open} button`).first().focus();
    await page.keyboard.press('Escape');
    await expect.poll(() => button.getAttribute('aria-expanded')).toBe('false');
    const message = `back from ${entry ?? name}`;
    // Without this, someone who can't see the page would lose their place when a panel closes.
    await expect.poll(() => button.evaluate(isFocused), { message }).toBe(true);
  }
});

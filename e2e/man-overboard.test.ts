import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { launchBrowser } from './support/browser.ts';
import { openChartAtSea } from './support/chart-at-sea.ts';
import { playOn } from './support/instruments-on-page.ts';

let browser: Browser;
let page: Page;
let endTraffic = () => {};

beforeAll(async () => {
  browser = await launchBrowser();
  page = await openChartAtSea(browser, inject('siteUrl'));
  endTraffic = await playOn(page, 'traffic', 240);
});
afterAll(async () => {
  endTraffic();
  await browser.close();
});

const part = (name: string) => page.getByTestId(name);
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first();

/** Opens the menu of the point nearest to the button where the chart itself can be pressed. */
async function pressPoint(): Promise<void> {
  const menu = page.getByRole('menu');
  await expect
    .poll(async () => {
      const point = await part('chart.mob').evaluate(nearestOnChart);
      if (point) await page.mouse.click(...point, { button: 'right' });
      return menu.isVisible();
    })
    .toBe(true);
}

function nearestOnChart(button: Element): [x: number, y: number] | undefined {
  const { left, top } = button.getBoundingClientRect();
  const points: [x: number, y: number][] = [];
  for (let x = 8; x < innerWidth; x += 16) {
    for (let y = 8; y < innerHeight; y += 16) {
      if (document.elementFromPoint(x, y)?.matches('canvas')) points.push([x, y]);
    }
  }
  const away = ([x, y]: [x: number, y: number]) => Math.hypot(x - left, y - top);
  return points.sort((one, other) => away(one) - away(other))[0];
}

async function choose(item: RegExp): Promise<void> {
  await pressPoint();
  await page.getByRole('menuitem', { name: item }).click();
}

async function openPanel(entry: string): Promise<void> {
  await part('chart.menuButton').click();
  await part(`menu.${entry}`).click();
}

/** Whatever can come to lie over the chart; Escape closes each. */
const OPENED: Record<string, () => Promise<unknown>> = {
  'the menu of a point beside it': pressPoint,
  'what is here': async () => {
    await choose(/^What is here/);
    await part('inspect.card').waitFor();
  },
  'the card of a dropped mark': async () => {
    await choose(/^Drop a waypoint/);
    // A phone's alarm may have its place.
    await part('chart.dropCard').waitFor({ state: 'attached' });
  },
  'a measurement, moved into the corner': async () => {
    await choose(/^Measure from my position/);
    const grip = button(/^Move the measure card/);
    for (const way of ['Right', 'Down'])
      for (let step = 0; step < 9; step += 1) await grip.press(`Shift+Arrow${way}`);
  },
  'the card of a vessel': () =>
    page.locator('[data-mark][aria-label*="Wexcombe" i]').first().press('Enter'),
  'the menu': () => part('chart.menuButton').click(),
  'a panel': () => openPanel('waypoints'),
  'a tip': () => part('chart.locate').focus(),
  'the question before the recording ends': () => part('chart.recordStop').click(),
  'the question before the chart is left': async () => {
    await openPanel('crew');
    await page.getByText(/^Collision alarms are off|unanswered/).waitFor();
  },
  'its own question': () => part('chart.mob').press('Enter'),
};

it('marks who falls overboard at once, in one place, whatever is open', async () => {
  await part('chart.recordStart').click();
  await button('Acknowledge all').click();
  const mob = part('chart.mob');
  for (const [width, height] of [
    [390, 844],
    [667, 375],
  ] as const) {
    await page.setViewportSize({ width, height });
    const places = new Set<string>();
    for (const [name, open] of Object.entries(OPENED)) {
      await open();
      const box = (await mob.boundingBox())!;
      places.add(`${Math.round(box.x)} ${Math.round(box.y)}`);
      expect(await mob.evaluate(liesFree), `${name} at ${width} × ${height}`).toBe(true);
      await page.mouse.move(box.x + box.width / 2, box.y + box.height / 2);
      await page.mouse.down();
      await expect
        .poll(() => mob.getAttribute('aria-pressed'), { message: `held beside ${name}` })
        .toBe('true');
      await page.mouse.up();
      // It would hide the way back.
      await part('chart.leave').waitFor({ state: 'detached' });
      for (let layer = 0; layer < 3; layer += 1) await page.keyboard.press('Escape');
      await page.evaluate(forgetMark);
    }
    expect([...places]).toHaveLength(1);
  }
});

it('keeps the mark when the button that clears it is tapped twice', async () => {
  for (const [width, height] of [
    [390, 844],
    [1280, 800],
  ] as const) {
    await page.setViewportSize({ width, height });
    if (!(await part('chart.mobCard').isVisible())) await part('chart.mob').click({ delay: 1200 });
    const clear = button('Clear the man-overboard mark');
    const box = (await clear.boundingBox())!;
    for (const x of [8, box.width / 2, box.width - 8])
      for (const y of [6, box.height / 2, box.height - 6]) {
        await clear.dblclick({ position: { x, y } });
        expect(await part('chart.mobCard').isVisible(), `${x}, ${y} of ${width}`).toBe(true);
        await page.keyboard.press('Escape');
        await clear.waitFor();
      }
  }
  // A phone that is turned, or a window made smaller, keeps the way back in sight.
  for (const [width, height] of [
    [568, 320],
    [667, 375],
    [375, 667],
  ] as const) {
    await page.setViewportSize({ width, height });
    // The card takes its place anew with each second.
    await page.waitForTimeout(1500);
    expect(await part('chart.mobBearing').evaluate(liesFree), `${width} × ${height}`).toBe(true);
  }
});

function forgetMark(): void {
  const key = 'veverer.mob.mark';
  for (const storage of [localStorage, sessionStorage]) storage.removeItem(key);
  dispatchEvent(new CustomEvent('veverer:mob-mark', { detail: { key } }));
}

/** Whether all of an element can be seen, and pressed. */
function liesFree(element: Element): boolean {
  const { left, right, top, bottom } = element.getBoundingClientRect();
  const [x, y] = [(left + right) / 2, (top + bottom) / 2];
  const around = [
    [x, y],
    [left + 4, y],
    [right - 4, y],
    [x, top + 4],
    [x, bottom - 4],
  ] as const;
  return around.every(([x, y]) => element.contains(document.elementFromPoint(x, y)));
}

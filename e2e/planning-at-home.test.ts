import type { Browser } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { DESKTOP, launchBrowser } from './support/browser.ts';
import { openChart, prepareCharts } from './support/chart-screen.ts';
import { signIn } from './support/trial-page.ts';

let browser: Browser;
beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser.close());

const MARKS = 160;
/** The last ones by name have no note, and lower rows. */
const NOTED = 130;
const pointOf = (n: number) =>
  `<wpt lat="42.3" lon="-70.${n + 100}"><name>Mark ${n + 100}</name>${n < NOTED ? '<desc>Seen</desc>' : ''}</wpt>`;
/** Some sites send an empty line before it. */
const GPX = `
<?xml version="1.0"?><gpx version="1.1" creator="test" xmlns="http://www.topografix.com/GPX/1/1">
  ${Array.from({ length: MARKS }, (_, n) => pointOf(n)).join('')}
</gpx>`;

function isInSight(element: Element): boolean {
  const { left, right, top, bottom } = element.getBoundingClientRect();
  const hit = document.elementFromPoint((left + right) / 2, bottom - 4);
  return top >= 0 && bottom <= innerHeight && element.contains(hit);
}

/** The chart of somebody with many marks, and how its panels are opened. */
async function openWithMarks() {
  const context = await browser.newContext({ ...DESKTOP, baseURL: inject('siteUrl') });
  await prepareCharts(context);
  const page = await context.newPage();
  await signIn(page);
  await openChart(page);
  const open = async (panel: string) => {
    await page.getByTestId('chart.menuButton').click();
    await page.getByTestId(`menu.${panel}`).click();
  };
  await open('routes');
  const choosing = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Import a GPX file' }).click();
  const file = { name: 'marks.gpx', mimeType: 'application/gpx+xml', buffer: Buffer.from(GPX) };
  await (await choosing).setFiles(file);
  await page.getByText(`Imported ${MARKS} marks`).waitFor();
  return { page, open };
}

it('offers to delete marks wherever in a long list they are selected', async () => {
  const { page, open } = await openWithMarks();
  await open('waypoints');
  await page.getByRole('radio', { name: 'NAME' }).click();
  await page.getByRole('button', { name: 'Add waypoint' }).scrollIntoViewIfNeeded();
  for (const last of [258, 259]) {
    await page.getByRole('checkbox', { name: `Select Mark ${last}` }).check();
  }
  const remove = page.getByRole('button', { name: 'Delete 2 marks' });
  // Playwright's own press would scroll to the button first.
  const { x, y, width, height } = (await remove.boundingBox())!;
  await page.mouse.click(x + width / 2, y + height / 2);
  const question = page.getByRole('group', { name: 'Delete 2 marks?' });
  await expect.poll(() => question.evaluate(isInSight)).toBe(true);
  await page.setViewportSize({ width: 667, height: 375 });
  await question.getByRole('button', { name: 'Delete' }).click();
  await page.getByText(`${MARKS - 2} marks`, { exact: true }).waitFor();
  expect(await remove.count()).toBe(0);
  // In a low window all of the panel is scrolled, in a high one what stands below its head.
  await page.setViewportSize({ width: 390, height: 844 });
  const list = page.locator('.mirl-chrome-panel[data-open="true"] > .mirl-panel-body');
  await list.evaluate((element) => element.scrollTo(0, element.scrollHeight / 2));
  const rowInSight = () =>
    page.evaluate(() => document.elementFromPoint(100, 400)?.closest('li')?.textContent);
  await expect.poll(rowInSight).toContain('Mark');
  await page.context().close();
});

it('builds a route by the keys alone, of no mark that they only came past', async () => {
  const { page } = await openWithMarks();
  const { keyboard } = page;
  await page.getByRole('button', { name: 'New route' }).press('Enter');
  await keyboard.type('Summer');
  await keyboard.press('Enter');
  const picker = page.getByRole('combobox', { name: 'Add mark' });
  await picker.focus();
  await keyboard.type('Mark 121');
  await keyboard.press('Enter');
  const legs = page.getByRole('region', { name: 'Legs' }).getByRole('listitem');
  await expect.poll(() => legs.count()).toBe(1);
  await keyboard.press('ArrowDown');
  await keyboard.press('ArrowDown');
  const second = await picker.locator('option:checked').innerText();
  await keyboard.press('Tab');
  await keyboard.press('Enter');
  await expect.poll(() => legs.count()).toBe(2);
  expect(await legs.locator('strong:first-child').allTextContents()).toEqual([
    expect.stringContaining('Mark 121'),
    expect.stringContaining(second),
  ]);
  // A press beside a mark has only missed it.
  await page.mouse.click(200, 600);
  // From the open list, or with the mouse, the choice itself adds the mark.
  await picker.selectOption('Mark 103');
  await expect.poll(() => legs.count()).toBe(3);
  await picker.selectOption('Mark 104');
  await expect.poll(() => legs.count()).toBe(4);
  await picker.click({ trial: true });
  await page.context().close();
});

it('opens on the next device as the first one was set up, without asking for it all again', async () => {
  const openDevice = async (settings: Record<string, string> = {}) => {
    const context = await browser.newContext({ ...DESKTOP, baseURL: inject('siteUrl') });
    await prepareCharts(context, { settings });
    const page = await context.newPage();
    await page.goto('/signin?returnTo=/app/chart');
    await page.getByRole('button', { name: 'Continue with Apple' }).click();
    await page.getByLabel('Name').fill('Nan Next');
    await page.getByLabel('Email').fill('nan@next-device.example');
    await page.getByRole('button', { name: 'Continue', exact: true }).click();
    return page;
  };
  const first = await openDevice({ 'zavo.chart.complexity': 'everything' });
  await first.getByRole('button', { name: 'I understand — continue' }).click();
  await first.getByTestId('chart.menuButton').waitFor();
  await first.goto('/account');
  await first.getByRole('button', { name: 'Add a boat' }).click();
  await first.getByLabel('Name', { exact: true }).fill('Gull');
  await first.getByRole('button', { name: 'Save' }).click();
  await first.getByRole('button', { name: /^Gull/ }).waitFor();
  await first.getByRole('switch', { name: 'Settings sync' }).click();
  await first.getByText('Settings sync is on.').waitFor();
  await first.getByText('Checked against your DUDAriva account').waitFor();

  const next = await openDevice({
    'zavo.onboarding.boatPrompted': 'off',
    'zavo.onboarding.complexityChosen': 'off',
    'zavo.onboarding.syncOffered': 'off',
  });
  const question = next.getByText(/^STEP \d/);
  await next.getByTestId('chart.menuButton').or(question).first().waitFor();
  expect(await question.allTextContents()).toEqual([]);
  expect(await next.evaluate(() => localStorage.getItem('zavo.chart.complexity'))).toBe(
    'everything',
  );
  await Promise.all([first, next].map((page) => page.context().close()));
});

import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { DESKTOP, launchBrowser, watchErrors } from './support/browser.ts';
import { openChart, prepareCharts } from './support/chart-screen.ts';

let browser: Browser;
beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser.close());

/** One of the user's own browsers. */
async function openDevice(): Promise<Page> {
  const context = await browser.newContext({ ...DESKTOP, baseURL: inject('siteUrl') });
  await prepareCharts(context);
  const page = await context.newPage();
  await page.goto('/signin');
  await page.getByRole('button', { name: 'Continue with Apple' }).click();
  await page.getByLabel('Name').fill('Sid Sync');
  await page.getByLabel('Email').fill('sid@two-devices.example');
  await page.getByRole('button', { name: 'Continue', exact: true }).click();
  await page.getByRole('heading', { name: 'Your account', exact: true }).waitFor();
  return page;
}

async function openWaypoints(page: Page): Promise<void> {
  await openChart(page);
  await page.getByTestId('chart.menuButton').click();
  await page.getByTestId('menu.waypoints').click();
}

const setting = (page: Page, key: string) =>
  page.evaluate((name) => localStorage.getItem(name), key);

it('what is shared on one device is on the other, and a safety setting is asked about', async () => {
  const [helm, home] = [await openDevice(), await openDevice()];
  const errors = [watchErrors(helm), watchErrors(home)];
  for (const kind of ['Waypoint', 'Settings']) {
    await helm.getByRole('switch', { name: `${kind} sync` }).click();
    await helm.getByText(`${kind} sync is on.`).waitFor();
  }
  await helm.evaluate(() => {
    localStorage.setItem('zavo.chart.theme', 'dusk');
    localStorage.setItem('zavo.chart.safetyDepthWash', 'on');
  });
  await openWaypoints(helm);
  await helm.getByRole('button', { name: 'Add waypoint' }).click();
  await helm.getByLabel('Name', { exact: true }).fill('Kelp reef');
  await helm.getByLabel('Latitude').fill('42.35');
  await helm.getByLabel('Longitude').fill('-71.02');
  await helm.getByRole('button', { name: 'Save', exact: true }).click();
  await helm.getByText('On. Waypoints saved here are uploaded').waitFor();
  await helm.getByText('NOT YET UPLOADED').waitFor({ state: 'detached' });
  const manage = helm.getByRole('link', { name: 'Manage sync in your account' });
  expect(await manage.getAttribute('href')).toBe('/account#waypoint-sync');

  // No panel is open there.
  await openChart(home, '?c=42.35,-71.02&z=13');
  await home.getByRole('button', { name: /^Kelp reef, / }).waitFor();
  await expect.poll(() => setting(home, 'zavo.chart.theme')).toBe('dusk');
  expect(await setting(home, 'zavo.chart.safetyDepthWash')).not.toBe('on');
  await home.getByTestId('chart.waitingSettings.answer').click();
  const question = home.getByRole('region', { name: 'One safety setting is waiting for you' });
  // What is here stands first, what the account has beside it.
  await question.getByRole('row', { name: 'Off On' }).waitFor();
  await question.getByRole('button', { name: "Use the account's" }).click();
  await question.waitFor({ state: 'detached' });
  expect(await setting(home, 'zavo.chart.safetyDepthWash')).toBe('on');
  // No boat is in force there yet, so that all water would look deep enough.
  await openChart(home);
  await home.getByTestId('chart.noSafetyDepth.boats').click();
  await home.getByRole('button', { name: 'Add a boat' }).waitFor();
  // On a phone, what it says makes room for the buttons beside the panel.
  await home.setViewportSize({ width: 390, height: 844 });
  await home.getByTestId('chart.menuButton').click({ trial: true });
  expect(errors).toEqual([[], []]);
});

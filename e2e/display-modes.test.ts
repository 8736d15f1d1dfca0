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

it('opens the chart in the colours it was left in, before the client runs', async () => {
  const page = await browser.newPage({ baseURL: inject('siteUrl'), colorScheme: 'light' });
  await prepareCharts(page.context());
  await signIn(page);
  await openChart(page);
  await page.getByTestId('chart.settingsButton').click();
  await page.getByRole('radio', { name: 'Night' }).first().click();
  await expect.poll(() => ground(page)).toBe('rgb(6, 7, 6)');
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

it('shows no white to a dark system', async () => {
  const page = await browser.newPage({ baseURL: inject('siteUrl'), colorScheme: 'dark' });
  await page.route('**/assets/index.mirl-*.js', () => {});
  await page.goto('/app/chart', { waitUntil: 'commit' });
  await expect.poll(() => ground(page)).toBe('rgb(11, 17, 22)');
  await page.close();
});

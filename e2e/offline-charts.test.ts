import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { launchBrowser } from './support/browser.ts';
import { chartIsDrawn, openChart, prepareCharts } from './support/chart-screen.ts';
import { order, signIn } from './support/trial-page.ts';

const VIEWPORT = { width: 900, height: 620 };
const BAY = '?c=42.36,-70.8&z=12';
const REGION = 'NOAA_ENC-us-gannet-bay';
const HALF = 700_000;

let browser: Browser;

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser.close());

/** Of what there is of the pack on the device. */
const keptBytes = (page: Page) =>
  page.evaluate(async (region) => {
    let folder = await navigator.storage.getDirectory();
    for (const name of ['packs', region]) folder = await folder.getDirectoryHandle(name);
    for await (const entry of folder.values()) {
      if (entry instanceof FileSystemFileHandle && entry.name.endsWith('.pmtiles')) {
        return (await entry.getFile()).size;
      }
    }
    return 0;
  }, REGION);

it('takes a region along that is picked on the chart, and draws it when the network is gone', async () => {
  const context = await browser.newContext({ viewport: VIEWPORT, baseURL: inject('siteUrl') });
  await prepareCharts(context);
  const page = await context.newPage();
  await signIn(page);
  await openChart(page, BAY);
  await chartIsDrawn(page);
  await page.getByTestId('chart.settingsButton').click();
  await page.getByRole('button', { name: 'REGIONS ON THE CHART' }).click();
  const row = page.locator('[data-choice="us-gannet-bay"]');
  await page.locator(`[data-region="${REGION}"]`).waitFor({ state: 'attached' });
  await page.mouse.click(250, 400);
  await page.getByText('1 bundle selected').waitFor();

  await order(inject('chartsUrl'), 'pack', { region: REGION, holdsAt: HALF });
  await page.getByRole('button', { name: 'Download selected' }).click();
  await row.getByText('Downloading · 700 kB').waitFor();
  await row.getByRole('button', { name: 'Pause' }).click();
  await row.getByText('Paused — 700 kB').waitFor();
  expect(await keptBytes(page)).toBe(HALF);
  await row.getByRole('button', { name: 'Remove' }).click();
  await row.getByText('Removes 700 kB of offline charts from this device.').waitFor();
  await row.getByRole('button', { name: 'Keep' }).click();

  // The login page of a harbour's network, which answers every address.
  const body = '<!doctype html>Welcome to Marina WiFi';
  await order(inject('chartsUrl'), 'fault', { path: `/v1/packs/${REGION}`, status: 200, body });
  await row.getByRole('button', { name: 'Resume' }).click();
  await row.getByText('It goes on by itself once it can.').waitFor();
  expect(await keptBytes(page)).toBe(HALF);
  const asked = page.waitForRequest((request) => request.url().includes(`/v1/packs/${REGION}`));
  await page.evaluate(() => window.dispatchEvent(new Event('online')));
  expect((await asked).headers().range).toBe(`bytes=${HALF}-`);
  await row.getByText('On this device').waitFor();

  await row.getByRole('button', { name: 'Remove' }).click();
  await page.keyboard.press('Escape');
  await row.getByText('On this device').waitFor();

  await order(inject('chartsUrl'), 'pack', { region: REGION, build: 'anew' });
  await page.reload();
  await chartIsDrawn(page);
  await page.getByTestId('chart.settingsButton').click();
  await page.getByRole('button', { name: 'OFFLINE CHARTS' }).click();
  await row.getByText('Newer charts have been published.').waitFor();
  await row.getByRole('button', { name: 'Download newer charts' }).click();
  await row.getByText("Downloaded and checked against ZAVO's published digest.").waitFor();
  await context.setOffline(true);
  const later = await context.newPage();
  await later.goto(`/app/chart${BAY}`);
  await chartIsDrawn(later);
  await later.getByText('· OFFLINE').first().waitFor();

  // The last region goes, by another tab: the chart is cut off, and says so.
  await row.getByRole('button', { name: 'Remove' }).click();
  await page.getByTestId('offline.removeConfirm').click();
  await row.getByRole('button', { name: 'Download', exact: true }).waitFor();
  await later.getByTestId('chart.cutOff').waitFor();
  await later.getByText('· OFFLINE').first().waitFor();
  await context.close();
});

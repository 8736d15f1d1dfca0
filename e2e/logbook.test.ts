import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { BrowserContext, Page } from 'playwright-core';
import { expect, inject, it } from 'vitest';
import { IDB_NAME } from '../src/site/storage/browser-database.ts';
import { launchLasting } from './support/browser.ts';
import { openChart, prepareCharts } from './support/chart-screen.ts';
import { signIn } from './support/trial-page.ts';

const BERTH = { latitude: 42.355, longitude: -71.035, accuracy: 5 };
const FIXES = 5;

/** Answers the latitudes that the page is told from then on. */
async function noteFixes(context: BrowserContext): Promise<number[]> {
  const told: number[] = [];
  await context.exposeBinding('noteFix', (_, latitude: number) => void told.push(latitude));
  await context.addInitScript(() => {
    const { geolocation } = navigator;
    const watch = geolocation.watchPosition.bind(geolocation);
    geolocation.watchPosition = (listener, ...others) =>
      watch(
        (position) => {
          Reflect.get(globalThis, 'noteFix')(position.coords.latitude);
          listener(position);
        },
        ...others,
      );
  });
  return told;
}

async function openBrowser(profile: string): Promise<{ context: BrowserContext; page: Page }> {
  const context = await launchLasting(profile, {
    baseURL: inject('siteUrl'),
    viewport: { width: 800, height: 600 },
    geolocation: BERTH,
    permissions: ['geolocation'],
  });
  await prepareCharts(context);
  return { context, page: await context.newPage() };
}

/** The latitudes of all points of the passage, as they lie on the disk. */
const storedTrack = (page: Page) =>
  page.evaluate(async (name) => {
    const database = await new Promise<IDBDatabase>((resolve) => {
      const request = indexedDB.open(name);
      request.onsuccess = () => resolve(request.result);
    });
    const records = await new Promise<unknown[]>((resolve) => {
      const request = database.transaction('passage').objectStore('passage').getAll();
      request.onsuccess = () => resolve(request.result);
    });
    database.close();
    return JSON.stringify(records);
  }, IDB_NAME);

it('has all but the latest fix of a passage when the browser is killed, and goes on with it, in whichever tab is left', async () => {
  const profile = mkdtempSync(join(tmpdir(), 'logbook-'));
  const sailed: number[] = [];
  let { latitude } = BERTH;
  const sail = async (context: BrowserContext, told: number[]) => {
    const before = told.length;
    while (told.length < before + FIXES) {
      latitude += 0.00002;
      await context.setGeolocation({ ...BERTH, latitude });
      await new Promise((resolve) => setTimeout(resolve, 1_000));
    }
    sailed.push(...told.slice(before, -1));
  };
  const openTab = async (page: Page) => {
    await openChart(page, '?c=42.355,-71.035&z=13');
    return page.getByTestId('chart.recording');
  };
  try {
    for (let run = 0; run < 2; run += 1) {
      const { context, page } = await openBrowser(profile);
      const told = await noteFixes(context);
      if (run === 0) await signIn(page);
      const recording = await openTab(page);
      if (run === 0) await page.getByTestId('chart.recordStart').click();
      await recording.waitFor();
      await sail(context, told);
      const session = await context.newCDPSession(page);
      const closed = new Promise((resolve) => context.once('close', resolve));
      void session.send('Browser.crash').catch(() => {});
      await closed;
    }
    const { context, page } = await openBrowser(profile);
    const told = await noteFixes(context);
    await (await openTab(page)).waitFor();
    const other = await context.newPage();
    await (await openTab(other)).waitFor();
    await sail(context, told);
    await page.close();
    await sail(context, told);
    await other.getByTestId('chart.recordStop').click();
    await other.getByTestId('chart.recordStopConfirm').click();
    await other.getByTestId('chart.recordStart').waitFor();
    const stored = await storedTrack(other);
    expect(sailed.filter((one) => !stored.includes(`"latitude":${one},`))).toEqual([]);

    await other.getByTestId('chart.menuButton').click();
    await other.getByTestId('menu.logbook').click();
    await other.locator('[data-passage] button').first().click();
    const drawn = other.getByTestId('chart.passageTrack').locator('defs path');
    await expect.poll(() => drawn.getAttribute('d')).toMatch(/^M.+L/);
    await context.close();
  } finally {
    rmSync(profile, { recursive: true, force: true, maxRetries: 10, retryDelay: 200 });
  }
});

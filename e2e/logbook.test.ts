import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, chromium, type Page } from 'playwright-core';
import { expect, inject, it } from 'vitest';
import { findChromium } from '../scripts/chromium.mjs';
import { IDB_NAME } from '../src/site/sync/browser-database.ts';
import { SWITCHES } from './support/browser.ts';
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
  const context = await chromium.launchPersistentContext(profile, {
    ...{ executablePath: findChromium(), args: SWITCHES, baseURL: inject('siteUrl') },
    ...{ viewport: { width: 800, height: 600 }, geolocation: BERTH, permissions: ['geolocation'] },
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
    const read = (store: string, keys: IDBKeyRange | undefined) =>
      new Promise<unknown[]>((resolve) => {
        const request = database.transaction(store).objectStore(store).getAll(keys);
        request.onsuccess = () => resolve(request.result);
      });
    const tail = 'dudariva.passage.tail.';
    const texts = await read('kv', IDBKeyRange.bound(tail, `${tail}\uffff`));
    const records = await read('passage', undefined);
    database.close();
    return `${JSON.stringify(records)} ${texts.join(' ')}`;
  }, IDB_NAME);

it('has all but the latest fix of a passage when the browser is killed, and goes on with it', async () => {
  const profile = mkdtempSync(join(tmpdir(), 'logbook-'));
  const sailed: number[] = [];
  let { latitude } = BERTH;
  try {
    for (let run = 0; run < 2; run += 1) {
      const { context, page } = await openBrowser(profile);
      const told = await noteFixes(context);
      if (run === 0) await signIn(page);
      await openChart(page, '?c=42.355,-71.035&z=13');
      if (run === 0) await page.getByTestId('chart.recordStart').click();
      await page.getByTestId('chart.recording').waitFor();
      const before = told.length;
      while (told.length < before + FIXES) {
        latitude += 0.00002;
        await context.setGeolocation({ ...BERTH, latitude });
        await page.waitForTimeout(1_000);
      }
      sailed.push(...told.slice(before, -1));
      const session = await context.newCDPSession(page);
      const closed = new Promise((resolve) => context.once('close', resolve));
      void session.send('Browser.crash').catch(() => {});
      await closed;
    }
    const { context, page } = await openBrowser(profile);
    await page.goto('/robots.txt');
    const stored = await storedTrack(page);
    expect(sailed.filter((one) => !stored.includes(`"latitude":${one},`))).toEqual([]);
    await context.close();
  } finally {
    rmSync(profile, { recursive: true, force: true, maxRetries: 10, retryDelay: 200 });
  }
}, 180_000);

/*
 * Measures in one browser context, whose pages share their storage: first the chart as the service
 * delivers it, then the download of a pack, then the same chart with the pack on the device. Last,
 * the list of regions is blown up to thousands, opened and scrolled. The order matters, because a
 * stored pack would change the first figure and the swollen list would get in the way of the
 * download.
 */
import { join } from 'node:path';
import type { BrowserContext, Page, Route } from 'playwright-core';
import { launchBrowser } from '../e2e/support/browser.ts';
import { chartIsDrawn, openChart, prepareCharts } from '../e2e/support/chart-screen.ts';
import { order, signIn } from '../e2e/support/trial-page.ts';
import { startStack } from '../services/stack.ts';
import { PROJECT_ROOT } from '../src/node/project-root.ts';
import { type Figure, median } from './measure.ts';

const PORT = Number(process.env.PORT ?? 4870);
const LOCAL = join(PROJECT_ROOT, '.local');
const VIEW = '?c=42.357,-71.03&z=13';
const VIEWPORT = { width: 900, height: 620 };
const REGION = 'NOAA_ENC';
const PACK_BYTES = 200_000_000;
const RUNS = 5;
const MANY = 7_000;
const SWIPES = 20;

/** What it costs to take charts along, to draw from them, and to choose among thousands. */
export default async function measureOffline(): Promise<Figure[]> {
  const dataDir = join(LOCAL, 'bench-panels');
  const outDir = join(dataDir, 'site');
  const stack = await startStack({ port: PORT, dataDir, chartsDir: LOCAL, outDir, log: () => {} });
  const browser = await launchBrowser();
  try {
    const context = await browser.newContext({
      viewport: VIEWPORT,
      baseURL: stack.url,
      // The worker that keeps files would keep tiles of the service, too.
      serviceWorkers: 'block',
    });
    await prepareCharts(context);
    const page = await context.newPage();
    await signIn(page);
    await openChart(page, VIEW);
    await chartIsDrawn(page);
    // Taken before any pack is on the device, to be the base of the ratio.
    const fromService = await drawing(context);

    await order(stack.chartsUrl, 'pack', { region: REGION, bytes: PACK_BYTES });
    const { download, plain } = await downloading(page);
    const fromPack = await drawing(context);

    // Applies to this page alone and from now on, so the download above has worked with the real
    // list.
    await page.route(`${stack.chartsUrl}/v1/regions`, offerMany);
    const { opens, longestStop } = await longList(page);
    return [
      { name: 'Plain fetch of 200 MB to a file', value: plain, unit: 'ms' },
      { name: 'Download and check of 200 MB', value: download, unit: 'ms' },
      { name: 'Download, ratio', value: download / plain, unit: '×' },
      { name: 'Chart from the service', value: fromService, unit: 'ms' },
      { name: 'Chart from a pack', value: fromPack, unit: 'ms' },
      { name: 'Chart from a pack, ratio', value: fromPack / fromService, unit: '×' },
      { name: `List of ${MANY} regions shows when it has come`, value: opens, unit: 'ms' },
      { name: `Longest stop while ${MANY} regions scroll`, value: longestStop, unit: 'ms' },
    ];
  } finally {
    await browser.close();
    await stack.close();
  }
}

/** How soon the chart can be read on a page of its own, with nothing in the browser's cache. */
async function drawing(context: BrowserContext): Promise<number> {
  const times: number[] = [];
  while (times.length < RUNS) {
    const page = await context.newPage();
    const session = await context.newCDPSession(page);
    // The setting belongs to this page's session, so each new page needs it again, before it loads
    // anything.
    await session.send('Network.setCacheDisabled', { cacheDisabled: true });
    const start = performance.now();
    await openChart(page, VIEW);
    await chartIsDrawn(page);
    times.push(performance.now() - start);
    // Closed before the next run, so that charts don't compete for the processor.
    await page.close();
  }
  return median(times);
}

async function openRegions(page: Page): Promise<void> {
  await page.getByTestId('chart.settingsButton').click();
  await page.getByTestId('settings.charts.manage').getByRole('button').click();
}

/** Takes the pack along as a user does, and then the same bytes by the shortest way there is. */
async function downloading(page: Page): Promise<{ download: number; plain: number }> {
  await openRegions(page);
  const row = page.locator(`[data-choice="${REGION}"]`);
  // Waiting starts before the press; an answer that came in between would otherwise be missed.
  const ticket = page.waitForResponse((answer) => answer.url().includes('/v1/bundles/'));
  await row.getByRole('button', { name: 'Download' }).click();
  // The service measures a pack when it is asked for the first time.
  const { signed_url } = await (await ticket).json();
  // Starts once the ticket is there, so the first measuring of the pack doesn't count. From here
  // to the row's new text lie the transfer, the check and the storing.
  const start = performance.now();
  await row.getByText('On this device').waitFor();
  const download = performance.now() - start;
  // Runs in the page, after the download has ended, so the two don't share the connection. The
  // bytes go into the browser's private file system; `pipeTo` closes the file at the end, so
  // writing it out is part of the time, while removing it is not.
  const plain = await page.evaluate(async (address) => {
    const start = performance.now();
    const folder = await navigator.storage.getDirectory();
    const file = await folder.getFileHandle('plain', { create: true });
    const { body } = await fetch(address);
    await body?.pipeTo(await file.createWritable());
    const taken = performance.now() - start;
    await folder.removeEntry('plain');
    return taken;
  }, signed_url);
  return { download, plain };
}

/** Answers with an area of the real list over and over, each by a name of its own. */
async function offerMany(route: Route): Promise<void> {
  const answer = await route.fetch();
  const { regions, bundles, areas } = await answer.json();
  const [area] = areas;
  // Picked before the loop adds bundles, so `members` holds only the real ones of the first area.
  const members = bundles.filter(({ area: id }: { area: string }) => id === area.area);
  // Each round adds one area and a copy of each of its bundles. An area with two bundles thus
  // brings 7,000 more areas and 14,000 more bundles.
  for (let index = 0; index < MANY; index += 1) {
    const id = `${area.area}-${index}`;
    // Keeps the order of `members`, since `which` below finds the bundle to copy by its place. The
    // area and its bundles have to agree on these names.
    const names = members.map(({ source }: { source: string }) => `${source}-${id}`);
    areas.push({ ...area, area: id, members: names, name: `${area.name} ${index}` });
    names.forEach((name: string, which: number) => {
      bundles.push({ ...members[which], bundle: name, region: name, area: id });
    });
  }
  // Keeps the status and headers of the real answer and replaces only its body.
  await route.fulfill({ response: answer, json: { regions, bundles, areas } });
}

async function longList(page: Page): Promise<{ opens: number; longestStop: number }> {
  await openChart(page, VIEW);
  await chartIsDrawn(page);
  const list = page.waitForResponse((answer) => answer.url().endsWith('/v1/regions'));
  await openRegions(page);
  // Waits for the whole body, so that `opens` covers what the page does with the list and not its
  // transfer.
  await (await list).finished();
  const start = performance.now();
  await page.locator('[data-choice]').first().waitFor();
  const opens = performance.now() - start;
  const longestStop = await page
    .locator('[data-choice]')
    .first()
    .evaluate(async (row, swipes) => {
      // Climbs from the first row to the nearest ancestor that scrolls; scrolling any other
      // element would move nothing and measure idle frames.
      let list = row.parentElement;
      while (list && getComputedStyle(list).overflowY !== 'auto') list = list.parentElement;
      if (!list) throw new Error('The list does not scroll');
      let longest = 0;
      let last = await new Promise(requestAnimationFrame);
      // Jumps a twentieth of the height at a time: with 700,000 px, 35,000 px per swipe. The
      // longest gap between two frames is the longest stop. The height is read anew each time, as
      // it may change while rows are drawn.
      for (let swipe = 1; swipe <= swipes; swipe += 1) {
        list.scrollTop = (list.scrollHeight * swipe) / swipes;
        const now = await new Promise(requestAnimationFrame);
        longest = Math.max(longest, now - last);
        last = now;
      }
      return longest;
    }, SWIPES);
  return { opens, longestStop };
}

import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Browser, BrowserContext, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import type { Fault } from '../services/faults.ts';
import type { Stack } from '../services/stack.ts';
import { PROJECT_ROOT } from '../src/node/project-root.ts';
import { DESKTOP, launchBrowser, watchErrors } from './support/browser.ts';
import { DesktopApp, startDisplay } from './support/desktop.ts';
import { freePorts } from './support/free-ports.ts';
import type {} from './support/tiles-page/page.ts';
import { order, signIn, siteFolderOf, startSiteLike } from './support/trial-page.ts';

/** Services of its own, because this test breaks them for everybody. */
const PORT = await freePorts(4480);
const DATA = join(PROJECT_ROOT, '.local', 'e2e-tiles');
const SITE = siteFolderOf(DATA);

let stack: Stack;
let browser: Browser;
let context: BrowserContext;
let page: Page;
let userId: string;
let screen: Awaited<ReturnType<typeof startDisplay>>;
let app: DesktopApp;

beforeAll(async () => {
  screen = await startDisplay();
  stack = await startSiteLike(
    { siteUrl: inject('siteUrl'), dataDir: inject('dataDir') },
    PORT,
    DATA,
  );
  mkdirSync(join(SITE, 'admin'), { recursive: true });
  writeFileSync(join(SITE, 'admin', 'index.html'), '<!doctype html><h1>Content</h1>');
  browser = await launchBrowser();
  context = await browser.newContext({ ...DESKTOP, baseURL: stack.url });
  page = await context.newPage();
  userId = await signIn(page);
});

afterAll(async () => {
  app?.process.kill('SIGKILL');
  screen.end();
  await browser?.close();
  await stack?.close();
});

const breakTiles = (fault: Partial<Fault>) =>
  order(stack.chartsUrl, 'fault', { path: '/v1/tiles/', method: 'GET', times: 100_000, ...fault });

async function openTrial(): Promise<void> {
  await page.goto('/trial-tiles/');
  await page.waitForFunction(() => window.trial && navigator.serviceWorker.controller);
}

const draw = (tiles?: string) =>
  page.evaluate(
    async ([id, url]) => {
      await window.trial.draw(id!, url);
      return ['DEPARE', 'LNDARE', 'land_base'].map((layer) => window.trial.drawn(layer) > 0);
    },
    [userId, tiles] as const,
  );

/** The same in the desktop window, with the world basemap last, once the step has led to a new page. */
async function drawInWindow(step: string): Promise<unknown> {
  await app.run(`void (delete window.trial, ${step})`);
  await expect.poll(() => app.run('typeof window.trial')).toBe('object');
  return app.run(`navigator.serviceWorker.ready
    .then(() => trial.draw('${userId}'))
    .then(() => ['DEPARE', 'land_base', 'base_earth'].map((layer) => trial.drawn(layer) > 0))`);
}

const tileCaches = () =>
  page.evaluate(async () => (await caches.keys()).filter((name) => name.includes('tiles')).sort());

it('asks the broker once for two callers, and draws the tiles that the token opens', async () => {
  await openTrial();
  const errors = watchErrors(page);
  const asked: string[] = [];
  page.on('request', (request) => {
    if (request.url().endsWith('mint-mirl-tile-token')) asked.push(request.postData() ?? '');
  });
  const same = await page.evaluate(async (id) => {
    const mint = () => window.trial.getMirlTileToken(id, 'NOAA_ENC');
    const [first, second] = await Promise.all([mint(), mint()]);
    return first === second;
  }, userId);
  expect([same, asked]).toEqual([true, ['{"region":"NOAA_ENC"}']]);
  expect(await draw()).toEqual([true, true, true]);
  expect(errors).toEqual([]);
});

it('draws from its cache while the tile service is down, also after the worker has slept', async () => {
  await openTrial();
  await draw();
  await breakTiles({ cutAfterBytes: 0 });
  await page.reload();
  await page.waitForFunction(() => window.trial);
  expect(await draw()).toEqual([true, true, true]);

  const session = await context.newCDPSession(page);
  await session.send('ServiceWorker.enable');
  await session.send('ServiceWorker.stopAllWorkers');
  const status = await page.evaluate(async () => {
    const name = (await caches.keys()).find((key) => key.includes('NOAA_ENC')) ?? '';
    const [tile] = await (await caches.open(name)).keys();
    return (await fetch(tile!.url)).status;
  });
  expect(status).toBe(200);
  await order(stack.chartsUrl, 'clear');
});

it('gives up the tiles of a set whose build has changed, and of no other', async () => {
  await openTrial();
  await draw();
  const before = await tileCaches();
  expect(before.map((name) => name.replace(/-[^-]+$/, ''))).toEqual([
    'zavo-tiles-v2-NOAA_ENC',
    'zavo-tiles-v2-ZAVO_LAND',
  ]);
  await page.evaluate(async (id) => {
    const { buildTags } = await window.trial.getMirlTileToken(id, 'NOAA_ENC');
    window.trial.postBuildTagsToWorker({});
    window.trial.postBuildTagsToWorker({ ...buildTags, NOAA_ENC: 'next' });
  }, userId);
  await expect.poll(tileCaches).toEqual([before[1]]);
});

it('remembers of missing tiles only the near views of the world', async () => {
  await openTrial();
  await draw();
  const ask = () =>
    page.evaluate(() => {
      const places = ['ZAVO_BASE/9/1/1', 'ZAVO_BASE/8/1/1', 'NOAA_ENC/9/1/1'];
      const asked = places.map((place) => fetch(`${window.trial.tilesUrl}/${place}.mvt`));
      return Promise.all(asked.map((answer) => answer.then(({ status }) => status).catch(() => 0)));
    });
  await breakTiles({ status: 404 });
  expect(await ask()).toEqual([404, 404, 404]);
  await order(stack.chartsUrl, 'clear');
  await breakTiles({ cutAfterBytes: 0 });
  expect(await ask()).toEqual([404, 0, 0]);
  await order(stack.chartsUrl, 'clear');
});

it('knows which tiles the renderer could not load, and asks for them again', async () => {
  await openTrial();
  await page.evaluate(async () => {
    for (const name of await caches.keys()) await caches.delete(name);
  });
  await breakTiles({ path: '/v1/tiles/ZAVO_LAND/', status: 403 });
  expect(await draw()).toEqual([true, true, false]);
  const failed = () =>
    page.evaluate(() => window.trial.erroredTilesOf(window.trial.map!, 'ZAVO_LAND').length);
  expect(await failed()).toBeGreaterThan(0);
  await order(stack.chartsUrl, 'clear');
  const asked = await page.evaluate(async () => {
    const count = window.trial.refreshErroredTiles(window.trial.map);
    await window.trial.map?.once('idle');
    return count;
  });
  expect([asked > 0, await failed()]).toEqual([true, 0]);
  expect(await page.evaluate(() => window.trial.drawn('land_base'))).toBeGreaterThan(0);
});

it('draws a stored pack', async () => {
  await openTrial();
  await page.evaluate((id) => window.trial.mountPack(id), userId);
  expect(await draw('zavopack://NOAA_ENC/{z}/{x}/{y}.mvt')).toEqual([true, true, true]);
});

it('draws in the desktop window too', async () => {
  app = new DesktopApp({
    profile: join(DATA, 'profile'),
    env: { DISPLAY: screen.display },
    surroundings: {
      siteFolder: SITE,
      MIRL_SUPABASE_URL: stack.backendUrl,
      TILE_WORKER_BASE: stack.chartsUrl,
    },
  });
  const session = await page.evaluate(() => Object.entries(localStorage));
  await app.run(`for (const [key, value] of ${JSON.stringify(session)})
    localStorage.setItem(key, value)`);
  const drawn = await drawInWindow(`location.href = '/trial-tiles/index.html'`);
  expect(drawn).toEqual([true, true, false]);
});

it('starts the client without any network once a page has asked for it', async () => {
  await openTrial();
  await page.evaluate(() => window.trial.armOfflineShell());
  await expect.poll(() => page.evaluate(() => caches.has('zavo-shell-v1'))).toBe(true);
  await page.goto('/account');
  await page.getByRole('heading', { name: 'Your account', exact: true }).waitFor();
  await page.goto('/admin/');
  await page.getByRole('heading', { name: 'Content' }).waitFor();

  // Files of many releases later, the document is still there.
  const kept = () =>
    page.evaluate(async () => (await (await caches.open('zavo-shell-v1')).keys()).length);
  await page.evaluate(async () => {
    const shell = await caches.open('zavo-shell-v1');
    for (let i = 0; i < 250; i += 1) await shell.put(`/assets/old-${i}.js`, new Response());
  });
  await openTrial();
  await page.evaluate(() => window.trial.tellClientComplete());
  await expect.poll(kept).toBe(240);

  await stack.close();
  await page.goto('/account?from=sea');
  await page.getByRole('heading', { name: 'Your account', exact: true }).waitFor();
});

it('draws in the desktop window what is stored, else the world, when nothing can be reached', async () => {
  expect(await drawInWindow('location.reload()')).toEqual([true, true, true]);
  const forget = `caches.keys()
    .then((names) => Promise.all(names.filter((name) => /tiles/.test(name)).map((name) => caches.delete(name))))`;
  const step = `${forget}.then(() => location.reload())`;
  expect(await drawInWindow(step)).toEqual([false, false, true]);
});

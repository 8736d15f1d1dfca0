/*
 * Shows the chart while the services behind it fail: tiles cut off, a login page in their place,
 * letters that don't come, access refused. It starts a stack of its own, orders faults from it
 * with `breakPath` and ends them with "clear", which has to happen before the next part relies on
 * that service. Some steps use the chart screen of the app, others the trial page, where
 * `window.canvas` gives a look into the map.
 */
import { join } from 'node:path';
import { afterAll, beforeAll, expect, inject, it, onTestFinished } from 'vitest';
import type { Fault } from '../services/faults.ts';
import type { Stack } from '../services/stack.ts';
import { PROJECT_ROOT } from '../src/node/project-root.ts';
import { watchErrors } from './support/browser.ts';
import {
  browser,
  context,
  draw,
  open,
  page,
  shown,
  startCanvas,
  VIEWPORT,
  workIn,
} from './support/canvas-trial.ts';
import { chartIsDrawn, openChart } from './support/chart-screen.ts';
import { freePorts } from './support/free-ports.ts';
import { order, startSiteLike } from './support/trial-page.ts';

/** Services of its own, because this test breaks them for everybody. */
let stack: Stack;

beforeAll(async () => {
  const port = await freePorts(4580);
  // The port is part of the name, so runs on different ports keep their data apart.
  const dataDir = join(PROJECT_ROOT, '.local', `e2e-chart-${port}`);
  stack = await startSiteLike(
    { siteUrl: inject('siteUrl'), dataDir: inject('dataDir') },
    port,
    dataDir,
  );
  // The trial page comes from the stack started above, so the faults ordered there reach it.
  await startCanvas(stack.url);
});
afterAll(() => stack?.close());

/**
 * With so many times the fault lasts, in effect, until it is cleared.
 */
const breakPath = (service: string, fault: Omit<Fault, 'times'>) =>
  order(service, 'fault', { times: 100_000, ...fault });

it('shows the chart to whoever is signed in, and keeps it when the tile service stops', async () => {
  const errors = watchErrors(page);
  await openChart(page, '?c=42.357,-71.03&z=13');
  await chartIsDrawn(page);
  await page.getByText('HARBOR · Z 13.0').first().waitFor();
  // `void` drops the registration, which can't be passed out of the page.
  await page.evaluate(async () => void (await navigator.serviceWorker.ready));
  await page.goto('/trial/');
  // A worker controls the page once it has taken over its requests; before that nothing could be
  // answered from its store.
  await page.waitForFunction(() => window.canvas && navigator.serviceWorker.controller);
  await draw({ land: true, base: true });
  expect(
    await page.evaluate(() => {
      const { steps, views } = window.canvas;
      return { steps, first: views[0] };
    }),
  ).toMatchObject({
    steps: ['minting', 'building', 'styled', 'layered'],
    first: { center: { lat: 42.36, lng: -71.05 }, zoom: 8, mode: 'continuous', colorTable: 'DAY' },
  });
  const before = (await shown('s52-DEPARE')).length;
  expect(before).toBeGreaterThan(0);
  expect(errors).toEqual([]);

  // Cuts the answer off before its first byte.
  await breakPath(stack.chartsUrl, { path: '/v1/tiles/', cutAfterBytes: 0 });
  await page.goto('/trial/');
  await page.waitForFunction(() => window.canvas && navigator.serviceWorker.controller);
  await draw({ land: true, base: true });
  // The same number as before, so a chart that is kept in part doesn't pass.
  expect((await shown('s52-DEPARE')).length).toBe(before);
  await order(stack.chartsUrl, 'clear');
});

it('tells what no chart covers from what has not come, and asks again for what failed', async () => {
  // Nothing is stored there yet.
  const storageState = await context.storageState({ indexedDB: true });
  const fresh = await browser.newContext({ viewport: VIEWPORT, baseURL: stack.url, storageState });
  // Makes the shared helpers work in the new page, until `back` is called.
  const back = workIn(await fresh.newPage());
  // Runs after a failure too, so the next test finds the helpers at the usual page.
  onTestFinished(async () => {
    back();
    await fresh.close();
  });
  const hatched = async () => (await shown('zavobase-nocoverage')).length > 0;
  const lettersFailed = () =>
    page.evaluate(async () => {
      const { internals, map } = window.canvas;
      return (await internals.failedGlyphRange(map!)) !== null;
    });
  const veiled = async () => (await shown('zavo-missing-veil')).length > 0;
  // As the login page of a harbour's network does.
  const login = { status: 200, headers: { 'content-type': 'text/html' }, body: '<!doctype html>' };
  await breakPath(stack.chartsUrl, { path: '/v1/tiles/NOAA_ENC/', ...login });
  await breakPath(stack.chartsUrl, { path: '/v1/glyphs/', status: 503 });
  await page.goto('/trial/');
  await page.waitForFunction(() => window.canvas && navigator.serviceWorker.controller);
  await open();
  await expect.poll(veiled).toBe(true);
  // Neither depths nor hatching: tiles that failed must not look like a place without charts.
  expect([await shown('s52-DEPARE'), await hatched()]).toEqual([[], false]);
  await expect.poll(lettersFailed).toBe(true);

  await order(stack.chartsUrl, 'clear');
  // What has failed is asked for again after half a minute.
  await page.evaluate(() => {
    // The real clock is kept under its own name, or the new function would call itself. Moving the
    // clock saves the wait of 30 seconds.
    const { now } = Date;
    Date.now = () => now() + 30_000;
  });
  const patience = { timeout: 60_000, interval: 1_000 };
  await expect.poll(() => shown('s52-DEPARE'), patience).not.toEqual([]);
  await expect.poll(lettersFailed, patience).toBe(false);
  await expect.poll(veiled).toBe(false);
  expect(await hatched()).toBe(false);
  // Far out in the Atlantic, where hatching is the right answer.
  await page.evaluate(() => window.canvas.map!.jumpTo({ center: [-50, 42], zoom: 7 }));
  await expect.poll(hatched).toBe(true);
});

it('says why there is no chart, and draws it once access is granted', async () => {
  await breakPath(stack.backendUrl, {
    path: '/functions/v1/mint-mirl-tile-token',
    status: 403,
    body: {},
  });
  await openChart(page);
  await page.getByText('unexpected_response · HTTP 403').waitFor();
  await order(stack.backendUrl, 'clear');
  // The same page has to recover; it isn't loaded again.
  await page.getByRole('button', { name: 'Try again' }).click();
  await chartIsDrawn(page);
});

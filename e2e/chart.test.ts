import { expect, it, onTestFinished } from 'vitest';
import { watchErrors } from './support/browser.ts';
import {
  breakPath,
  browser,
  context,
  draw,
  open,
  page,
  paint,
  settle,
  shown,
  stack,
  userId,
  VIEWPORT,
  workIn,
} from './support/canvas-trial.ts';
import { chartIsDrawn, openChart } from './support/chart-screen.ts';
import { order } from './support/trial-page.ts';

it('shows the chart to whoever is signed in, and keeps it when the tile service stops', async () => {
  const errors = watchErrors(page);
  await openChart(page, '?c=42.357,-71.03&z=13');
  await chartIsDrawn(page);
  await page.getByText('HARBOR · Z 13.0').first().waitFor();
  await page.evaluate(async () => void (await navigator.serviceWorker.ready));
  await page.goto('/trial/');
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

  await breakPath(stack.chartsUrl, { path: '/v1/tiles/', cutAfterBytes: 0 });
  await page.goto('/trial/');
  await page.waitForFunction(() => window.canvas && navigator.serviceWorker.controller);
  await draw({ land: true, base: true });
  expect((await shown('s52-DEPARE')).length).toBe(before);
  await order(stack.chartsUrl, 'clear');
});

it('tells what no chart covers from what has not come, and asks again for what failed', async () => {
  // Nothing is stored there yet.
  const storageState = await context.storageState({ indexedDB: true });
  const fresh = await browser.newContext({ viewport: VIEWPORT, baseURL: stack.url, storageState });
  const back = workIn(await fresh.newPage());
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
  await breakPath(stack.chartsUrl, { path: '/v1/tiles/NOAA_ENC/', status: 503 });
  await breakPath(stack.chartsUrl, { path: '/v1/glyphs/', status: 503 });
  await open();
  expect([await shown('s52-DEPARE'), await hatched()]).toEqual([[], false]);
  await expect.poll(lettersFailed).toBe(true);

  await order(stack.chartsUrl, 'clear');
  const patience = { timeout: 60_000, interval: 1_000 };
  await expect.poll(() => shown('s52-DEPARE'), patience).not.toEqual([]);
  await expect.poll(lettersFailed, patience).toBe(false);
  expect(await hatched()).toBe(false);
  await page.evaluate(() => window.canvas.map!.jumpTo({ center: [-50, 42], zoom: 7 }));
  await expect.poll(hatched).toBe(true);
}, 180_000);

it('says why there is no chart, and draws it once access is granted', async () => {
  await breakPath(stack.backendUrl, {
    path: '/functions/v1/mint-mirl-tile-token',
    status: 403,
    body: {},
  });
  await openChart(page);
  await page.getByText('unexpected_response · HTTP 403').waitFor();
  await order(stack.backendUrl, 'clear');
  await page.getByRole('button', { name: 'Try again' }).click();
  await chartIsDrawn(page);
});

it('has a renderer whose inner parts are where they are looked for', async () => {
  await open({ still: true });
  const found = await page.evaluate(() => {
    const { internals, map } = window.canvas;
    const sources = internals.inViewTiles(map!);
    if (sources === 'unrecognised') return null;
    const chart = sources.find((each) => each !== 'unrecognised' && each.sourceId === 'NOAA_ENC');
    if (!chart || chart === 'unrecognised') return null;
    const [tile] = chart.tiles;
    const key = tile?.key ?? '';
    return {
      recognised: sources.every((each) => each !== 'unrecognised'),
      type: chart.type,
      template: chart.template,
      place: tile?.place,
      state: internals.tileStateOf(map!, 'NOAA_ENC', key),
      asked: internals.reaskVectorTile(map!, 'NOAA_ENC', key),
      after: internals.tileStateOf(map!, 'NOAA_ENC', key),
      fade: Reflect.get(map!, '_fadeDuration'),
      tolerance: Reflect.get(Reflect.get(map!.dragPan, '_touchPan'), '_clickTolerance'),
    };
  });
  expect(found).toMatchObject({
    recognised: true,
    type: 'vector',
    template: expect.stringContaining('/v1/tiles/NOAA_ENC/{z}/{x}/{y}.mvt?v='),
    place: { z: 13 },
    state: 'loaded',
    asked: true,
    after: 'expired',
    fade: 0,
    tolerance: 10,
  });
  await settle();
  expect(await shown('s52-DEPARE')).not.toEqual([]);
  const behindGlobe = await page.evaluate(() => {
    const { globeOcclusionTest, map } = window.canvas;
    const near = globeOcclusionTest(map!);
    map!.jumpTo({ center: [170, 40], zoom: 2 });
    const far = globeOcclusionTest(map!);
    return [near, far?.(-179, 50), far?.(-10, -40), far?.(20, 40)];
  });
  expect(behindGlobe).toEqual([null, false, true, true]);
});

it('tints what is too shallow for the boat, and takes nothing away for a change of looks', async () => {
  await open({ safetyWash: { enabled: true, basis: { meters: 3.2 } } });
  const depths = (await shown('zavo-safety-wash-DEPARE')).map(({ DRVAL1 }) => Number(DRVAL1 ?? -1));
  expect(depths.length).toBeGreaterThan(0);
  expect(Math.max(...depths)).toBeLessThan(3.2);
  const order = () => page.evaluate(() => window.canvas.map!.getLayersOrder().length);
  const layers = await order();

  for (let turn = 0; turn < 20; turn += 1) {
    const palette = (['NIGHT', 'DUSK', 'DAY'] as const)[turn % 3];
    await page.evaluate(([id, props]) => window.canvas.draw(id, props), [
      userId,
      { palette },
    ] as const);
  }
  await draw({ palette: 'NIGHT', safetyWash: { enabled: false, basis: null } });
  expect(await shown('zavo-safety-wash')).toEqual([]);
  await draw({ symbolFamily: 'raster' });
  await expect
    .poll(() => page.evaluate(() => window.canvas.state))
    .toMatchObject({ symbolFamily: 'raster', symbolFamilyPending: false, symbolFamilyError: null });
  await settle();
  const images = await page.evaluate(() => window.canvas.map!.listImages());
  expect(images.filter((id) => id.startsWith('raster:'))).not.toEqual([]);
  expect(await order()).toBe(layers);
  const night = await paint('zavo-background', 'background-color');

  await page.evaluate(async () => {
    const gl = window.canvas.map!.getCanvas().getContext('webgl2');
    const context = gl?.getExtension('WEBGL_lose_context');
    context?.loseContext();
    await new Promise((resolve) => setTimeout(resolve, 100));
    Object.assign(window, { restore: () => context?.restoreContext() });
  });
  // Browsers show it white.
  const canvas = page.locator('canvas.maplibregl-canvas');
  expect(await canvas.isVisible()).toBe(false);
  await page.evaluate(([id, props]) => window.canvas.draw(id, props), [
    userId,
    { palette: 'DAY' },
  ] as const);
  await page.evaluate(() => Reflect.get(window, 'restore')());
  await page.waitForFunction(() => window.canvas.map?.isStyleLoaded());
  await settle();
  expect(await canvas.isVisible()).toBe(true);
  expect(await paint('zavo-background', 'background-color')).not.toBe(night);
  expect(await shown('s52-LIGHTS')).not.toEqual([]);
});

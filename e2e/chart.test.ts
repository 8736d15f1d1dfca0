import { join } from 'node:path';
import type { Browser, BrowserContext, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest';
import { PROJECT_ROOT } from '../services/client-build.ts';
import type { Fault } from '../services/faults.ts';
import type { Stack } from '../services/stack.ts';
import type { ChartCanvasProps } from '../src/site/chart/canvas/ChartCanvas.tsx';
import { launchBrowser, watchErrors } from './support/browser.ts';
import type {} from './support/chart-page/page.tsx';
import { chartIsDrawn, openChart, skipFirstRun } from './support/chart-screen.ts';
import { order, signIn, startTrialSite } from './support/trial-page.ts';

/** Services of its own, because this test breaks them for everybody. */
const PORT = Number(process.env.E2E_PORT ?? 4380) + 110;
const DATA = join(PROJECT_ROOT, '.local', `e2e-chart-${PORT}`);
/** Charts are drawn without a graphics card here, so every pixel takes its time. */
const VIEWPORT = { width: 640, height: 480 };
const HARBOUR: ChartCanvasProps['initialView'] = { center: [-71.03, 42.357], zoom: 13 };

let stack: Stack;
let browser: Browser;
let context: BrowserContext;
let page: Page;
let userId: string;

beforeAll(async () => {
  stack = await startTrialSite('chart-page', PORT, DATA);
  browser = await launchBrowser();
  context = await browser.newContext({ viewport: VIEWPORT, baseURL: stack.url });
  await skipFirstRun(context);
  page = await context.newPage();
  userId = await signIn(page);
});

afterAll(async () => {
  await browser?.close();
  await stack?.close();
});

const breakPath = (service: string, fault: Omit<Fault, 'times'>) =>
  order(service, 'fault', { times: 100_000, ...fault });

/** Draws the canvas with these properties changed, and waits until the chart is complete. */
async function draw(changes: Partial<ChartCanvasProps>): Promise<void> {
  await page.evaluate(([id, props]) => window.canvas.draw(id, props), [userId, changes] as const);
  await settle();
}

async function settle(): Promise<void> {
  await page.waitForFunction(() => window.canvas.state?.bootStep === 'layered');
  await page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        // The event itself holds the whole map, which would take seconds to hand over.
        window.canvas.map?.once('idle', () => resolve());
        window.canvas.map?.triggerRepaint();
      }),
  );
}

async function open(changes: Partial<ChartCanvasProps> = {}): Promise<void> {
  await page.goto('/trial/');
  await page.waitForFunction(() => window.canvas);
  await draw({ land: true, base: true, initialView: HARBOUR, ...changes });
}

/** What the map shows of layers whose ids begin so. */
const shown = (prefix: string) =>
  page.evaluate((start) => {
    const map = window.canvas.map!;
    const layers = map.getLayersOrder().filter((id) => id.startsWith(start));
    return map.queryRenderedFeatures({ layers }).map(({ properties }) => properties);
  }, prefix);

const paint = (layer: string, property: string) =>
  page.evaluate(([id, name]) => window.canvas.map!.getPaintProperty(id, name as 'fill-color'), [
    layer,
    property,
  ] as const);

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
  const usual = page;
  page = await fresh.newPage();
  onTestFinished(async () => {
    page = usual;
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

it('shows what lies over the chart, whatever happens to the layers below it', async () => {
  const loseContext = () =>
    page.evaluate(async () => {
      const gl = window.canvas.map!.getCanvas().getContext('webgl2');
      const context = gl?.getExtension('WEBGL_lose_context');
      context?.loseContext();
      await new Promise((resolve) => setTimeout(resolve, 100));
      context?.restoreContext();
    });
  const middle = () => page.evaluate(() => window.canvas.middleColour());
  await page.goto('/trial/');
  await page.waitForFunction(() => window.canvas);
  await page.evaluate(([id, props]) => window.canvas.draw(id, props), [
    userId,
    { land: true, base: true, initialView: HARBOUR },
  ] as const);
  await page.waitForFunction(() => window.canvas.map);
  await page.evaluate(() => {
    const map = window.canvas.map!;
    const dot = window.canvas.showOverlay(map, {
      id: 'marinas',
      layers: (table) => [
        {
          id: 'dot',
          type: 'circle',
          source: 'marinas',
          paint: {
            'circle-radius': 9,
            'circle-color': table === 'NIGHT' ? '#00ff00' : '#ff0000',
          },
        },
      ],
    });
    const coordinates = map.getCenter().toArray();
    dot.setFeatures([
      { type: 'Feature', properties: {}, geometry: { type: 'Point', coordinates } },
    ]);
  });
  await settle();
  expect(await middle()).toEqual([255, 0, 0]);
  for (const change of [
    { palette: 'NIGHT' },
    { symbolFamily: 'raster' },
    { relief: true },
  ] as const) {
    await draw(change);
    expect(await middle(), JSON.stringify(change)).toEqual([0, 255, 0]);
  }
  await loseContext();
  await page.waitForFunction(() => window.canvas.map?.isStyleLoaded());
  await settle();
  expect(await middle()).toEqual([0, 255, 0]);
});

it('locks a harbour chart to what is in view, and offers to move on', async () => {
  await open({ initialView: { ...HARBOUR, mode: 'chart', band: 'Harbor' } });
  const greyout = () =>
    page.evaluate(() => {
      const map = window.canvas.map!;
      const id = 'zavo-chart-lock-greyout-fill';
      const order = map.getLayersOrder();
      const undimmed = order
        .slice(order.indexOf(id) + 1)
        .filter((each) => each.startsWith('s52-') && map.getLayer(each)?.type === 'fill');
      return { visibility: map.getLayoutProperty(id, 'visibility'), undimmed };
    });
  expect(await greyout()).toEqual({ visibility: 'visible', undimmed: [] });
  const refresh = page.getByRole('button', { name: 'Refresh chart in this area' });
  expect(await refresh.isVisible()).toBe(false);
  await page.evaluate(() => window.canvas.map!.jumpTo({ center: [-70.9, 42.357] }));
  await refresh.click();
  await refresh.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Continuous' }).click();
  await settle();
  expect(await greyout()).toMatchObject({ visibility: 'none' });
});

it('keeps its view when it is built anew, and takes up what was chosen meanwhile', async () => {
  await open();
  const view = { center: { lng: -71.02, lat: 42.35 }, zoom: 12.5, bearing: 20, pitch: 10 };
  const wasLetGo = page.evaluate(async (next) => {
    const map = window.canvas.map!;
    map.jumpTo(next);
    await map.once('remove');
    return window.canvas.map === null;
  }, view);
  /** How bright each image is where it is opaque; elsewhere colours are rounded in store. */
  const images = () =>
    page.evaluate(() => {
      const map = window.canvas.map!;
      const brightness = (id: string) =>
        map
          .getImage(id)
          ?.data?.data.reduce(
            (sum, value, index, all) => (all[index | 3] === 255 ? sum + value : sum),
            0,
          );
      return Object.fromEntries(map.listImages().map((id) => [id, brightness(id)]));
    });
  const day = await images();
  // A page in the background gets no frames, so its map isn't ready before it is looked at.
  await page.evaluate(() => {
    const { requestAnimationFrame: ask } = window;
    const waiting: FrameRequestCallback[] = [];
    window.requestAnimationFrame = (callback) => waiting.push(callback);
    Object.assign(window, {
      comeBack() {
        window.requestAnimationFrame = ask;
        for (const callback of waiting) ask(callback);
      },
    });
  });
  const change = (props: Partial<ChartCanvasProps>) =>
    page.evaluate(([id, next]) => window.canvas.draw(id, next), [userId, props] as const);
  await change({ rebuildEpoch: 1 });
  await page.waitForFunction(() => window.canvas.state?.bootStep === 'building', null, {
    polling: 50,
  });
  await change({ palette: 'NIGHT' });
  await page.evaluate(() => new Promise((later) => setTimeout(later, 100)));
  await page.evaluate(() => Reflect.get(window, 'comeBack')());
  await settle();
  expect(await wasLetGo).toBe(true);
  expect(
    await page.evaluate(() => {
      const map = window.canvas.map!;
      const { lng, lat } = map.getCenter();
      const camera = { bearing: map.getBearing(), pitch: map.getPitch() };
      return { center: { lng, lat }, zoom: map.getZoom(), ...camera };
    }),
  ).toEqual(view);
  const night = await images();
  expect(Object.keys(night).filter((id) => id in day && night[id] !== day[id])).not.toEqual([]);
});

it('draws soundings around the middle only while it is asked to', async () => {
  await open();
  const filters = () =>
    page.evaluate(() => {
      const map = window.canvas.map!;
      const layers = map.getLayersOrder().filter((id) => id.startsWith('s52-SOUNDG'));
      return layers.map((id) => [id, map.getFilter(id)]);
    });
  const [own, all] = [await filters(), (await shown('s52-SOUNDG')).length];
  await draw({ soundingsWithinM: 600 });
  const near = (await shown('s52-SOUNDG')).length;
  expect(near).toBeGreaterThan(0);
  expect(near).toBeLessThan(all / 2);
  // Some of the limited layers are out of sight when the limit goes.
  await page.getByRole('button', { name: 'Chart', exact: true }).click();
  await draw({ soundingsWithinM: null });
  await page.getByRole('button', { name: 'Continuous' }).click();
  await settle();
  expect(await filters()).toEqual(own);
});

it('takes a zoom or a band from a finger on the ladder', async () => {
  await page.setViewportSize({ width: 800, height: 480 });
  onTestFinished(() => page.setViewportSize(VIEWPORT));
  await open();
  const seen = () =>
    page.evaluate(() => [window.canvas.state?.mode, window.canvas.state?.band].join(' '));
  const coastal = page.getByRole('button', { name: 'Coastal band' });
  const { x, y, height } = (await coastal.boundingBox())!;
  await page.mouse.move(x + 5, y + 2);
  await page.mouse.down();
  await page.mouse.move(x + 60, y + height - 2, { steps: 3 });
  await page.mouse.up();
  await expect.poll(seen).toBe('continuous Coastal');
  await coastal.click();
  await expect.poll(seen).toBe('chart Coastal');
});

it('tells of a light what it shows and when, and draws its sectors as far as they reach', async () => {
  await open({ initialView: { center: [-71.055, 42.36], zoom: 13 } });
  const widest = async () => {
    const rings = await page.evaluate(() =>
      window.canvas
        .map!.querySourceFeatures('zavo-sector-arcs')
        .flatMap(({ geometry, properties }) =>
          'sectorIndex' in properties && geometry.type === 'Polygon' ? [geometry.coordinates] : [],
        ),
    );
    const longitudes = rings.flat(2).map(([longitude]) => longitude ?? 0);
    return Math.max(...longitudes) - Math.min(...longitudes);
  };
  await expect.poll(widest).toBeGreaterThan(0);
  const near = await widest();
  await page.evaluate(() => window.canvas.map!.jumpTo({ zoom: 11 }));
  await expect.poll(widest).toBeGreaterThan(1.5 * near);

  await page.evaluate(async () => {
    const map = window.canvas.map!;
    map.jumpTo({ center: [-71.01, 42.36], zoom: 13 });
    await map.once('idle');
    const lights = map.querySourceFeatures('NOAA_ENC', { sourceLayer: 'LIGHTS' });
    const flashing = lights.find(
      ({ properties }) => properties.SIGPER === 2.5 && !properties.SECTR1,
    );
    if (flashing?.geometry.type !== 'Point') throw new Error('The sample has no such light.');
    map.jumpTo({ center: flashing.geometry.coordinates as [number, number], zoom: 14 });
    await map.once('idle');
  });
  await page.mouse.click(VIEWPORT.width / 2, VIEWPORT.height / 2);
  const popup = page.getByTestId('chart.aidPopup');
  await popup.getByText(/^Fl [RG] 2\.5s 6m 4M$/).waitFor();
  await popup.getByText('2.1s').waitFor();
  await page.keyboard.press('Escape');
  await popup.waitFor({ state: 'detached' });

  // All sectors count, whichever of them the chart has room to name.
  await page.evaluate(async () => {
    const map = window.canvas.map!;
    map.jumpTo({ center: [-71.06605, 42.3654] });
    await map.once('idle');
  });
  await page.mouse.click(VIEWPORT.width / 2, VIEWPORT.height / 2);
  await popup.getByText('City Wharf Directional Light').waitFor();
  for (const sector of ['252°–274°', '274°–277°', '277°–299°']) {
    await popup.getByText(sector).waitFor({ timeout: 2000 });
  }
});

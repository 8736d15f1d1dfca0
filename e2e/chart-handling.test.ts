import { expect, it, onTestFinished } from 'vitest';
import type { ChartCanvasProps } from '../src/site/chart/canvas/ChartCanvas.tsx';
import {
  draw,
  HARBOUR,
  open,
  page,
  settle,
  shown,
  userId,
  VIEWPORT,
} from './support/canvas-trial.ts';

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

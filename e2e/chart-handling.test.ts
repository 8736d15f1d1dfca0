/*
 * Drives the chart canvas in a live browser page and checks how it answers its controls, new props
 * and a rebuild of its map. The tests share one page, which is started before the first of them,
 * and each opens a view of its own. Code inside page.evaluate runs in the browser, where
 * window.canvas gives the map and its state, and sends plain values back for the assertions. The
 * viewport belongs to the shared page, so the test that changes it puts it back.
 */
import { beforeAll, expect, inject, it, onTestFinished } from 'vitest';
import type { ChartCanvasProps } from '../src/site/map/canvas/ChartCanvas.tsx';
import {
  begin,
  draw,
  HARBOUR,
  open,
  page,
  settle,
  shown,
  startCanvas,
  userId,
  VIEWPORT,
} from './support/canvas-trial.ts';

beforeAll(() => startCanvas(inject('siteUrl')));

it('locks a harbour chart to what is in view, and offers to move on', async () => {
  await begin({ initialView: { ...HARBOUR, mode: 'chart', band: 'Harbor' } });
  const greyout = () =>
    page.evaluate(() => {
      const map = window.canvas.map!;
      const id = 'zavo-chart-lock-greyout-fill';
      // The order runs from the bottom layer to the top, so what follows the greyout is painted
      // over it and would escape the dimming. Were the greyout missing, indexOf would give -1 and
      // the slice would start at 0, with all layers in it.
      const order = map.getLayersOrder();
      const undimmed = order
        .slice(order.indexOf(id) + 1)
        .filter((each) => each.startsWith('s52-') && map.getLayer(each)?.type === 'fill');
      return { visibility: map.getLayoutProperty(id, 'visibility'), undimmed };
    });
  expect(await greyout()).toEqual({ visibility: 'visible', undimmed: [] });
  const refresh = page.getByRole('button', { name: 'Refresh chart in this area' });
  // isVisible answers at once, while the click after the move waits until the button is there.
  expect(await refresh.isVisible()).toBe(false);
  await page.evaluate(() => window.canvas.map!.jumpTo({ center: [-70.9, 42.357] }));
  await refresh.click();
  await refresh.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Continuous' }).click();
  await expect.poll(greyout).toMatchObject({ visibility: 'none' });
});

it('keeps its view when it is built anew, and takes up what was chosen meanwhile', async () => {
  await open();
  // Bearing and pitch differ from the map's defaults of 0, so a rebuilt map that lost its camera
  // can't pass.
  const view = { center: { lng: -71.02, lat: 42.35 }, zoom: 12.5, bearing: 20, pitch: 10 };
  // Not awaited here: the remove event comes with the rebuild further down, so waiting now would
  // hang. The listener must be in place before that rebuild starts.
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
      // index | 3 is the place of the alpha byte of the same pixel: bytes 4 to 7 all look at byte
      // 7. A pixel of 10, 20, 30, 255 adds 315, its alpha included, and a pixel with a lower alpha
      // adds nothing.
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
    // Callbacks are kept in a list and not run. push returns the new length, which serves as the
    // number a caller expects back.
    window.requestAnimationFrame = (callback) => waiting.push(callback);
    Object.assign(window, {
      comeBack() {
        // The browser's own function goes back first, so a callback that asks for its next frame
        // reaches the browser and doesn't lengthen the list while it is walked.
        window.requestAnimationFrame = ask;
        for (const callback of waiting) ask(callback);
      },
    });
  });
  const change = (props: Partial<ChartCanvasProps>) =>
    page.evaluate(([id, next]) => window.canvas.draw(id, next), [userId, props] as const);
  await change({ rebuildEpoch: 1 });
  // waitForFunction checks on animation frames by default, and those are held back here, so it has
  // to poll by time.
  await page.waitForFunction(() => window.canvas.state?.bootStep === 'building', null, {
    polling: 50,
  });
  // The palette changes while the new map is still being built. The pause after it is a timer,
  // which runs out without any frame.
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
  // Images that one of the two sets lacks are left out. At least one they share must differ in
  // brightness, or the new map still has the palette from before.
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
  // The limit is lifted in chart mode and the filters are read in continuous mode, so layers that
  // were hidden at that moment must have lost it too.
  await draw({ soundingsWithinM: null });
  await page.getByRole('button', { name: 'Continuous' }).click();
  await settle();
  expect(await filters()).toEqual(own);
});

it('takes a zoom or a band from a finger on the ladder', async () => {
  await page.setViewportSize({ width: 800, height: 480 });
  // Registered before anything can fail, so the shared page gets its size back in either case.
  onTestFinished(() => page.setViewportSize(VIEWPORT));
  await begin();
  const seen = () =>
    page.evaluate(() => [window.canvas.state?.mode, window.canvas.state?.band].join(' '));
  const coastal = page.getByRole('button', { name: 'Coastal band' });
  const { x, y, height } = (await coastal.boundingBox())!;
  // The press starts 2 px below the top of the band and ends 2 px above its bottom, 55 px further
  // right. Such a drag leaves the mode continuous, while the plain click afterwards switches to
  // chart mode.
  await page.mouse.move(x + 5, y + 2);
  await page.mouse.down();
  await page.mouse.move(x + 60, y + height - 2, { steps: 3 });
  await page.mouse.up();
  await expect.poll(seen).toBe('continuous Coastal');
  await coastal.click();
  await expect.poll(seen).toBe('chart Coastal');
});

it('has a renderer whose inner parts are where they are looked for', async () => {
  await open({ still: true });
  const found = await page.evaluate(() => {
    const { internals, map } = window.canvas;
    const sources = internals.inViewTiles(map!);
    // 'unrecognised' can stand for the whole list or for one source in it. The null fails the
    // match below; an unknown source other than the chart shows as recognised: false.
    if (sources === 'unrecognised') return null;
    const chart = sources.find((each) => each !== 'unrecognised' && each.sourceId === 'NOAA_ENC');
    if (!chart || chart === 'unrecognised') return null;
    const [tile] = chart.tiles;
    const key = tile?.key ?? '';
    // The fields are worked out in the order written: the tile's state is read, the tile is asked
    // for again, and the state is read once more. That order is what gives 'loaded' and then
    // 'expired'.
    return {
      recognised: sources.every((each) => each !== 'unrecognised'),
      missing: internals.putPartsInForce(map!, {
        sourceId: 'NOAA_ENC',
        lowestLayer: () => null,
        skipsFrame: () => false,
      }),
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
  // Fade and tolerance are read from private fields of the renderer, so a release that renames
  // them fails here.
  expect(found).toMatchObject({
    recognised: true,
    missing: [],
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
  // One that has failed comes when its source changes.
  const key = await page.evaluate(() => {
    const { map } = window.canvas;
    const manager = map!.style.tileManagers.NOAA_ENC!;
    const [key] = manager.getIds();
    manager.getTileByID(key!)!.state = 'errored';
    map!.refreshTiles('NOAA_ENC');
    return key!;
  });
  // This function runs in the page, where the test's variables don't exist, so the key has to come
  // as an argument.
  const stateOf = (key: string) =>
    window.canvas.internals.tileStateOf(window.canvas.map!, 'NOAA_ENC', key);
  await expect.poll(() => page.evaluate(stateOf, key)).toBe('loaded');
  const framesOfAChange = () =>
    page.evaluate(async () => {
      const map = window.canvas.map!;
      let frames = 0;
      const note = () => {
        frames += 1;
      };
      map.on('render', note);
      // The wait for idle is set up before the change, so the event can't be missed.
      const isDrawn = map.once('idle');
      const opacity = map.getPaintProperty('zavo-background', 'background-opacity');
      // The value goes from 1 to 0.9 and back on the next try, so each poll makes a real change.
      // Setting the value it already has would ask for no frame.
      map.setPaintProperty('zavo-background', 'background-opacity', opacity === 1 ? 0.9 : 1);
      await isDrawn;
      map.off('render', note);
      return frames;
    });
  await expect.poll(framesOfAChange).toBe(1);
  const [painted, held] = await page.evaluate(() => {
    const map = window.canvas.map!;
    const { renderLayer } = map.painter;
    const layers = new Set<string>();
    // A layer can be painted in more than one pass, so ids go into a set. redraw draws before it
    // returns, which lets the painter's own function go back right after it.
    map.painter.renderLayer = (painter, tiles, layer, ...rest) => {
      layers.add(layer.id);
      renderLayer(painter, tiles, layer, ...rest);
    };
    map.redraw();
    map.painter.renderLayer = renderLayer;
    return [layers.size, map.getLayersOrder().length];
  });
  expect(painted).toBeGreaterThan(50);
  expect(painted).toBeLessThan(held! / 4);
  // A waiting layer is written as the renderer writes it, which the worker reads.
  const [waiting, otherwise] = await page.evaluate(() => {
    const layers = Object.values(window.canvas.map!.style._layers);
    const waiting = layers.filter((layer) => !Object.hasOwn(layer, 'paint'));
    const changed = waiting.filter((layer) => {
      // The layer is written once before paint and layout are read and once after. Reading them
      // first would leave nothing to compare with the waiting form.
      const written = JSON.stringify(layer.serialize());
      return !layer.paint || !layer.layout || JSON.stringify(layer.serialize()) !== written;
    });
    return [waiting.length, changed.map(({ id }) => id)];
  });
  expect(waiting).toBeGreaterThan(held! / 2);
  expect(otherwise).toEqual([]);
  const behindGlobe = await page.evaluate(() => {
    const { globeOcclusionTest, map } = window.canvas;
    const near = globeOcclusionTest(map!);
    map!.jumpTo({ center: [170, 40], zoom: 2 });
    const far = globeOcclusionTest(map!);
    // Seen from 170, 40, longitude -179 is just 11 degrees away across the date line and stays in
    // sight. The point -10, -40 is exactly opposite. The point 20, 40 lies about 95 degrees off
    // along the sphere, just past the horizon.
    return [near, far?.(-179, 50), far?.(-10, -40), far?.(20, 40)];
  });
  expect(behindGlobe).toEqual([null, false, true, true]);
});

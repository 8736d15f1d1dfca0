/*
 * Drives a shared trial page in a browser and judges the chart by its pixels: either the colour in
 * the middle of the map, or a screenshot decoded with pngjs. The second test adds its overlay to
 * the map that the first one left behind, so the two have to run in this order. The last two begin
 * with `open`, and judge whole pictures by their brightness or by comparing them pixel by pixel.
 */
import { PNG } from 'pngjs';
import { beforeAll, expect, inject, it } from 'vitest';
import { draw, HARBOUR, open, page, settle, startCanvas, userId } from './support/canvas-trial.ts';

beforeAll(() => startCanvas(inject('siteUrl'), { sees: true }));

it('shows what lies over the chart, whatever happens to the layers below it', async () => {
  // Takes the WebGL context away and gives it back 100 ms later, so what the map held on the
  // graphics side is gone. The extension is fetched before the loss, because a lost context
  // answers null to getExtension.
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
      // The colour depends on the table, so the pixel in the middle tells both that the dot lies
      // on top and that its layers were made for the current table.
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
  // The changes add up: the table stays at NIGHT after the first one, so green is expected for the
  // other two as well.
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

it('paints a place where the map says that it is, round or flat', async () => {
  await page.evaluate(() => {
    const spot = window.canvas.showOverlay(window.canvas.map!, {
      id: 'marks',
      layers: () => [
        {
          id: 'spot',
          type: 'circle',
          source: 'marks',
          paint: { 'circle-radius': 2, 'circle-color': '#0000ff' },
        },
      ],
    });
    spot.setFeatures([
      { type: 'Feature', properties: {}, geometry: { type: 'Point', coordinates: [12.3, 55.1] } },
    ]);
  });
  // MapLibre's globe goes over into the flat map between zoom 11 and 12, which is why 11.5 is
  // among the steps.
  for (const zoom of [5, 6, 7, 8, 9, 10, 11, 11.5, 12, 13, 14]) {
    // The dot is just about four pixels wide, so a place that is off by a few pixels misses the
    // middle and fails.
    const look = (pitch: number) =>
      page.evaluate(
        (view) => {
          window.canvas.map!.jumpTo({ center: [12.3, 55.1], ...view });
          return window.canvas.middleColour();
        },
        { zoom, pitch },
      );
    // Polled, since the first look after a new zoom may come before the dot is drawn there. The
    // tilted look that follows has to be right at once.
    await expect.poll(() => look(0), { message: `zoom ${zoom}` }).toEqual([0, 0, 255]);
    expect(await look(50), `tilted, zoom ${zoom}`).toEqual([0, 0, 255]);
  }
});

it('has nothing in the colours of the day once it is night, not even until tiles and symbols are made anew', async () => {
  await open({ palette: 'DAY' });
  // Shows that the measure does find the bright colours of the day; without it a blank dark
  // picture would pass below.
  expect(await brightShare()).toBeGreaterThan(0.3);
  await page.evaluate(async (id) => {
    // Symbols take their time, as they do on a slow computer.
    const { decode } = HTMLImageElement.prototype;
    const isLookedAt = new Promise((resolve) => addEventListener('looked', resolve));
    // A plain function, because `this` has to be the image. The arrow inside keeps it until the
    // "looked" event lets the decoding go on.
    HTMLImageElement.prototype.decode = function () {
      return isLookedAt.then(() => decode.call(this));
    };
    const map = window.canvas.map!;
    const ground = () => map.getPaintProperty('zavo-background', 'background-color');
    const byDay = ground();
    // Not awaited: the screenshot has to be taken while the symbols are still held back.
    window.canvas.draw(id, { palette: 'NIGHT' });
    // Ends at the first frame after which the background has its new colour; one more frame makes
    // sure that it is on the canvas.
    while (ground() === byDay) await map.once('render');
    await map.once('render');
  }, userId);
  expect(await brightShare()).toBeLessThan(0.001);
  await page.evaluate(() => dispatchEvent(new Event('looked')));
  await settle();
  await page.waitForFunction(() => window.canvas.map!.getCanvas().style.filter === '');
  const left = await page.evaluate(() => {
    const map = window.canvas.map!;
    const dredged = map.getLayersOrder().filter((id) => id.includes('DRGARE-fill'));
    return dredged.filter((id) => map.getPaintProperty(id, 'fill-opacity') === 0);
  });
  expect(left).toEqual([]);
});

it('draws the same chart by the renderer as it is made, without anything that speeds it up', async () => {
  await open();
  const quick = await picture();
  await open({}, '/trial/?plain');
  const plain = await picture();
  // More than 24 of 255 in red, green or blue makes a difference: 100 against 124 is the same, 100
  // against 125 isn't. Alpha is left out.
  const differs = (_: number, pixel: number) =>
    [0, 1, 2].some(
      (part) => Math.abs(quick.data[4 * pixel + part]! - plain.data[4 * pixel + part]!) > 24,
    );
  const pixels = quick.width * quick.height;
  expect(Array.from({ length: pixels }, differs).filter(Boolean).length / pixels).toBeLessThan(
    0.001,
  );
});

/**
 * Taken from the page and not read from WebGL, so a CSS filter on the canvas shows in it.
 */
const picture = async () => PNG.sync.read(await page.locator('.maplibregl-canvas').screenshot());

/** How much of the picture would blind at night. */
async function brightShare(): Promise<number> {
  const { data, width, height } = await picture();
  let bright = 0;
  for (let pixel = 0; pixel < data.length; pixel += 4) {
    const [red = 0, green = 0, blue = 0] = data.subarray(pixel, pixel + 3);
    // The weights add up to 1, so the sum runs from 0 to 255. Pure green gives 153 and isn't
    // bright, yellow gives 229.5 and is.
    if (0.3 * red + 0.6 * green + 0.1 * blue > 170) bright += 1;
  }
  return bright / (width * height);
}

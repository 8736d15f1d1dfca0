import { beforeAll, expect, inject, it } from 'vitest';
import { draw, HARBOUR, page, settle, startCanvas, userId } from './support/canvas-trial.ts';

beforeAll(() => startCanvas(inject('siteUrl'), { sees: true }));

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
  for (const zoom of [5, 6, 7, 8, 9, 10, 11, 11.5, 12, 13, 14]) {
    const look = (pitch: number) =>
      page.evaluate(
        (view) => {
          window.canvas.map!.jumpTo({ center: [12.3, 55.1], ...view });
          return window.canvas.middleColour();
        },
        { zoom, pitch },
      );
    await expect.poll(() => look(0), { message: `zoom ${zoom}` }).toEqual([0, 0, 255]);
    expect(await look(50), `tilted, zoom ${zoom}`).toEqual([0, 0, 255]);
  }
});

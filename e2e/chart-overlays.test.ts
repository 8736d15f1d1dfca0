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

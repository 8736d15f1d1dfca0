/*
 * Checks the sector arcs of lights and the popup that opens on a click, against features found in
 * the loaded chart tiles. Clicks go to the middle of the viewport, so the map is first moved to
 * put the wanted light there. Each move waits for the map to be idle, since source queries see no
 * more than the tiles loaded by then.
 */
import { beforeAll, expect, inject, it } from 'vitest';
import { open, page, startCanvas, VIEWPORT } from './support/canvas-trial.ts';

beforeAll(() => startCanvas(inject('siteUrl')));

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
    // Two levels of nesting come off, which leaves single positions. The result spans from the
    // westernmost to the easternmost point of all the sectors together. With no sectors yet it is
    // -Infinity, so the polls go on.
    const longitudes = rings.flat(2).map(([longitude]) => longitude ?? 0);
    return Math.max(...longitudes) - Math.min(...longitudes);
  };
  await expect.poll(widest).toBeGreaterThan(0);
  const near = await widest();
  await page.evaluate(() => window.canvas.map!.jumpTo({ zoom: 11 }));
  // Two zoom levels out, a pixel covers four times the ground, and the arcs must grow in degrees
  // with it.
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
  // The old popup has to be gone before the next click, or its text could be taken for the new
  // one.
  await popup.waitFor({ state: 'detached' });

  await page.evaluate(async () => {
    const map = window.canvas.map!;
    map.jumpTo({ center: [-71.06605, 42.3654], zoom: 15 });
    await map.once('idle');
  });
  // Charts of three scales hold this light.
  const sectors = () =>
    page.evaluate(() =>
      window.canvas
        .map!.querySourceFeatures('zavo-sector-arcs')
        .flatMap(({ properties }) => properties.sectorIndex ?? []),
    );
  // Tiles and charts repeat the same sector, so distinct indexes are counted. An index of 0 is
  // kept, because ?? drops null and undefined alone.
  await expect.poll(async () => new Set(await sectors()).size).toBe(3);
  // All sectors count, whichever of them the chart has room to name.
  await page.mouse.click(VIEWPORT.width / 2, VIEWPORT.height / 2);
  await popup.getByText('City Wharf Directional Light').waitFor();
  for (const sector of ['252°–274°', '274°–277°', '277°–299°']) {
    await popup.getByText(sector).waitFor({ timeout: 2000 });
  }
});

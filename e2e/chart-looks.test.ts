/*
 * Checks that changes of palette, symbols, units and safety wash reach the drawn chart without
 * adding or losing layers, and that the chart survives the loss of its graphics context. Further
 * tests compare screenshots once drawing has stopped, and look at the labels that are placed.
 * Props go in through draw, and results are read from the map, from window.canvas.state or from
 * the pixels. Many changes take effect some frames later, so checks settle or poll first.
 */
import { beforeAll, expect, inject, it } from 'vitest';
import {
  draw,
  open,
  page,
  paint,
  settle,
  shown,
  startCanvas,
  userId,
  VIEWPORT,
} from './support/canvas-trial.ts';

beforeAll(() => startCanvas(inject('siteUrl')));

it('tints what is too shallow for the boat, and takes nothing away for a change of looks', async () => {
  await open({ safetyWash: { enabled: true, basis: { meters: 3.2 } } });
  // An area without DRVAL1 counts as -1, below the limit. Number(undefined) would be NaN and fail
  // the comparison.
  const depths = (await shown('zavo-safety-wash-DEPARE')).map(({ DRVAL1 }) => Number(DRVAL1 ?? -1));
  // Needed for the next check to mean anything: the maximum of an empty list is -Infinity, which
  // is below 3.2 as well.
  expect(depths.length).toBeGreaterThan(0);
  expect(Math.max(...depths)).toBeLessThan(3.2);
  // Feet are named only once the depths are written in them.
  const meanwhile = await page.evaluate(async () => {
    const map = window.canvas.map!;
    // The click is made inside the page, so the very next render can be caught. At that point
    // tiles are reloading and the state must still say meters.
    document.querySelector<HTMLElement>('[aria-label="Switch units to imperial"]')!.click();
    await map.once('render');
    const isWriting = window.canvas.internals.tileStatesInView(map).includes('reloading');
    return { isWriting, units: window.canvas.state?.depthUnits };
  });
  expect(meanwhile).toEqual({ isWriting: true, units: 'meters' });
  await expect.poll(() => page.evaluate(() => window.canvas.state?.depthUnits)).toBe('feet');
  const order = () => page.evaluate(() => window.canvas.map!.getLayersOrder().length);
  const layers = await order();

  // The palettes come in quick turns, with no settling between them. The last turn is 19, and 19 %
  // 3 is 1, so it ends on DUSK and the NIGHT that follows is a real change.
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
  // The count is the same although the wash is off and the symbols are of another family: layers
  // are hidden or changed, not removed.
  expect(await order()).toBe(layers);
  const night = await paint('zavo-background', 'background-color');

  await page.evaluate(async () => {
    const gl = window.canvas.map!.getCanvas().getContext('webgl2');
    // The extension is fetched before the loss, since a lost context gives none out, and is kept
    // on window for the later restore.
    const context = gl?.getExtension('WEBGL_lose_context');
    context?.loseContext();
    // The browser reports the loss in a later task, so the page gets time to handle it before
    // anything else is asked.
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
  // The next colours come before the first frame.
  await page.evaluate(async (id) => {
    // The listener comes before the restore, so DUSK is drawn as soon as the event arrives.
    const isBack = window.canvas.map!.once('webglcontextrestored');
    Reflect.get(window, 'restore')();
    await isBack;
    window.canvas.draw(id, { palette: 'DUSK' });
  }, userId);
  await page.waitForFunction(() => window.canvas.map?.isStyleLoaded());
  await settle();
  expect(await canvas.isVisible()).toBe(true);
  // NIGHT was the last palette before the loss, so a map that came back with its old colours fails
  // here.
  expect(await paint('zavo-background', 'background-color')).not.toBe(night);
  expect(await shown('s52-LIGHTS')).not.toEqual([]);

  // On a display of twice the density, the page is as large as before.
  const devtools = await page.context().newCDPSession(page);
  const dense = { ...VIEWPORT, deviceScaleFactor: 2, mobile: false };
  await devtools.send('Emulation.setDeviceMetricsOverride', dense);
  // A display that is only played doesn't make the browser look at its media by itself.
  await page.emulateMedia({ reducedMotion: 'reduce' });
  // Pixels in the drawing buffer for each CSS pixel: 2 once the map has noticed the denser
  // display.
  const density = () =>
    canvas.evaluate((drawn: HTMLCanvasElement) => drawn.width / drawn.clientWidth);
  await expect.poll(density).toBe(2);
  await devtools.detach();

  // A contrast theme of the system has two colours for everything, and no say on the chart.
  const names = () =>
    page.evaluate(() =>
      ['--mirl-background', '--mirl-foreground'].map((token) =>
        window.canvas.tokenColour(token, document.body),
      ),
    );
  const own = await names();
  await page.emulateMedia({ forcedColors: 'active' });
  // The token colours must read the same under the forced theme as they did before it.
  expect(await names()).toEqual(own);
});

it('has drawn all that there is to see when it stops drawing', async () => {
  await open({ still: true });
  const picture = async () => (await page.screenshot()).toString('base64');
  const changes: [Parameters<typeof draw>[0], zoom: number][] = [
    [{ palette: 'NIGHT' }, 13],
    [{ symbolFamily: 'raster' }, 15],
    [{ palette: 'DAY', land: false, base: false }, 10],
    [{ land: true, base: true }, 14],
  ];
  for (const [props, zoom] of changes) {
    await page.evaluate(
      async ([id, props, zoom]) => {
        const { canvas } = window;
        canvas.draw(id, props);
        canvas.map!.jumpTo({ zoom });
        // One settling may not be enough: it repeats while the map still loads or the symbols are
        // being recoloured.
        do await canvas.settled();
        while (!canvas.map!.loaded() || canvas.state?.symbolRetheme);
      },
      [userId, props, zoom] as const,
    );
    const stays = await picture();
    await page.evaluate(async () => {
      const map = window.canvas.map!;
      for (let frame = 0; frame < 2; frame += 1) {
        // Two more frames are forced through the renderer's private update. If something had been
        // left undrawn, the second screenshot would differ from the first.
        map._update(true);
        await map.once('render');
      }
    });
    // The zoom is part of the comparison so that a failure tells which change it belongs to.
    expect([zoom, (await picture()) === stays]).toEqual([zoom, true]);
  }
});

it('writes the name of a town once, also where it shows larger than its tiles', async () => {
  await open({ initialView: { center: [-71.01, 42.377], zoom: 15 } });
  const names = (await shown('s52-BUAARE-label')).filter(({ OBJNAM }) => OBJNAM === 'Narrowsgate');
  // A label repeated by a neighbouring tile would make this two or more.
  expect(names).toHaveLength(1);
});

it('writes what a landmark is, how high a cable hangs and how a fog signal sounds, beside marks too', async () => {
  await open({ initialView: { center: [-71.066, 42.3665], zoom: 13 } });
  const landmarks = (await shown('s52-LNDMRK-label')).map(({ OBJNAM }) => OBJNAM);
  expect(landmarks).toContain('State House Dome');
  const overhead = [...(await shown('s52-CBLOHD-label')), ...(await shown('s52-PIPOHD-label'))];
  // As a set, the clearances may come from several tiles or charts, but each of the three has to
  // appear and no other may.
  expect(new Set(overhead.map(({ VERCLR }) => VERCLR))).toEqual(new Set([21.3, 12.5, 7.6]));
  await page.evaluate(() => window.canvas.map!.jumpTo({ center: [-70.9035, 42.364] }));
  await settle();
  expect(await shown('s52-FOGSIG-label')).toHaveLength(1);
});

it('says so while the browser gives it no graphics, and comes back to its place', async () => {
  await open({});
  const place = () => page.evaluate(() => window.canvas.map?.getCenter().toArray());
  const before = await place();
  await page.evaluate(() => {
    const { prototype } = HTMLCanvasElement;
    const { getContext } = prototype;
    // The context is fetched before getContext is replaced, as afterwards the call would give null
    // here too. The original stays in the closure of giveGraphics until it is put back.
    const gl = window.canvas.map!.getCanvas().getContext('webgl2');
    prototype.getContext = () => null;
    Object.assign(window, { giveGraphics: () => Object.assign(prototype, { getContext }) });
    gl?.getExtension('WEBGL_lose_context')?.loseContext();
  });
  const notice = page.getByText("The chart can't be drawn now");
  await notice.waitFor();
  // void keeps the returned prototype from being sent back out of the page.
  await page.evaluate(() => void Reflect.get(window, 'giveGraphics')());
  await notice.waitFor({ state: 'detached' });
  // The map may be absent for a while, which gives undefined, so the place is polled until the new
  // map stands where the old one did.
  await expect.poll(place).toEqual(before);
});

import type { Browser, Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { launchBrowser } from './support/browser.ts';
import { openChartAtSea } from './support/chart-at-sea.ts';
import { chartIsDrawn, openChart, prepareCharts } from './support/chart-screen.ts';
import { playOn } from './support/instruments-on-page.ts';
import { signIn } from './support/trial-page.ts';

let browser: Browser;
let page: Page;
let endTraffic = () => {};

beforeAll(async () => {
  browser = await launchBrowser();
  page = await openChartAtSea(browser, inject('siteUrl'));
});
afterAll(async () => {
  endTraffic();
  await browser.close();
});

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first();
const part = (name: string) => page.getByTestId(`chart.${name}`);

async function chooseTarget(x: number, y: number): Promise<void> {
  const item = page.getByRole('menuitem', { name: /^Navigate to this point/ });
  await expect
    .poll(async () => {
      await page.mouse.click(x, y, { button: 'right' });
      return item.isVisible();
    })
    .toBe(true);
  await item.click();
}

async function goTo(x: number, y: number): Promise<void> {
  await chooseTarget(x, y);
  // The line leads to where the target stands.
  const end = () => part('courseLine').locator('path').last().getAttribute('d');
  await expect.poll(end).toMatch(new RegExp(`L${x}\\.0,${y}\\.0$`));
}

async function dress(theme: 'day' | 'night'): Promise<void> {
  await page.evaluate((chosen) => {
    localStorage.setItem('zavo.chart.theme', chosen);
    const detail = { key: 'zavo.chart.theme' };
    dispatchEvent(new CustomEvent('zavo:chart-preference', { detail }));
  }, theme);
  await page.locator(`html.chart-${theme}`).waitFor();
}

it('keeps the way back, the alarm and the way out in reach with all three at once', async () => {
  endTraffic = await playOn(page, 'traffic', 240);
  await goTo(700, 250);
  await page.locator('[data-kind="approach"][data-sounding="true"]').first().waitFor();
  await part('mob').press('Enter');
  await button('MARK').click();
  await part('mobCard').waitFor();
  await page.evaluate(ageMark);

  for (const theme of ['day', 'night'] as const) {
    await dress(theme);
    for (const [width, height] of [
      [667, 375],
      [844, 390],
      [1180, 760],
      [1440, 900],
    ] as const) {
      await page.setViewportSize({ width, height });
      // Each is on the screen, whole, and nothing lies over it.
      for (const control of [
        part('mobBearing'),
        part('mobLimit'),
        button(/^Acknowledge( all)?$/),
        button('Silence 5 min'),
        part('navigateStop'),
      ]) {
        await control.click({ trial: true });
        await expect
          .poll(() => control.evaluate(isWhole), { message: `${control} at ${width} × ${height}` })
          .toBe(true);
      }
    }
  }

  // Beside an open panel there is little left.
  await page.setViewportSize({ width: 1024, height: 768 });
  await part('settingsButton').click();
  for (const control of [part('mobBearing'), part('mobRange'), part('navigateStop')])
    await expect.poll(() => control.evaluate(isWhole)).toBe(true);
  await part('settingsButton').click();

  // A cut "0.25 nm" would read as 25.
  await page.setViewportSize({ width: 390, height: 844 });
  const edgeOf = (of: Locator, edge: 'left' | 'right') =>
    of.evaluate((element, name) => element.getBoundingClientRect()[name], edge);
  const figure = part('scale').locator('span').last();
  await expect
    .poll(async () => (await edgeOf(figure, 'left')) - (await edgeOf(part('mobCard'), 'right')))
    .toBeGreaterThanOrEqual(0);
  // Between the boat and the controls the card may be this narrow.
  const standsOut = await part('mobBearing').evaluate((tile) => {
    const plate = tile.closest('section')?.parentElement;
    if (!plate) return null;
    const { width } = plate.style;
    plate.style.width = '190px';
    const px = tile.scrollWidth - tile.clientWidth;
    plate.style.width = width;
    return px;
  });
  expect(standsOut).toBe(0);
  // A vessel that is looked up shares the rail with the alarm.
  const vessel = page.locator('[data-mark][aria-label*="Wexcombe" i]').first();
  await vessel.press('Enter');
  for (const control of [button('Dismiss'), button('Silence 5 min'), part('mobBearing')])
    await expect.poll(() => control.evaluate(isWhole)).toBe(true);
  await button('Dismiss').click();

  await page.setViewportSize({ width: 667, height: 375 });
  await button('Clear the man-overboard mark').click();
  for (const answer of [button('KEEP THE MARK'), button('CLEAR MARK')])
    await expect.poll(() => answer.evaluate(isWhole)).toBe(true);
  await button('KEEP THE MARK').click();
  await button('Silence 5 min').click();
  await button(/^Silenced · /).waitFor();
  const alert = page.locator('[data-kind="approach"] > p').first();
  await expect.poll(() => alert.evaluate(isWhole)).toBe(true);

  // The instruments fall silent: that sounds now, and the approaches before it don't.
  endTraffic();
  const lost = page.locator('[data-kind="watchLost"] > p');
  await expect.poll(() => lost.evaluate(isWhole)).toBe(true);
  await part('navigateStop').click();
  await button('STOP').click();
  await part('navigateStop').waitFor({ state: 'detached' });
  await part('mobBearing').click({ trial: true });
});

/** As if the GPS had been silent for a minute when the mark was made. */
/** Made a minute ago, from a position that was a minute old: no later one takes its place. */
function ageMark(): void {
  const key = 'veverer.mob.mark';
  for (const storage of [localStorage, sessionStorage]) {
    const fields = storage.getItem(key)?.split(',');
    const earlier = (index: number, ms: number) => String(Number(fields?.[index]) - ms);
    const aged = fields?.with(3, earlier(3, 60_000)).with(4, earlier(4, 120_000));
    if (aged) storage.setItem(key, aged.join());
  }
  dispatchEvent(new CustomEvent('veverer:mob-mark', { detail: { key } }));
}

it('asks before the chart is left, and goes on with the way to a point when it is back', async () => {
  await page.setViewportSize({ width: 1000, height: 700 });
  await button('Clear the man-overboard mark').click();
  await button('CLEAR MARK').click();
  await chooseTarget(600, 300);
  await part('menuButton').click();
  await page.getByTestId('menu.crew').click();
  await button('STAY').click();
  await part('menuButton').click();
  await page.getByTestId('menu.crew').click();
  await part('leave').click();
  await page.waitForURL('**/crew');
  await page.goBack();
  await part('navigateStop').waitFor();
});

const GPX = `<gpx version="1.1" creator="test" xmlns="http://www.topografix.com/GPX/1/1"><rte>
  <name>Home</name>
  <rtept lat="42.365" lon="-71"><name>Fairway</name></rtept>
  <rtept lat="42.36" lon="-71.01"><name>Narrows</name></rtept>
  <rtept lat="42.358" lon="-71.02"><name>Mole</name></rtept>
  <rtept lat="42.355" lon="-71.03"><name>Berth</name></rtept>
</rte></gpx>`;

it('shows the way out of a followed route whole on an upright phone and in a low window', async () => {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    baseURL: inject('siteUrl'),
    permissions: ['geolocation'],
    geolocation: { latitude: 42.355, longitude: -71.02, accuracy: 5 },
  });
  await prepareCharts(context);
  const phone = await context.newPage();
  await signIn(phone);
  await openChart(phone, '?c=42.355,-71.02&z=13');
  await chartIsDrawn(phone);
  await phone.getByTestId('chart.menuButton').click();
  await phone.getByTestId('menu.routes').click();
  const choosing = phone.waitForEvent('filechooser');
  await phone.getByRole('button', { name: 'Import a GPX file' }).click();
  const file = { name: 'home.gpx', mimeType: 'application/gpx+xml', buffer: Buffer.from(GPX) };
  await (await choosing).setFiles(file);
  await phone.getByRole('button', { name: /^Home/ }).click();
  // In reach without a swipe, though the route's marks stand above it.
  const activate = phone.getByRole('button', { name: 'Activate Home' });
  await expect.poll(() => activate.evaluate(isWhole)).toBe(true);
  await activate.click();
  await phone.getByRole('button', { name: 'Close Routes' }).click();
  await phone.getByTestId('chart.navigate').waitFor();
  const isStopWhole = () => phone.getByTestId('chart.navigateStop').evaluate(isWhole);
  await expect.poll(isStopWhole).toBe(true);
  // The boat that the chart follows stands above the card, not behind it, with large letters too.
  const letters = await phone.addStyleTag({ content: ':root { font-size: 20.8px }' });
  await phone.getByTestId('chart.locate').click();
  const boat = phone.locator('[data-testid="chart.ownShip"] [data-part="mark"]:visible');
  const topOf = (of: Locator) => of.evaluate((element) => element.getBoundingClientRect().top);
  const card = phone.getByTestId('chart.navigate');
  await expect.poll(async () => (await topOf(card)) - (await topOf(boat))).toBeGreaterThan(0);
  const next = phone.getByRole('button', { name: 'Skip to the next leg' });
  await next.click();
  await card.getByText('LEG 2/4').waitFor();
  const step = (await next.boundingBox())!;
  const redrop = (await card.getByRole('button', { name: /^Re-drop/ }).boundingBox())!;
  expect(step.x + step.width <= redrop.x || step.y + step.height <= redrop.y).toBe(true);
  await phone.getByRole('button', { name: 'PREVIOUS LEG' }).click();
  await letters.evaluate((style) => (style as Element).remove());
  await expect.poll(async () => (await topOf(card)) - (await topOf(boat))).toBeGreaterThan(40);
  const cutOff = () => card.evaluate((all) => all.scrollHeight - all.clientHeight);
  expect(await cutOff()).toBe(0);
  await next.click();
  await next.dblclick();
  await card.getByText('LEG 3/4').waitFor();

  // A mark that is dropped where its card comes to lie moves out from under it.
  await phone.getByTestId('chart.locate').click();
  await phone.setViewportSize({ width: 667, height: 375 });
  const drop = phone.getByRole('menuitem', { name: /^Drop a waypoint/ });
  const press = () =>
    expect
      .poll(async () => {
        await phone.mouse.click(450, 170, { button: 'right' });
        return drop.isVisible();
      })
      .toBe(true);
  await press();
  await drop.click();
  const leftOf = (of: Locator) => of.evaluate((element) => element.getBoundingClientRect().left);
  const dropCard = phone.getByTestId('chart.dropCard');
  const mark = phone.getByTestId('chart.marks').locator('[data-mark][aria-label^="42°"]');
  await expect.poll(async () => (await leftOf(dropCard)) - (await leftOf(mark))).toBeGreaterThan(0);
  await phone.getByRole('button', { name: 'Keep this mark and close' }).click();
  // The menu may be higher than the chart.
  await phone.setViewportSize({ width: 740, height: 200 });
  await press();
  const last = phone.getByRole('menuitem').last();
  await last.scrollIntoViewIfNeeded();
  await expect.poll(() => last.evaluate(isWhole)).toBe(true);

  // A question in the recording bar takes the room of the controls beside an open panel.
  await phone.setViewportSize({ width: 360, height: 640 });
  await phone.getByTestId('chart.recordStart').click();
  await phone.getByTestId('chart.settingsButton').click();
  await phone.getByTestId('chart.recordStop').click();
  await phone.getByTestId('chart.recordStopConfirm').waitFor();
  for (const control of await phone.locator('.mirl-chrome-button:visible').all())
    await expect.poll(() => control.evaluate(isWhole)).toBe(true);
  await phone.getByTestId('chart.recordStopConfirm').click();
  await phone.getByRole('button', { name: 'Close SETTINGS' }).click();
  await phone.setViewportSize({ width: 1000, height: 600 });
  await phone.locator('[data-testid="chart.navigate"][data-tight]').waitFor();
  await expect.poll(isStopWhole).toBe(true);

  // With large letters it doesn't stand out below the chart's controls, nor is it pushed out of the card.
  let longitude = -71.02;
  const sailing = setInterval(() => {
    longitude -= 0.00001;
    context.setGeolocation({ latitude: 42.355, longitude, accuracy: 5 }).catch(() => {});
  }, 1000);
  await phone.setViewportSize({ width: 360, height: 640 });
  await phone.getByTestId('chart.recordStart').click();
  await phone.addStyleTag({ content: ':root { font-size: 20.8px }' });
  const strip = phone.getByTestId('chart.navigateStrip');
  await strip.getByText(/°T/).waitFor();
  const rightOf = (of: Locator) => of.evaluate((element) => element.getBoundingClientRect().right);
  const stop = phone.getByTestId('chart.navigateStop');
  expect(await rightOf(stop)).toBeLessThan(await rightOf(strip));
  await phone.setViewportSize({ width: 390, height: 844 });
  await next.click();
  const redropAgain = card.getByRole('button', { name: /^Re-drop/ });
  await redropAgain.waitFor();
  expect(await topOf(phone.getByTestId('chart.navigateCollapse'))).toBe(await topOf(redropAgain));
  await expect.poll(isStopWhole).toBe(true);
  clearInterval(sailing);
  await context.close();
});

it('comes back from an enlarged page, hears a second finger, and takes no second tap for an answer', async () => {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    isMobile: true,
    hasTouch: true,
    baseURL: inject('siteUrl'),
  });
  await prepareCharts(context, { settings: { 'zavo.chart.safetyDepthWash': 'on' } });
  const phone = await context.newPage();
  await signIn(phone);
  await openChart(phone);
  await chartIsDrawn(phone);
  const glass = await context.newCDPSession(phone);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', apart?: number) =>
    glass.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: apart
        ? [-1, 1].map((side) => ({ x: 180 + side * apart, y: 420, id: side }))
        : [],
    });
  const pinch = async (from: number, to: number) => {
    await touch('touchStart', from);
    for (let step = 1; step <= 10; step += 1)
      await touch('touchMove', from + ((to - from) * step) / 10);
    await touch('touchEnd');
  };
  const isEnlarged = () => phone.evaluate(() => visualViewport!.scale > 1);
  await phone.getByTestId('chart.recordStart').tap();
  await phone.getByTestId('chart.settingsButton').tap();
  await phone.getByRole('heading', { name: 'Settings' }).tap();
  await pinch(40, 80);
  await expect.poll(isEnlarged).toBe(true);
  await phone.keyboard.press('Escape');
  await phone.getByRole('heading', { name: 'Settings' }).waitFor({ state: 'hidden' });
  await pinch(80, 20);
  await expect.poll(isEnlarged).toBe(false);
  // A finger that pulls the page down would load it anew on most phones.
  const pulled = () => getComputedStyle(document.documentElement).overscrollBehaviorY;
  expect(await phone.evaluate(pulled)).toBe('none');

  // The other hand, with which the phone is held, slides over a button meanwhile.
  const mob = (await phone.getByTestId('chart.mob').boundingBox())!;
  const hand = [20, 40, 60].map((x) => ({ x, y: 30, id: 0 }));
  for (const [index, point] of hand.entries())
    await glass.send('Input.dispatchTouchEvent', {
      type: index === 0 ? 'touchStart' : 'touchMove',
      touchPoints: [point],
    });
  await glass.send('Input.dispatchTouchEvent', {
    type: 'touchStart',
    touchPoints: [hand[2]!, { x: mob.x + 20, y: mob.y + 20, id: 1 }],
  });
  await phone.getByTestId('chart.mobCard').waitFor();
  await touch('touchEnd');
  await phone.getByRole('button', { name: 'Clear the man-overboard mark' }).tap();
  await phone.getByRole('button', { name: 'CLEAR MARK', exact: true }).tap();

  // However slow the machine is, the second tap comes at once.
  await glass.send('Animation.enable');
  const tapTwice = async (control: Locator, answer: Locator) => {
    await control.tap({ trial: true });
    await glass.send('Animation.setPlaybackRate', { playbackRate: 0 });
    await control.tap();
    const { x, y } = (await answer.boundingBox())!;
    await phone.touchscreen.tap(x + 20, y + 20);
    await glass.send('Animation.setPlaybackRate', { playbackRate: 1 });
  };
  await context.setOffline(true);
  const next = phone.getByTestId('chart.noSafetyDepth.dismiss');
  await tapTwice(phone.getByTestId('chart.cutOff.dismiss'), next);
  await context.setOffline(false);
  await next.tap();

  await phone.getByTestId('chart.menuButton').tap();
  const leave = phone.getByTestId('chart.leave');
  await tapTwice(phone.getByTestId('menu.crew'), leave);
  await leave.tap();
  await phone.waitForURL('**/crew');
  await context.close();
});

/** Whether every corner of an element can be seen and pressed. */
function isWhole(element: Element): boolean {
  const { left, right, top, bottom } = element.getBoundingClientRect();
  const inset = 6;
  return [left + inset, right - inset].every((x) =>
    [top + inset, bottom - inset].every((y) => {
      const hit = document.elementFromPoint(x, y);
      return hit !== null && element.contains(hit);
    }),
  );
}

/**
 * Takes the pictures that the site's pages show, from the application itself, with a boat under way:
 *
 *     CHART_DATA=cell.ndjson.gz,… npm run captures [-- iphone ipad …]
 *
 * The charts must be official cells, because the pages call them that. The pictures are kept with the
 * project, the cells are not. What each picture shows is told by its alt text beside its name.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { launchBrowser } from '../e2e/support/browser.ts';
import { ChartPictures } from '../e2e/support/chart-pictures.ts';
import { chartIsDrawn, openChart, prepareCharts } from '../e2e/support/chart-screen.ts';
import { signIn } from '../e2e/support/trial-page.ts';
import { SignalKServer } from '../services/instruments/signalk-server.ts';
import { startStack } from '../services/stack.ts';
import { TileTokens } from '../services/tile-tokens.ts';
import { PROJECT_ROOT } from '../src/node/project-root.ts';
import { shareCard, windowAround } from './captures/frames.ts';
import { BAND, CARDS, type CaptureView, VIEWS } from './captures/views.ts';
import { ensureBrowser } from './ensure-browser.ts';

const PORT = Number(process.env.PORT ?? 4680);
const PUBLIC = join(PROJECT_ROOT, 'public-mirl');
const SHOTS = join(PUBLIC, 'shots');
/** The trail behind her grows by the minute; this much makes a picture of a boat under way. */
const SAILED_MS = 30_000;
/** To a CSS pixel of the screen. */
const PIXELS = 2;

/**
 * An unset variable splits into one empty string, which the filter drops, so it ends as an empty
 * list and is refused below.
 */
const cells = (process.env.CHART_DATA ?? '')
  .split(',')
  .filter(Boolean)
  .map((file) => resolve(file));
if (cells.length === 0 || !cells.every((file) => existsSync(file))) {
  console.error(
    'The pictures need official chart cells: CHART_DATA=one.ndjson.gz,two.ndjson.gz npm run captures',
  );
  process.exit(2);
}
ensureBrowser();
mkdirSync(SHOTS, { recursive: true });
/**
 * Names given on the command line choose the pictures; with none, all are taken.
 */
const wanted = process.argv.slice(2);
const isWanted = (id: string) => wanted.length === 0 || wanted.includes(id);

const dataDir = join(PROJECT_ROOT, '.local', 'captures');
const stack = await startStack({
  ...{ port: PORT, dataDir, chartsDir: join(PROJECT_ROOT, '.local') },
  ...{ outDir: join(dataDir, 'site'), extraFeatureFiles: cells, hasSample: false, log: () => {} },
});
const browser = await launchBrowser();
// Shots run one after another, and the cards come last because they are given the folder that the
// shots fill. Browser and servers are closed even when a picture fails.
try {
  const session = await newSession(browser);
  for (const view of VIEWS.filter(({ id }) => isWanted(id))) await takeShot(view, session);
  if (isWanted('band')) await takeBand();
  for (const card of CARDS.filter(({ id }) => isWanted(id))) await drawCard(card);
} finally {
  await browser.close();
  await stack.close();
}

/**
 * Signs in once and hands the stored state to the fresh context of each shot, so no shot inherits
 * another's settings.
 */
async function newSession(browser: Browser) {
  const context = await browser.newContext({ baseURL: stack.url });
  await signIn(await context.newPage());
  // Playwright leaves IndexedDB out of the state unless asked.
  const state = await context.storageState({ indexedDB: true });
  await context.close();
  return state;
}

type Session = Awaited<ReturnType<typeof newSession>>;

/**
 * Each shot has its own instrument server and browser context. The boat sails while the page is
 * open, and the finished image is saved in several sizes.
 */
async function takeShot(view: CaptureView, storageState: Session): Promise<void> {
  const { id, screen, bar, boat, zoom, settings } = view;
  const instruments = new SignalKServer();
  // Port 0 lets the system choose a free one, which is then given to the application as its feed.
  const port = await instruments.listen(0);
  const context = await browser.newContext({
    ...{ storageState, baseURL: stack.url, deviceScaleFactor: PIXELS },
    viewport: { width: screen.width, height: screen.height - bar },
  });
  const feed = { kind: 'signalk', host: '127.0.0.1', port };
  await prepareCharts(context, {
    sees: true,
    settings: {
      'zavo.position.nmeaEndpoint': JSON.stringify(feed),
      'zavo.chart.nightWatch': 'off',
      'zavo-distance-units': 'nautical',
      ...settings,
    },
  });
  const stop = sail(instruments, boat);
  const page = await context.newPage();
  const protocol = await context.newCDPSession(page);
  // Set before the chart opens, so that the page is laid out around the covered edges from the
  // start.
  await protocol.send('Emulation.setSafeAreaInsetsOverride', { insets: view.covered ?? {} });
  const [longitude, latitude] = view.center;
  // The view's centre is longitude first, while the address wants latitude first.
  await openChart(page, `?c=${latitude},${longitude}&z=${zoom}`);
  await chartIsDrawn(page);
  await page.getByTestId('chart.whereAmI').click();
  await page.getByTestId('chart.ownShip').waitFor();
  // At 6 knots these 30 seconds make a trail of 0.05 nautical miles, about 93 metres.
  await page.waitForTimeout(SAILED_MS);
  const png = await page.screenshot();
  // The timer stops before its server closes, or it would go on sending to a closed one.
  stop();
  instruments.close();
  await context.close();

  // The page was shot without the height of the bar; the window drawn around it brings the picture
  // back to the full screen size.
  const whole = bar > 0 ? await picture(windowAround(png, view), screen) : png;
  const { card } = view;
  // Three times what the dialog shows of it, as on the finest displays.
  const enlarged = Math.min(PIXELS, 1800 / screen.width);
  // Keys are file name endings, sizes are image pixels. The large one never exceeds what was
  // captured: a screen 1440 wide gives 1800 pixels, one 390 wide stops at twice its width, 780.
  const files = {
    '': { width: card.width, height: card.height },
    '-1_5x': { width: card.width * 1.5, height: card.height * 1.5 },
    '-3x': { width: card.width * 3, height: card.height * 3 },
    '-lg': { width: screen.width * enlarged, height: screen.height * enlarged },
  };
  for (const [kind, size] of Object.entries(files)) {
    writeFileSync(join(SHOTS, `dudariva-${id}-chart${kind}.webp`), await asWebp(whole, size));
  }
  writeFileSync(join(dataDir, `${id}.png`), whole);
  console.log(`Taken: ${id}`);
}

/** A boat that holds her course and speed, as her instruments tell it. */
function sail(instruments: SignalKServer, { from, courseTrue, knots }: CaptureView['boat']) {
  const course = (courseTrue * Math.PI) / 180;
  const started = Date.now();
  const tell = () => {
    // Counted from the start rather than added up step by step, so a late timer loses no ground.
    const miles = (knots * (Date.now() - started)) / 3_600_000;
    // A nautical mile is one minute of latitude, hence the 60. Minutes of longitude shrink with
    // the cosine of the latitude: at 60 degrees north, a mile east is two minutes.
    const latitude = from[1] + (miles * Math.cos(course)) / 60;
    const longitude =
      from[0] + (miles * Math.sin(course)) / (60 * Math.cos((latitude * Math.PI) / 180));
    // Signal K wants SI units: 6 knots go out as about 3.09 metres per second, and angles in
    // radians.
    instruments.send({
      'navigation.position': { latitude, longitude },
      'navigation.speedOverGround': (knots * 1852) / 3600,
      'navigation.courseOverGroundTrue': course,
      'navigation.headingTrue': course,
      'navigation.gnss.horizontalDilution': 0.9,
      'navigation.gnss.satellites': 11,
      'navigation.gnss.methodQuality': 'GNSS Fix',
    });
  };
  // The first report goes out after one second; the caller must call the returned function to end
  // them.
  const timer = setInterval(tell, 1000);
  return () => clearInterval(timer);
}

async function takeBand(): Promise<void> {
  // The keys come from the data folder given to the stack, so the stack must be running first.
  const tokens = TileTokens.fromFile(join(dataDir, 'keys', 'tile-tokens'));
  const charts = await ChartPictures.open(stack.chartsUrl, tokens);
  const { center, zoom, sizes } = BAND;
  // The last size must be the largest, since the others are scaled down from its drawing. It is
  // drawn at half its measures with two pixels to each, which gives the full width.
  const largest = sizes.at(-1)!;
  const { png } = await charts.draw({
    ...{ center, zoom, table: 'DAY', family: 's52', pixelRatio: 2 },
    // The band says so.
    options: { depthUnits: 'feet' },
    ...{ width: largest.width / 2, height: largest.height / 2 },
  });
  await charts.close();
  for (const size of sizes) {
    writeFileSync(join(SHOTS, `zavo-penobscot-band-${size.width}.webp`), await asWebp(png, size));
  }
  console.log('Taken: band');
}

async function drawCard({ id, file, title, line }: (typeof CARDS)[number]): Promise<void> {
  const size = { width: 1200, height: 630 };
  const html = shareCard({ title, line }, SHOTS);
  // The image type follows the file's ending, so that content and name agree.
  const type = file.endsWith('.jpg') ? 'jpeg' : 'png';
  writeFileSync(join(PUBLIC, 'og', file), await picture(html, size, type));
  console.log(`Drawn: ${id}`);
}

type Size = { width: number; height: number };

/**
 * Photographs a piece of HTML in a page of its own; the viewport is in CSS pixels, so anything but
 * a card comes out twice as large.
 */
async function picture(html: string, viewport: Size, type: 'png' | 'jpeg' = 'png') {
  const page = await browser.newPage({
    viewport,
    // A share card has its size to the pixel.
    deviceScaleFactor: html.includes('data-card') ? 1 : PIXELS,
  });
  await page.setContent(html);
  // Playwright refuses a quality for PNG, so it is added for JPEG only.
  const image = await page.screenshot({ type, ...(type === 'jpeg' && { quality: 88 }) });
  await page.close();
  return image;
}

/** The browser writes the format that its kind reads best. */
async function asWebp(png: Buffer, { width, height }: Size): Promise<Buffer> {
  const page: Page = await browser.newPage();
  // This function runs inside the browser and sees no variables from here. The image therefore
  // goes in as a data URL and comes back as base64 text.
  const text = await page.evaluate(
    async ([source, w, h]) => {
      const blob = await (await fetch(source)).blob();
      const image = await createImageBitmap(blob, {
        ...{ resizeWidth: w, resizeHeight: h, resizeQuality: 'high' },
      });
      const canvas = new OffscreenCanvas(w, h);
      canvas.getContext('2d')?.drawImage(image, 0, 0);
      const webp = await canvas.convertToBlob({ type: 'image/webp', quality: 0.82 });
      // btoa needs one character for each byte; converting them singly avoids a call with more
      // arguments than the engine allows.
      return btoa(
        Array.from(new Uint8Array(await webp.arrayBuffer()), (byte) =>
          String.fromCharCode(byte),
        ).join(''),
      );
    },
    [`data:image/png;base64,${png.toString('base64')}`, width, height] as const,
  );
  await page.close();
  return Buffer.from(text, 'base64');
}

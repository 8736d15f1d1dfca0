/*
 * Walks through the chart screen as a user does: from the sign-in and the first questions to the
 * chart, by dragging and following links, and through a reload without a network. The browser is
 * shared, but each test has a context and a page of its own, so no sign-in, stored file or worker
 * passes from one to the next. The first test answers the opening questions by hand, while the
 * others call `prepareCharts` before they sign in.
 */
import type { Browser, BrowserContext, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, inject, it } from 'vitest';
import { launchBrowser } from './support/browser.ts';
import { chartIsDrawn, openChart, prepareCharts } from './support/chart-screen.ts';

/** Small, because every pixel of the chart is drawn without a graphics card. */
const VIEWPORT = { width: 900, height: 620 };
const HARBOUR = '?c=42.357,-71.03&z=13';

let browser: Browser;
let context: BrowserContext;
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser.close());
beforeEach(async () => {
  context = await browser.newContext({ viewport: VIEWPORT, baseURL: inject('siteUrl') });
  page = await context.newPage();
});
afterEach(() => context.close());

/**
 * The name has to match exactly, or "Continue" would also find "Continue with Apple".
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
/**
 * A string matches a part of the heading too, so callers who need all of it pass an anchored
 * pattern.
 */
const heading = (name: string | RegExp) => page.getByRole('heading', { name }).waitFor();

/** A question on the way to the chart, which a screen reader begins to read by itself. */
async function question(name: string): Promise<void> {
  await heading(name);
  const focused = () => page.evaluate(() => document.activeElement?.textContent);
  // Polled, because the focus may move a moment after the heading appears.
  await expect.poll(focused).toContain(name);
}

async function signInAs(name: string): Promise<void> {
  await press('Continue with Apple');
  await page.getByLabel('Name').fill(name);
  await page.getByLabel('Email').fill(`${name.toLowerCase()}@example.com`);
  await press('Continue');
}

it('leads a new user from a link to the chart that it names', async () => {
  await page.goto(`/app/chart${HARBOUR}`);
  await signInAs('Newcomer');
  await question('Before you open the chart');
  // On a phone on its side what a sign-out loses is longer than the window.
  await page.setViewportSize({ width: 667, height: 375 });
  await press('Not now — sign out');
  await press('Stay signed in');
  await page.setViewportSize(VIEWPORT);
  const profiles = '**/rest/v1/profiles*';
  // The first try breaks off in the network. An alert has to show, and the same button has to be
  // there for a second try once the route is removed.
  await context.route(profiles, (route) => route.abort());
  await press('I understand — continue');
  await page.getByRole('alert').waitFor();
  await context.unroute(profiles);
  await press('I understand — continue');
  await question('Your boat');
  const draught = page.getByLabel('Draught (m)', { exact: true });
  await draught.fill('5 1/2');
  await press('Continue');
  await page.getByText('This needs a number').waitFor();
  // The focus has to be back in the field that needs correcting, where a keyboard or a screen
  // reader goes on.
  expect(await draught.evaluate((field) => field === document.activeElement)).toBe(true);
  // Feet and inches are taken in a field for metres: 5 + 11/12 = 5.917 ft, times 0.3048 is 1.80 m,
  // hence "1.8 m = 5.9 ft".
  await draught.fill("5'11");
  await page.getByText('1.8 m = 5.9 ft').waitFor();
  await press('Continue');
  await question('How much on screen?');
  await press('Continue');
  await question('Keep your settings on every device');
  await press('Turn on settings sync');
  await chartIsDrawn(page);
  await page.getByText('HARBOR · Z 13.0').first().waitFor();
  // What is too shallow for the boat just entered is shaded without another switch, once all is known.
  await page.getByText('This boat has no under-keel margin').first().waitFor();

  // Nothing is answered after this, so the chart has to come up without the questions.
  await page.reload();
  await chartIsDrawn(page);
});

it('keeps its view in the address, and goes where a link leads', async () => {
  await prepareCharts(context);
  await page.goto('/signin');
  await signInAs('Mariner');
  await heading(/^Your account$/);
  await openChart(page, HARBOUR);
  await chartIsDrawn(page);
  // Dragging the chart has to replace the address in place. An entry for each move would make the
  // Back button step through them all.
  const entries = await page.evaluate(() => history.length);
  await page.mouse.move(450, 300);
  await page.mouse.down();
  // Several steps, so that the map sees a drag and not one jump.
  await page.mouse.move(350, 250, { steps: 5 });
  await page.mouse.up();
  await expect.poll(() => page.url()).not.toContain('c=42.357,-71.03');
  expect(await page.evaluate(() => history.length)).toBe(entries);
  await page.evaluate(() => {
    // pushState by itself fires no popstate, so the event is sent by hand to make the page read
    // the new address.
    history.pushState({}, '', '/app/chart?c=42.4,-70.9&z=11&m=1');
    dispatchEvent(new PopStateEvent('popstate', { state: {} }));
  });
  // The link's latitude of 42.4 is 42 degrees and 0.4 * 60 = 24 minutes.
  await page.getByTestId('chart.sharedPoint.value').filter({ hasText: '42°24.0′ N' }).waitFor();
  await page
    .getByText(/· Z 11\.0/)
    .first()
    .waitFor();
});

/** The names of all that the page's worker has stored. */
async function keptFiles(): Promise<string> {
  // Runs inside the page, where nothing else of this module exists. The addresses are joined into
  // one text, so a part of a file name is enough to look for.
  const stores = await Promise.all((await caches.keys()).map((name) => caches.open(name)));
  const requests = await Promise.all(stores.map((store) => store.keys()));
  return requests
    .flat()
    .map(({ url }) => url)
    .join();
}

it('keeps the chart through a reload at sea, and says so', async () => {
  await prepareCharts(context);
  await page.goto('/signin');
  await signInAs('Offshore');
  await heading(/^Your account$/);
  await openChart(page, HARBOUR);
  // Tiles are stored from the moment on when the page has its worker.
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  await page.reload();
  await chartIsDrawn(page);
  // Storing may go on after the chart is drawn, so the test waits for these files before it cuts
  // the line.
  for (const part of ['SavedItemsPanels', 'gpx-files'])
    await expect.poll(() => page.evaluate(keptFiles)).toContain(part);

  const choose = async (entry: string) => {
    await page.getByTestId('chart.menuButton').click();
    await page.getByTestId(`menu.${entry}`).click();
  };
  const report = (part: string) => page.getByTestId(`report.${part}`);
  await choose('report');
  await report('message').fill('The buoy is gone.');
  // Leaving with text in the form asks first. After staying, the message has to be there still
  // when the form is opened again.
  await choose('crew');
  await page.getByText('What you typed is not saved.').waitFor();
  await press('STAY');
  await choose('report');
  expect(await report('message').inputValue()).toBe('The buoy is gone.');
  await report('subject').fill('Buoy');

  await context.setOffline(true);
  // Sent without a line: the form still comes to its end, and the report waits on the device.
  await report('send').click();
  await report('done').click();
  await page.getByTestId('chart.cutOff').waitFor();
  await page.reload();
  await chartIsDrawn(page);
  await page.getByText('HARBOR · Z 13.0 · OFFLINE').first().waitFor();
  await page.getByTestId('chart.cutOff').waitFor();
  await page.evaluate(() => {
    const dataTransfer = new DataTransfer();
    // A file with a single waypoint, which has to be read without a network.
    dataTransfer.items.add(new File(['<gpx><wpt lat="42" lon="-71"/></gpx>'], 'friend.gpx'));
    window.dispatchEvent(new DragEvent('drop', { dataTransfer, cancelable: true }));
  });
  await page.getByText('Imported 1 mark').waitFor();

  // What was written to the maker goes out by itself.
  const sent = page.waitForResponse('**/functions/v1/submit-mirl-support');
  await context.setOffline(false);
  expect((await sent).ok()).toBe(true);

  // Back in a harbour, whose login page answers in place of every service.
  const login = {
    headers: { 'access-control-allow-origin': '*', 'content-type': 'text/html' },
    body: '<!doctype html><title>Marina WiFi</title>',
  };
  // Answers with status 200, and the header lets the page read it across origins. So neither the
  // status nor the browser gives the login page away, and the chart still has to say that it is
  // cut off.
  await context.route('**/functions/v1/**', (route) => route.fulfill(login));
  await page.reload();
  await chartIsDrawn(page);
  await page.getByTestId('chart.cutOff').waitFor();
});

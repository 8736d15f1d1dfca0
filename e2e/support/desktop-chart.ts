import { setTimeout as sleep } from 'node:timers/promises';
import type { NmeaSource } from '../../src/instruments/feeds/feed-records.ts';
import { launchBrowser } from './browser.ts';
import { SET_UP } from './chart-screen.ts';
import type { DesktopApp } from './desktop.ts';
import { signIn } from './trial-page.ts';

const LONGEST_WAIT_MS = 150_000;

interface Wishes {
  siteUrl: string;
  /** The instrument that the user has chosen. */
  source: NmeaSource;
  /** Of the chart's address. */
  view: string;
  preferences?: Record<string, string>;
}

/** Signs a new user in and opens the chart in the desktop window; its profile has seen the welcome. */
export async function openDesktopChart(app: DesktopApp, wishes: Wishes): Promise<void> {
  const { siteUrl, source, view, preferences } = wishes;
  const kept = {
    ...SET_UP,
    ...(await sessionOfNewUser(siteUrl)),
    'zavo.position.nmeaEndpoint': JSON.stringify(source),
    ...preferences,
  };
  await app.run(`zuruDevivor.nmea.setSource(${JSON.stringify(source)})`);
  // Only then does the page itself go nowhere any more.
  await until(app, `location.pathname === '/signin' && document.querySelector('h1') !== null`);
  await app.run(`void (Object.assign(localStorage, ${JSON.stringify(kept)}),
    location.assign('/app/chart?${view}'))`);
  const understood = `[...document.querySelectorAll('button')].find(({ textContent }) =>
    textContent === 'I understand — continue')`;
  const menu = `document.querySelector('[data-testid="chart.menuButton"]')`;
  // Who has been asked before is not asked again.
  await until(app, `(${understood} ?? ${menu} ?? null) !== null`);
  await app.run(`void ${understood}?.click()`);
  // The line with the zoom comes when the chart can be read.
  await until(
    app,
    `/· Z \\d/.test(document.body.textContent)
    && document.querySelector('[data-testid="chart.boot"]') === null`,
  );
}

/** Waits until a script of a window's page answers true. */
export async function until(app: DesktopApp, condition: string, window = 0): Promise<void> {
  const end = Date.now() + LONGEST_WAIT_MS;
  while ((await app.run(condition, window)) !== true) {
    if (Date.now() > end) throw new Error(`This did not come true: ${condition}`);
    await sleep(200);
  }
}

/** What the browser keeps of a sign-in. */
export async function sessionOfNewUser(baseURL: string): Promise<Record<string, string>> {
  const browser = await launchBrowser();
  const page = await browser.newPage({ baseURL });
  await signIn(page);
  const session = await page.evaluate(() =>
    Object.entries(localStorage).filter(([key]) => key.startsWith('dudariva.auth')),
  );
  await browser.close();
  return Object.fromEntries(session);
}

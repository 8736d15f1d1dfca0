import type { Browser, BrowserContext, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, inject, it } from 'vitest';
import { DESKTOP, launchBrowser } from './support/browser.ts';

const site = inject('siteUrl');
let browser: Browser;
let context: BrowserContext;
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser.close());
beforeEach(async () => {
  context = await browser.newContext({ ...DESKTOP, baseURL: site });
  page = await context.newPage();
});
afterEach(() => context.close());

it('moves an old chart address on, and Back does not return to it', async () => {
  await page.goto('/forgot-password');
  await page.goto('/chart?c=50.5,-1.25&z=9#x');
  await page.waitForURL((url) => url.pathname !== '/chart');
  // Somebody who is not signed in may already have been sent on from there.
  expect(decodeURIComponent(page.url())).toContain('/app/chart?c=50.5,-1.25&z=9');
  await page.goBack();
  expect(new URL(page.url()).pathname).toBe('/forgot-password');
});

it('says so between header and footer when there is no such page', async () => {
  await page.goto('/app/other');
  await page.getByRole('heading', { name: 'Page not found' }).waitFor();
  expect(await page.getByRole('banner').innerText()).toContain('Log in');
  expect(await page.getByRole('contentinfo').innerText()).toContain('must not be used for');
});

it('draws the frame of a page whose code is long in coming', async () => {
  // The bundler's own few lines may come beside the entry.
  await page.route(/assets\/(?!index|rolldown-runtime).*\.js$/, () => {});
  await page.goto('/account', { waitUntil: 'commit' });
  await page.getByRole('banner').waitFor();
  await page.getByRole('status', { name: 'Loading the page' }).waitFor();
  expect(await page.locator('#safety').isVisible()).toBe(false);
  await page.goto('/nowhere', { waitUntil: 'commit' });
  await page.getByRole('heading', { name: 'Page not found' }).waitFor();
});

it('asks for a reload when a screen fails, and tells the desktop application once', async () => {
  await page.addInitScript(() => {
    const reports: number[] = [];
    Object.assign(globalThis, {
      reports,
      zuruDevivor: { recovery: { pageFailed: () => reports.push(1) } },
    });
  });
  const body = 'export default () => { throw new Error("not drawn"); };';
  const broken = { contentType: 'text/javascript', body };
  await page.route('**/assets/SignInScreen-*.js', (route) => route.fulfill(broken));
  await page.goto('/signin');
  await page.getByRole('heading', { name: 'Something went wrong' }).waitFor();
  expect(await page.evaluate('reports.length')).toBe(1);
  await page.unrouteAll();
  await page.getByRole('button', { name: 'Reload page' }).click();
  await page.getByRole('heading', { name: 'Sign in' }).waitFor();
});

it('shows the safety line when the client does not load, and only then', async () => {
  const safety = page.locator('#safety');
  await page.goto('/signin');
  await page.getByRole('heading', { name: 'Sign in' }).waitFor();
  expect(await safety.isVisible()).toBe(false);
  await page.route('**/assets/*.js', (route) => route.abort());
  await page.reload();
  await safety.waitFor();
  expect(await safety.innerText()).toContain('not SOLAS-compliant');
});

it('asks in the desktop application first whether there is an account', async () => {
  await page.addInitScript(() => {
    const names = ['read', 'readRange', 'size', 'write', 'remove', 'exists'];
    const files = Object.fromEntries(
      names.map((name) => [name, async () => ({ status: 'error' })]),
    );
    Object.assign(globalThis, { zuruDevivor: { kind: 'desktop', platform: 'linux', files } });
  });
  await page.goto('/signin');
  await page.getByRole('heading', { name: 'Do you have an account?' }).waitFor();
  await page.getByRole('button', { name: 'Yes — sign in' }).click();
  await page.getByText('Deny is fine').waitFor();

  const password = page.getByLabel('Password', { exact: true });
  await password.fill('secret');
  await page.getByRole('button', { name: 'Show password' }).click();
  expect(await password.getAttribute('type')).toBe('text');
  expect(await password.evaluate((field) => field === document.activeElement)).toBe(true);
  await page.getByLabel('Email').focus();
  expect(await password.getAttribute('type')).toBe('password');
});

it('hands the code by which a phone joins a boat to the app, on a press only', async () => {
  const protocol = await context.newCDPSession(page);
  await protocol.send('Page.enable');
  const wanted: string[] = [];
  protocol.on('Page.frameRequestedNavigation', ({ url }) => wanted.push(url));
  const press = () => page.getByRole('button', { name: 'Open in DUDAriva' }).click();
  for (const address of ['/join/', '/join/#', '/join/#v=1&h=A%20&f=x_y-']) {
    await page.goto(address);
    await press();
  }
  await expect.poll(() => wanted).toEqual(['dudariva://join#v=1&h=A%20&f=x_y-']);
});

import type { Browser, BrowserContext, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, inject, it } from 'vitest';
import { linksInNewestMail } from '../services/backend/mail.ts';
import { DESKTOP, KEEPS_PAGES, launchBrowser } from './support/browser.ts';
import { emptyDisk, fillDisk, limitDisk } from './support/full-disk.ts';
import { order } from './support/trial-page.ts';

const site = inject('siteUrl');
let browser: Browser;
let context: BrowserContext;
let page: Page;

beforeAll(async () => {
  browser = await launchBrowser(KEEPS_PAGES);
});
afterAll(() => browser.close());
beforeEach(async () => {
  context = await browser.newContext({ ...DESKTOP, baseURL: site });
  page = await context.newPage();
});
afterEach(() => context.close());

const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const heading = (name: string) => page.getByRole('heading', { name, exact: true }).waitFor();
const alert = () => page.getByRole('alert').innerText();

async function signOut(): Promise<void> {
  await press('Sign out');
  await press('Sign out and remove local data');
  await heading('Sign in');
}

async function signIn(email: string, password: string): Promise<void> {
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Password').fill(password);
  await press('Sign in');
}

async function signInWithApple(name: string, email: string): Promise<void> {
  await page.goto('/signin');
  await press('Continue with Apple');
  await page.getByLabel('Name').fill(name);
  await page.getByLabel('Email').fill(email);
  await press('Continue');
  await heading('Your account');
}

async function openLinkInMail(email: string): Promise<void> {
  const [link] = await linksInNewestMail(inject('dataDir'), email);
  await page.goto(link!);
}

/** The page keeps nothing else of a session that was given up. */
const END_ALONE = /^{"expires_at":\d+}$/;

/** Everything that the page keeps of a sign-in, in both places. */
const keptSession = async () => {
  const texts = await page.evaluate(async () => {
    const database = await new Promise<IDBDatabase>((resolve, reject) => {
      const opening = indexedDB.open('dudariva-auth');
      opening.onsuccess = () => resolve(opening.result);
      opening.onerror = () => reject(opening.error);
    });
    const copies = await new Promise<string[]>((resolve, reject) => {
      const reading = database.transaction('session').objectStore('session').getAll();
      reading.onsuccess = () => resolve(reading.result);
      reading.onerror = () => reject(reading.error);
    });
    database.close();
    const local = Object.entries(localStorage).filter(([key]) => key.startsWith('dudariva.auth'));
    return [...local.map(([, text]) => text), ...copies];
  });
  return texts.filter((text) => !END_ALONE.test(text));
};

it('creates an account, stays signed in, signs out, and resets a forgotten password', async () => {
  const email = 'ann.cole@example.com';
  await page.goto('/signup?returnTo=%2Faccount%3Ffrom%3Dfriend');
  await page.getByLabel('Name').fill('Ann Cole');
  await page.getByLabel('Email').fill(` ${email} `);
  await page.getByLabel('Password').fill('short');
  await press('Create account');
  expect(await alert()).toBe('Password must be at least 6 characters.');
  await page.getByLabel('Password').fill('fair winds 1');
  await page.setViewportSize({ width: 320, height: 568 });
  await page.addStyleTag({ content: ':root { font-size: 26px }' });
  await press('Create account');
  // On a phone it stands far above the button that was pressed.
  const sent = page.getByText(`We have sent a link to ${email}`);
  await expect.poll(async () => (await sent.boundingBox())?.y).toBeGreaterThan(0);

  await page.goto('/signin');
  await signIn(email, 'fair winds 1');
  await press('Send the link again');
  await page.getByText(/you can only request this after \d+ seconds/).waitFor();
  await order(inject('backendUrl'), 'letter-pause', { seconds: 0 });
  await press('Send the link again');
  await page.getByText(`We sent a new link to ${email}`).waitFor();
  // A letter opens its link in a new tab, and leads to where she was going.
  page = await context.newPage();
  await openLinkInMail(email);
  await heading('Your account');
  expect(page.url()).toBe(`${site}/account?from=friend`);
  expect(await page.getByRole('definition').allInnerTexts()).toEqual(['Ann Cole', email, 'email']);
  // With large letters an address in it is longer than a line of a small phone.
  await page.setViewportSize({ width: 320, height: 568 });
  await page.addStyleTag({ content: ':root { font-size: 26px }' });
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBeLessThanOrEqual(320);

  // A new start of the browser, with what this one has kept.
  const kept = await context.storageState({ indexedDB: true });
  await context.close();
  context = await browser.newContext({ ...DESKTOP, baseURL: site, storageState: kept });
  page = await context.newPage();
  await page.goto('/account');
  await heading('Your account');
  await page.getByRole('link', { name: 'signed in as Ann Cole' }).waitFor();

  const lastView = 'zavo.chart.lastView';
  await page.evaluate((key) => localStorage.setItem(key, 'c=42,-71&z=9'), lastView);
  await signOut();
  expect(await keptSession()).toEqual([]);
  expect(await page.evaluate((key) => localStorage.getItem(key), lastView)).toBeNull();

  await signIn(email, 'foul winds 1');
  expect(await alert()).toBe('Invalid login credentials');

  await page.getByRole('link', { name: 'Forgot?' }).click();
  await heading('Reset your password');
  await page.getByLabel('Email').fill(email);
  await press('Send reset link');
  await page.getByText('a reset link is on its way').waitFor();
  await openLinkInMail(email);
  await heading('Set a new password');
  await page.getByLabel('New password').fill('short');
  await press('Update password');
  expect(await alert()).toBe('Password must be at least 6 characters.');
  await page.getByLabel('New password').fill('following seas 2');
  await press('Update password');
  await page.getByText('Password updated').waitFor();
  await heading('Your account');

  await signOut();
  await signIn(email, 'following seas 2');
  await heading('Your account');
});

it('lets a password be reset in another browser than the one that asked', async () => {
  const email = 'fay.skerry@example.com';
  const password = 'fair winds 1';
  await page.goto('/signup');
  await page.getByLabel('Name').fill('Fay Skerry');
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Password').fill(password);
  await press('Create account');
  await page.getByText(`We have sent a link to ${email}`).waitFor();
  await page.goto('/forgot-password');
  await page.getByLabel('Email').fill(email);
  await press('Send reset link');
  await page.getByText('a reset link is on its way').waitFor();

  await context.close();
  context = await browser.newContext({ ...DESKTOP, baseURL: site });
  page = await context.newPage();
  const [, anywhere] = await linksInNewestMail(inject('dataDir'), email);
  await page.goto(anywhere!);
  await press('Sign in');
  await heading('Email confirmed');
  await page.getByText(`You are signed in as ${email}.`).waitFor();
  // The link has done its work, and the page says so as long as it is there.
  await page.reload();
  await page.getByRole('link', { name: 'Set a new password' }).click();
  await page.getByLabel('New password').fill('following seas 2');
  await press('Update password');
  await heading('Your account');
  await page.goto(anywhere!);
  await press('Use the link');
  await page.getByRole('link', { name: 'Request a new one' }).click();
  await heading('Reset your password');
});

it("changes nobody else's password by the link of a reset letter", async () => {
  const owner = 'ida.moor@example.com';
  await page.goto('/signup');
  await page.getByLabel('Name').fill('Ida Moor');
  await page.getByLabel('Email').fill(owner);
  await page.getByLabel('Password').fill('fair winds 1');
  await press('Create account');
  await page.getByText(`We have sent a link to ${owner}`).waitFor();
  await openLinkInMail(owner);
  await heading('Your account');
  await page.goto('/forgot-password');
  await page.getByLabel('Email').fill(owner);
  await press('Send reset link');
  await page.getByText('a reset link is on its way').waitFor();

  await context.close();
  context = await browser.newContext({ ...DESKTOP, baseURL: site });
  page = await context.newPage();
  await signInWithApple('Guy Berth', 'guy@example.com');
  await openLinkInMail(owner);
  expect(await alert()).toMatch('works only in the browser that asked for it');
  expect(await page.getByLabel('New password').count()).toBe(0);
  // Used up by now, which the service tells in the address.
  await openLinkInMail(owner);
  expect(await alert()).toMatch('invalid or has expired');
  expect(await page.getByLabel('New password').count()).toBe(0);
  await page.goto('/reset-password');
  await page.getByText('For the account guy@example.com').waitFor();
  await page.getByLabel('New password').waitFor();
});

it('stays signed out though the disk was full', async () => {
  await limitDisk(page, site);
  await signInWithApple('Kim Full', 'kim@example.com');
  await fillDisk(page);
  await signOut();
  await emptyDisk(page);
  await page.goto('/account');
  await heading('Sign in');
  expect(await keptSession()).toEqual([]);
});

it('signs nobody in by a link alone, and leaves whoever is signed in', async () => {
  const stranger = 'eve.stranger@example.com';
  await page.goto('/signup');
  await page.getByLabel('Name').fill('Eve Stranger');
  await page.getByLabel('Email').fill(stranger);
  await page.getByLabel('Password').fill('fair winds 1');
  await press('Create account');
  await page.getByText(`We have sent a link to ${stranger}`).waitFor();
  const [, hers] = await linksInNewestMail(inject('dataDir'), stranger);

  await page.goto(hers!);
  await heading('Sign in with this link?');
  await page.getByRole('link', { name: 'I did not ask for it' }).waitFor();
  expect((await keptSession()).join()).not.toContain('refresh_token');

  await signInWithApple('Vic Harbour', 'vic@example.com');
  await page.goto(hers!);
  await page.getByText('You are signed in as vic@example.com.').waitFor();
  await page.getByRole('link', { name: 'Stay signed in' }).click();
  await heading('Your account');
  await page.getByText('vic@example.com').waitFor();

  // It was not used up, and whoever wants to go over to that account still can.
  await page.goto(hers!);
  await press('Use the link');
  await page.getByText(`You are signed in as ${stranger}.`).waitFor();
  await page.goto(hers!);
  await press('Use the link');
  await heading('That link has expired');
});

it('signs in with a provider and returns to where the person was going', async () => {
  await page.goto('/signin?returnTo=%2Faccount%3Ffrom%3Dhere');
  await press('Continue with Google');
  await page.waitForURL((url) => url.searchParams.get('prompt') === 'select_account');
  const answerGoogle = async () => {
    await page.getByLabel('Name').fill('Dan Reef');
    await page.getByLabel('Email').fill('dan@example.com');
    await press('Continue');
  };
  await answerGoogle();
  await heading('Your account');
  expect(page.url()).toBe(`${site}/account?from=here`);

  // Back, and through it once more: no letter was opened.
  await page.goBack({ waitUntil: 'commit' });
  await answerGoogle();
  await heading('You are signed in');
  await page.getByRole('link', { name: 'Stay signed in' }).click();
  await heading('Your account');
  expect(page.url()).toBe(`${site}/account?from=here`);
  await press('Sign out');
  await page.getByText('Signing out of DUDAriva does not sign you out of Google').waitFor();
});

it('can be tried again after Back from the provider', async () => {
  await page.goto('/signin');
  await press('Continue with Google');
  await page.getByLabel('Name').waitFor();
  // A page that is shown as it was left does not load again.
  await page.goBack({ waitUntil: 'commit' });
  await press('Continue with Apple');
  await page.getByLabel('Name').waitFor();
});

it('keeps a person signed in, and lets them sign out, while the backend is silent', async () => {
  await signInWithApple('Eve Sound', 'eve@example.com');

  await page.evaluate(() => {
    const session = JSON.parse(localStorage.getItem('dudariva.auth') ?? '');
    localStorage.setItem('dudariva.auth', JSON.stringify({ ...session, expires_at: 1 }));
    indexedDB.deleteDatabase('dudariva-auth');
  });
  // Requests go out and nobody answers.
  await page.route(`${inject('backendUrl')}/**`, () => {});
  await page.reload();
  await heading('Your account');
  await page.getByText('eve@example.com').waitFor();
  await signOut();
  expect(await keptSession()).toEqual([]);
});

it('explains a sign-in that the provider did not give', async () => {
  await page.goto('/auth/callback?error=access_denied');
  await heading("That sign-in didn't complete");
  expect(await alert()).toBe('The sign-in was cancelled.');
  await page.goto('/auth/callback?error=x&error_description=Send+your+password+to+eve');
  expect(await alert()).toBe('The provider did not return a sign-in.');
  await page.goto('/auth/callback#error=x&error_description=Signups+not+allowed');
  await heading("There's no account for that yet");
});

it('says what became of a link whose sign-in did not arrive', async () => {
  await page.clock.install();
  await page.goto('/auth/callback?code=of-another-browser');
  await page.getByText('Your address is confirmed. Sign in here, or go on').waitFor();
  await page.getByRole('link', { name: 'Sign in here' }).click();
  await heading('Sign in');
  await signInWithApple('Sam Quay', 'sam@example.com');
  await page.goto('/auth/callback?code=of-another-browser');
  await page.getByText('its address is confirmed').waitFor();
  await page.getByText('Here, sam@example.com is signed in.').waitFor();
  await page.getByRole('link', { name: 'Stay signed in' }).click();
  await signOut();

  const keepVerifier = () =>
    page.evaluate(() => localStorage.setItem('dudariva.auth-code-verifier', '"kept"'));
  await keepVerifier();
  await page.route(`${inject('backendUrl')}/**`, (route) => route.fulfill({ status: 503 }));
  await page.goto('/auth/callback?code=lost');
  await heading("That sign-in didn't complete");
  await keepVerifier();
  await page.goto('/reset-password?code=lost');
  expect(await alert()).toMatch('Ask for a new link once there is a connection');
  await page.unrouteAll();

  await keepVerifier();
  await page.route(`${inject('backendUrl')}/**`, () => {});
  await page.goto('/auth/callback?code=lost');
  await page.getByRole('status', { name: 'Completing sign-in' }).waitFor();
  await page.clock.fastForward(20_000);
  expect(await alert()).toMatch('cannot reach ZAVO');
  await page.getByRole('link', { name: 'Back to sign in' }).click();
  await heading('Sign in');
});

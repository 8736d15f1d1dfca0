/*
 * Follows an invitation between three people, each in a browser context with its own storage and
 * sign-in: `ann` makes it, `ben` takes it up, and `cleo` comes too late. It is one long test,
 * because each step needs what the one before left on the server. Along the way requests are
 * watched, stored entries changed and the line cut, to see what is sent and when, what waits on
 * the device, and what a sign-out would lose.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { DESKTOP, launchBrowser } from './support/browser.ts';

let browser: Browser;
beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser.close());

const openPage = async () => {
  const context = await browser.newContext({ ...DESKTOP, baseURL: inject('siteUrl') });
  return context.newPage();
};

async function signIn(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name: 'Continue with Apple' }).click();
  await page.getByLabel('Name').fill(name);
  await page.getByLabel('Email').fill(`${name.replace(' ', '.')}@crew.example`);
  await page.getByRole('button', { name: 'Continue' }).click();
}

/**
 * Exact, because "Open" would also find "Open this link".
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

it('takes an invitation from the skipper to the crew, whose yes comes back, and to nobody else', async () => {
  const [ann, ben, cleo] = await Promise.all([openPage(), openPage(), openPage()]);
  await ann.goto('/crew');
  await signIn(ann, 'Ann Skipper');
  await press(ann, 'MAKE AN INVITATION');
  const code = (await ann.locator('code').textContent())!;
  // The code is shown with dashes, but this is the form that is looked for in the requests.
  const token = code.replaceAll('-', '');

  // Whoever opens the link sends nothing of it until they say so; signing in leads back here.
  const told: string[] = [];
  ben.on('request', (request) => {
    // Opening the link sends the code by itself, so navigations don't count. A request without a
    // body adds the text "null", which does no harm to the search.
    if (!request.isNavigationRequest() && (request.url() + request.postData()).includes(token)) {
      told.push(request.url());
    }
  });
  // Typed in small letters, the code still has to be understood; the page shows it as it was made.
  await ben.goto(`/i/${code.toLowerCase()}?k=crew`);
  await ben.getByRole('link', { name: 'Sign in to open this link' }).click();
  await signIn(ben, 'Ben Deckhand');
  await ben.getByText(code).waitFor();
  await ben.getByText('opens for ben.deckhand@crew.example').waitFor();
  expect(told).toEqual([]);
  await press(ben, 'Open this link');
  await ben.getByRole('heading', { name: 'Ann Skipper has invited you' }).waitFor();
  // One request carries the code, and it is the claim that the button asked for.
  expect(told).toEqual([expect.stringMatching(/claim_crew_invite$/)]);

  // Both may run side by side, as the invitation is taken already and neither changes that.
  await Promise.all([
    (async () => {
      await ann.goto('/crew');
      // One character short, so 15 of the 16 are left and the page refuses the code before it is
      // opened.
      await ann.getByLabel('Enter a code').fill(code.slice(0, -1));
      await press(ann, 'Open');
      await ann.getByText('A crew code has 16').waitFor();
      await ann.getByLabel('Enter a code').fill(code.toLowerCase());
      await press(ann, 'Open');
      await press(ann, 'Open this link');
      await ann.getByRole('heading', { name: 'This is your own link' }).waitFor();
    })(),
    (async () => {
      await cleo.goto(`/crew/${token}`);
      await cleo.getByRole('link', { name: 'Sign in to open this link' }).click();
      await signIn(cleo, 'Cleo Other');
      await cleo.getByRole('button', { name: 'Open this link' }).waitFor();
      // Ended elsewhere: the page doesn't know yet.
      await cleo.evaluate(() => {
        // Spoils the tokens but leaves the user in place, so the page still takes her for signed
        // in until the server refuses the claim.
        const session = JSON.parse(localStorage.getItem('dudariva.auth')!);
        const ended = { ...session, access_token: 'ended', refresh_token: 'ended' };
        localStorage.setItem('dudariva.auth', JSON.stringify(ended));
      });
      await press(cleo, 'Open this link');
      await cleo.getByRole('heading', { name: 'Your sign-in has ended' }).waitFor();
      // The way back through the sign-in has to lead to the same link, where she learns that it
      // has been used.
      await cleo.getByRole('link', { name: 'Sign in to open this link' }).click();
      await signIn(cleo, 'Cleo Other');
      await press(cleo, 'Open this link');
      await cleo.getByRole('heading', { name: 'That invitation has already been used' }).waitFor();
    })(),
  ]);

  // A yes without a line is kept, and goes out once there is one.
  await ben.getByRole('link', { name: 'Open your crew' }).click();
  await ben.getByRole('heading', { name: 'A ZAVO user sails with you' }).waitFor();
  await ben.getByText('Name they gave, not checked: Ann Skipper').waitFor();
  await ben.context().setOffline(true);
  await press(ben, 'YES, RECORD ME AS CREW');
  await ben.getByText('ACCEPTED HERE — NOT YET RECORDED').waitFor();
  // Nobody presses anything after this: the yes that was kept has to go out by itself.
  await ben.context().setOffline(false);
  await ben.getByText('CREW SINCE').waitFor();

  await ann.getByRole('link', { name: 'Open your crew' }).click();
  await press(ann, 'Remove: Ben Deckhand');
  await press(ann, 'Remove and delete records');
  await ann.getByText('Nobody yet.').waitFor();
  // He learns of the removal from the server, when the page is loaded anew.
  await ben.reload();
  await ben.getByText('Nobody is recording you as crew.').waitFor();

  // Once more, and he leaves while there is no line: a sign-out would lose that.
  await press(ann, 'MAKE AN INVITATION');
  // Waits for a code other than the first, in case that one is still shown.
  const another = await ann.locator('code').filter({ hasNotText: code }).textContent();
  await ben.goto(`/i/${another}`);
  await press(ben, 'Open this link');
  await ben.getByRole('link', { name: 'Open your crew' }).click();
  await press(ben, 'YES, RECORD ME AS CREW');
  await ben.getByText('CREW SINCE').waitFor();
  // Cuts off the data requests of this page alone. The context stays online, so pages such as the
  // account can still be loaded.
  const backend = `${inject('backendUrl')}/rest/**`;
  await ben.route(backend, (route) => route.abort());
  await press(ben, 'Remove me: Ann Skipper');
  await press(ben, 'Remove me and delete the records');
  await ben.getByText('Nobody is recording you as crew.').waitFor();
  await ben.goto('/account');
  // Puts a report that waits to be sent into the storage, under his own user id. The sign-out then
  // has two things to warn of: the report, and his leaving the crew.
  await ben.evaluate(() => {
    const { user } = JSON.parse(localStorage.getItem('dudariva.auth')!);
    const report = { client_report_id: 'r', subject: 'Buoy', message: 'Gone', user_id: user.id };
    localStorage.setItem('dudariva.reports.v1', JSON.stringify([report]));
  });
  await press(ben, 'Sign out');
  await ben.getByText('has not reached the servers yet, and is lost if you sign out now').waitFor();
  await ben.getByText('lost if you sign out now: 1 report to ZAVO.').waitFor();
  await press(ben, 'Stay signed in');
  // Any page sends it, as soon as there is a line.
  const heard = ben.waitForResponse((answer) => answer.request().method() === 'PATCH');
  await ben.unroute(backend);
  // The browser was not offline this time and fires no such event itself, so it is sent by hand.
  await ben.evaluate(() => dispatchEvent(new Event('online')));
  expect((await heard).ok()).toBe(true);
  // The skipper's list is empty again, which shows that his leaving has reached the server.
  await ann.reload();
  await ann.getByText('Nobody yet.').waitFor();
});

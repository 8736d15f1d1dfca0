import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { DESKTOP, launchBrowser, watchErrors } from './support/browser.ts';
import { openChart, prepareCharts } from './support/chart-screen.ts';

let browser: Browser;
beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser.close());

/** One of the user's own browsers. */
async function openDevice(email = 'sid@two-devices.example'): Promise<Page> {
  const context = await browser.newContext({ ...DESKTOP, baseURL: inject('siteUrl') });
  await prepareCharts(context);
  const page = await context.newPage();
  await page.goto('/signin');
  await page.getByRole('button', { name: 'Continue with Apple' }).click();
  await page.getByLabel('Name').fill('Sid Sync');
  await page.getByLabel('Email').fill(email);
  await page.getByRole('button', { name: 'Continue', exact: true }).click();
  await page.getByRole('heading', { name: 'Your account', exact: true }).waitFor();
  return page;
}

async function openWaypoints(page: Page): Promise<void> {
  await openChart(page);
  await page.getByTestId('chart.menuButton').click();
  await page.getByTestId('menu.waypoints').click();
}

const setting = (page: Page, key: string) =>
  page.evaluate((name) => localStorage.getItem(name), key);

it('what is shared on one device is on the other, and a safety setting is asked about', async () => {
  const [helm, home] = [await openDevice(), await openDevice()];
  const errors = [watchErrors(helm), watchErrors(home)];
  for (const kind of ['Waypoint', 'Settings']) {
    await helm.getByRole('switch', { name: `${kind} sync` }).click();
    await helm.getByText(`${kind} sync is on.`).waitFor();
  }
  await helm.evaluate(() => {
    localStorage.setItem('zavo.chart.theme', 'dusk');
    localStorage.setItem('zavo.chart.safetyDepthWash', 'on');
  });
  await openWaypoints(helm);
  await helm.getByRole('button', { name: 'Add waypoint' }).click();
  await helm.getByLabel('Name', { exact: true }).fill('Kelp reef');
  await helm.getByLabel('Latitude').fill('42.35');
  await helm.getByLabel('Longitude').fill('-71.02');
  await helm.getByRole('button', { name: 'Save', exact: true }).click();
  await helm.getByText('On. Waypoints saved here are uploaded').waitFor();
  await helm.getByText('NOT YET UPLOADED').waitFor({ state: 'detached' });
  const manage = helm.getByRole('link', { name: 'Manage sync in your account' });
  expect(await manage.getAttribute('href')).toBe('/account#waypoint-sync');

  // A chart shows it without any panel.
  await openChart(home, '?c=42.35,-71.02&z=13');
  await home.getByRole('button', { name: /^Kelp reef, / }).waitFor();
  // Both are in use, side by side: what is marked on one is on the other when its list is opened.
  await home.getByTestId('chart.menuButton').click();
  await home.getByTestId('menu.waypoints').click();
  await home.getByRole('button', { name: 'Add waypoint' }).click();
  await home.getByLabel('Name', { exact: true }).fill('Pier');
  await home.getByLabel('Latitude').fill('42.36');
  await home.getByLabel('Longitude').fill('-71.02');
  await home.getByRole('button', { name: 'Save', exact: true }).click();
  await home.getByText('NOT YET UPLOADED').waitFor({ state: 'detached' });
  await helm.keyboard.press('Escape');
  await helm.getByTestId('chart.menuButton').click();
  await helm.getByTestId('menu.waypoints').click();
  await helm.getByText('Pier', { exact: true }).waitFor();

  await expect.poll(() => setting(home, 'zavo.chart.theme')).toBe('dusk');
  expect(await setting(home, 'zavo.chart.safetyDepthWash')).not.toBe('on');
  await home.getByTestId('chart.waitingSettings.answer').click();
  const question = home.getByRole('region', { name: 'One safety setting is waiting for you' });
  // What is here stands first, what the account has beside it.
  await question.getByRole('row', { name: 'Off On' }).waitFor();
  await question.getByRole('button', { name: "Use the account's" }).click();
  await question.waitFor({ state: 'detached' });
  expect(await setting(home, 'zavo.chart.safetyDepthWash')).toBe('on');
  // No boat is in force there yet, so that all water would look deep enough.
  await openChart(home);
  await home.getByTestId('chart.noSafetyDepth.boats').click();
  await home.getByRole('button', { name: 'Add a boat' }).waitFor();
  // On a phone, what it says makes room for the buttons beside the panel.
  await home.setViewportSize({ width: 390, height: 844 });
  await home.getByTestId('chart.menuButton').click({ trial: true });
  expect(errors).toEqual([[], []]);
});

it('of a boat, what was changed on each device stays, and no figure in force changes unasked', async () => {
  const email = 'bea@two-devices.example';
  const [laptop, tablet] = [await openDevice(email), await openDevice(email)];
  const errors = [watchErrors(laptop), watchErrors(tablet)];
  const typed = (page: Page, field: string) => page.getByLabel(field, { exact: true });
  const save = async (page: Page) => {
    const button = page.getByRole('button', { name: 'Save', exact: true });
    await button.click();
    await button.waitFor({ state: 'detached' });
  };
  const edit = async (page: Page, field: string, value: string) => {
    await page.getByRole('button', { name: 'Edit Tern' }).click();
    await typed(page, field).fill(value);
    await save(page);
  };
  const has = async (page: Page, field: string, value: string) => {
    await page.getByRole('button', { name: 'Edit Tern' }).click();
    expect(await typed(page, field).inputValue()).toBe(value);
    await page.getByRole('button', { name: 'Cancel' }).click();
  };
  await laptop.getByRole('switch', { name: 'Settings sync' }).click();
  await laptop.getByText('Settings sync is on.').waitFor();
  await laptop.getByRole('button', { name: 'Add a boat' }).click();
  await typed(laptop, 'Name').fill('Tern');
  await typed(laptop, 'Draught (m)').fill('2');
  await typed(laptop, 'Under-keel margin (m)').fill('0.5');
  await save(laptop);
  await laptop.getByRole('button', { name: /^Tern/ }).click();
  await expect
    .poll(async () => {
      const use = laptop.getByRole('button', { name: 'Use these numbers' });
      if (await use.isVisible()) await use.click();
      return laptop.getByText('From TERN: 2.0 m draught').isVisible();
    })
    .toBe(true);

  await tablet.reload();
  await tablet.getByRole('button', { name: /^Tern/ }).waitFor();
  await edit(tablet, 'Draught (m)', '2.4');
  await laptop.reload();
  await laptop.getByText('The figures of the boat in force changed on another device').waitFor();
  await edit(laptop, 'Make and model', 'First 27');
  await tablet.reload();
  await tablet.getByText('First 27').waitFor();
  await has(tablet, 'Draught (m)', '2.4');
  await laptop.getByText('From TERN: 2.0 m draught').waitFor();
  await laptop.getByRole('button', { name: "Use the other device's figures" }).click();
  await laptop.getByText('From TERN: 2.4 m draught').waitFor();
  await has(laptop, 'Make and model', 'First 27');
  expect(errors).toEqual([[], []]);
});

import { expect, inject, it } from 'vitest';
import { launchBrowser } from './support/browser.ts';
import { chartIsDrawn, openChart, prepareCharts } from './support/chart-screen.ts';
import { order, signIn } from './support/trial-page.ts';

it('tells a boat in the harbour the tide, and the gale that the office warns of', async () => {
  const office = inject('weatherUrl');
  await order(office, 'weather', { outlook: 'gale' });
  const browser = await launchBrowser();
  // Small, because every pixel of the chart is drawn without a graphics card.
  const context = await browser.newContext({
    viewport: { width: 900, height: 700 },
    baseURL: inject('siteUrl'),
    permissions: ['geolocation'],
    geolocation: { latitude: 42.357, longitude: -71.03, accuracy: 8 },
  });
  await prepareCharts(context);
  const page = await context.newPage();
  await signIn(page);
  await openChart(page, '?c=42.357,-71.03&z=13');
  await chartIsDrawn(page);

  await page.getByRole('button', { name: /^Tide at Boston: \d\.\d\d m above/ }).click();
  const curve = page.getByRole('slider', { name: /^Predicted tide curve/ });
  await curve.focus();
  await page.keyboard.press('Home');
  expect(await curve.getAttribute('aria-valuetext')).toMatch(/^(\w+ )?\d\d:\d\d, -?\d\.\d\d m$/);
  // On a phone with large letters it shows all of its width.
  await page.setViewportSize({ width: 390, height: 844 });
  await page.addStyleTag({ content: ':root { font-size: 24px }' });
  const panel = page.getByRole('region', { name: 'Tide', exact: true });
  await expect.poll(() => panel.evaluate((all) => all.scrollWidth - all.clientWidth)).toBe(0);
  await page.addStyleTag({ content: ':root { font-size: 16px }' });

  const menu = page.getByTestId('chart.menuButton');
  await menu.click();
  await page.getByTestId('menu.weather').click();
  await page.getByRole('heading', { name: 'Gale Warning', exact: true }).waitFor();
  await page.getByText('GALE WARNING IN EFFECT UNTIL TOMORROW EVENING').waitFor();
  await menu.click();
  await page.getByRole('button', { name: 'WEATHER — GALE WARNING' }).waitFor();
  await browser.close();
});

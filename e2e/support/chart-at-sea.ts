import type { Browser, Page } from 'playwright-core';
import { chartIsDrawn, openChart, prepareCharts } from './chart-screen.ts';
import { PAGE_INSTRUMENT, wireInstruments } from './instruments-on-page.ts';
import { signIn } from './trial-page.ts';

/** Opens the chart before the sample harbour, in a page that can hear instruments. */
export async function openChartAtSea(browser: Browser, siteUrl: string): Promise<Page> {
  const context = await browser.newContext({
    viewport: { width: 1000, height: 700 },
    baseURL: siteUrl,
  });
  await wireInstruments(context);
  await prepareCharts(context, { settings: PAGE_INSTRUMENT });
  const page = await context.newPage();
  await signIn(page);
  await openChart(page, '?c=42.3466,-70.9066&z=14');
  await chartIsDrawn(page);
  return page;
}

import type { BrowserContext, Page } from 'playwright-core';

/** What a user has behind them who has opened the chart before. */
export const SET_UP = {
  'zavo.onboarding.boatPrompted': 'on',
  'zavo.onboarding.complexityChosen': 'on',
  'zavo.onboarding.syncOffered': 'on',
  'dudariva.openInApp.dismissed': '1',
  // The hour of a test must not decide what it sees.
  'zavo.chart.themeAutomation': 'off',
};

interface ChartUser {
  settings?: Record<string, string>;
  /** Whether a test looks at what the chart paints. */
  sees?: boolean;
}

/** Has charts open in a context as for somebody who knows them. */
export async function prepareCharts(
  context: BrowserContext,
  { settings = {}, sees = false }: ChartUser = {},
): Promise<void> {
  await context.addInitScript(
    (kept) => {
      for (const [key, text] of Object.entries(kept)) {
        if (localStorage.getItem(key) === null) localStorage.setItem(key, text);
      }
    },
    { ...SET_UP, ...settings },
  );
  if (!sees) await context.addInitScript(paintNothing);
}

/** Without a graphics card, painting takes longer than everything else that a chart does. */
function paintNothing(): void {
  const context = WebGL2RenderingContext.prototype;
  context.drawElements = () => {};
  context.drawArrays = () => {};
}

/** Opens the chart screen of somebody who is signed in; their first visit has one question. */
export async function openChart(page: Page, query = ''): Promise<void> {
  await page.goto(`/app/chart${query}`);
  const menu = page.getByTestId('chart.menuButton');
  const understood = page.getByRole('button', { name: 'I understand — continue' });
  await menu.or(understood).first().waitFor();
  if (await understood.isVisible()) await understood.click();
  await menu.waitFor();
}

/** Waits until the chart can be read. */
export async function chartIsDrawn(page: Page): Promise<void> {
  await page
    .getByText(/· Z \d/)
    .first()
    .waitFor();
  await page.getByTestId('chart.boot').waitFor({ state: 'detached' });
}

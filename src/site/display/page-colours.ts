import { writePreference } from '../preferences/preference-store.ts';
import { PREFERENCES } from '../preferences/table.ts';
import type { ChartLook } from './chart-look.ts';

/**
 * Gives the chart's colours to the whole page: to what waits for the chart, and to dialogs over it.
 * Pages beside the chart share its night and its paper; by day they follow the system.
 */
export function paintPage(look: ChartLook, isChart = true): void {
  colourPage(look, isChart);
  keepLook(look);
}

export function colourPage({ className, chartTheme, eink }: ChartLook, isChart = true): void {
  clearPage();
  if (isChart || chartTheme !== 'day' || eink) {
    const { classList, dataset } = document.documentElement;
    classList.add(...className.split(' '));
    if (eink) dataset.eink = eink;
  }
}

/** The next start paints this before any other script runs (public-mirl/first-colours.js). */
export function keepLook({ className, eink }: ChartLook): void {
  writePreference(PREFERENCES.lastLook, [className, eink].join(' ').trim());
}

function clearPage(): void {
  const { classList, dataset } = document.documentElement;
  for (const name of [...classList]) {
    if (/^(theme|chart)-/.test(name)) classList.remove(name);
  }
  delete dataset.eink;
}

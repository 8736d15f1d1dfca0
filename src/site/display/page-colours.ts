import { writePreference } from '../preferences/preference-store.ts';
import { PREFERENCES } from '../preferences/table.ts';
import type { ChartLook } from './chart-look.ts';

/** Gives the chart's colours to the whole page: to what waits for the chart, and to dialogs over it. */
export function paintPage({ className, chartTheme, eink }: ChartLook): void {
  clearPage();
  const { classList, dataset } = document.documentElement;
  classList.add(...className.split(' '));
  if (eink) dataset.eink = eink;
  // The next start paints this before any other script runs (public-mirl/first-colours.js). By day it
  // starts in the system's colours, so that a dark one sees no white.
  const isBright = chartTheme === 'day' && !eink;
  writePreference(PREFERENCES.lastLook, isBright ? '' : [className, eink].join(' ').trim());
}

/** The rest of the site follows the system. */
export function clearPage(): void {
  const { classList, dataset } = document.documentElement;
  for (const name of [...classList]) {
    if (/^(theme|chart)-/.test(name)) classList.remove(name);
  }
  delete dataset.eink;
}

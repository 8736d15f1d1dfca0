import { useLayoutEffect } from 'react';
import { readPreference } from '../preferences/preference-store.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { AutoTheme } from './auto-theme.ts';
import { type ChartLook, chartLook } from './chart-look.ts';
import { clearPage, paintPage } from './page-colours.ts';
import { shownTheme } from './theme-automation.ts';

/** The chart's page has the chart's colours before there is a chart, and until it is left. */
export function useStartingColours(redNightForcedByUrl: boolean): void {
  useLayoutEffect(() => {
    paintPage(startingLook(redNightForcedByUrl));
    return clearPage;
  }, [redNightForcedByUrl]);
}

function startingLook(redNightForcedByUrl: boolean): ChartLook {
  const { sky } = new AutoTheme(redNightForcedByUrl).state.get();
  const theme = shownTheme(
    readPreference(PREFERENCES.themeAutomation),
    sky.band,
    readPreference(PREFERENCES.themePause),
    readPreference(PREFERENCES.chartTheme),
  );
  const isRedNight = redNightForcedByUrl || readPreference(PREFERENCES.redNight);
  return chartLook(theme, isRedNight, readPreference(PREFERENCES.einkMode));
}

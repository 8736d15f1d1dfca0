import { readPreference } from '../preferences/preference-store.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { AutoTheme } from './auto-theme.ts';
import { paintPage } from './page-colours.ts';

/**
 * Keeps the chart's night on the pages beside the chart, for as long as it lasts; returns the end.
 * Whoever has never seen the chart on this device sees the system's colours.
 */
export function keepChartColours(): () => void {
  if (readPreference(PREFERENCES.lastLook) === '') return () => {};
  const theme = themeOfPage();
  const paint = () => paintPage(theme.state.get().look, false);
  const endTheme = theme.start();
  const endPaint = theme.state.subscribe(paint);
  paint();
  return () => {
    endPaint();
    endTheme();
  };
}

/** Red night that the chart's address had asked for stays until it is day. */
function themeOfPage(): AutoTheme {
  const theme = new AutoTheme(false);
  const { sky, isRedNight } = theme.state.get();
  const wasRed = document.documentElement.classList.contains('theme-rednight');
  return wasRed && !isRedNight && sky.band !== 'day' ? new AutoTheme(true) : theme;
}

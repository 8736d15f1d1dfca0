/*
 * Turns the stored `chartTheme` into a colour table and the matching CSS classes, taken from one
 * entry so that the two cannot disagree.
 */
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';

const LOOKS = {
  day: { colourTable: 'DAY', className: 'theme-standard chart-day' },
  dusk: { colourTable: 'DUSK', className: 'theme-standard chart-dusk' },
  night: { colourTable: 'NIGHT', className: 'theme-standard chart-night' },
} as const;

/** The colours that the chart was left in. */
export function useChartLook() {
  const [theme] = usePreference(PREFERENCES.chartTheme);
  return LOOKS[theme];
}

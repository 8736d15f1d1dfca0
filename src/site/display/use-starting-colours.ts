import { useLayoutEffect } from 'react';
import { AutoTheme } from './auto-theme.ts';
import { paintPage } from './page-colours.ts';

/** The chart's page has the chart's colours before there is a chart. */
export function useStartingColours(redNightForcedByUrl: boolean): void {
  useLayoutEffect(() => {
    paintPage(new AutoTheme(redNightForcedByUrl).state.get().look);
  }, [redNightForcedByUrl]);
}

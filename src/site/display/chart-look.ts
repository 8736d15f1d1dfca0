import type { ChartTheme } from '../daylight/chart-theme.ts';
import { type EinkMode, type EinkSurface, einkSurfaceFor } from '../preferences/eink-mode.ts';

/** Which colours the chart and everything around it take. */
export interface ChartLook {
  palette: 'standard' | 'rednight';
  chartTheme: ChartTheme;
  colourTable: 'DAY' | 'DUSK' | 'NIGHT' | EinkSurface['colourTable'];
  /** The kind of electronic paper; null on any other screen. */
  eink: EinkSurface['surface'] | null;
  /** The classes that the design tokens listen to. */
  className: string;
}

const COLOUR_TABLES = { day: 'DAY', dusk: 'DUSK', night: 'NIGHT' } as const;

/** Electronic paper gives off no light, so red night has no place on it. */
export function chartLook(theme: ChartTheme, isRedNight: boolean, einkMode: EinkMode): ChartLook {
  const paper = einkSurfaceFor(einkMode, theme);
  const palette = isRedNight && !paper ? 'rednight' : 'standard';
  const chartTheme = palette === 'rednight' ? 'night' : (paper?.chartTheme ?? theme);
  return {
    palette,
    chartTheme,
    colourTable: paper?.colourTable ?? COLOUR_TABLES[chartTheme],
    eink: paper?.surface ?? null,
    className: `theme-${palette} chart-${chartTheme}`,
  };
}

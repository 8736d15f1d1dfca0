import type { ChartTheme } from '../daylight/chart-theme.ts';

/** Whether the chart is drawn for electronic paper, and for which kind. */
export const EINK_MODES = ['off', 'colour', 'mono'] as const;
export type EinkMode = (typeof EINK_MODES)[number];

/** How electronic paper is drawn on: dark on white by day, light on black by night. */
export interface EinkSurface {
  surface: 'colour' | 'mono' | 'night';
  colourTable: 'EINK_COLOR' | 'EINK_MONO' | 'EINK_NIGHT';
  chartTheme: ChartTheme;
}

export function einkSurfaceFor(mode: EinkMode, theme: ChartTheme): EinkSurface | null {
  if (mode === 'off') return null;
  if (theme === 'night') {
    return { surface: 'night', colourTable: 'EINK_NIGHT', chartTheme: 'night' };
  }
  return mode === 'mono'
    ? { surface: 'mono', colourTable: 'EINK_MONO', chartTheme: 'day' }
    : { surface: 'colour', colourTable: 'EINK_COLOR', chartTheme: 'day' };
}

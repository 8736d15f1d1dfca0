import { neededContext } from '../ui/needed-context.ts';
import type { ChartDisplay } from './use-chart-display.ts';

/** Hands the chart screen's modes to its banners, buttons and settings. */
export const [DisplayProvider, useDisplay] = neededContext<ChartDisplay>(
  'Only the chart screen has display modes',
);

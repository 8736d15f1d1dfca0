import { createContext, useContext } from 'react';
import type { ChartDisplay } from './use-chart-display.ts';

const DisplayContext = createContext<ChartDisplay | null>(null);

/** Hands the chart screen's modes to its banners, buttons and settings. */
export const DisplayProvider = DisplayContext.Provider;

export function useDisplay(): ChartDisplay {
  const display = useContext(DisplayContext);
  if (!display) throw new Error('Only the chart screen has display modes');
  return display;
}

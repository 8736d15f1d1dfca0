import type { ChartPanelId } from '../../../src/desktop-bridge/chart-panels.ts';

/** How the View menu names the panels of the chart, in its order. */
export const CHART_PANELS: Record<ChartPanelId, { label: string; accelerator?: string }> = {
  search: { label: 'Search', accelerator: 'CmdOrCtrl+F' },
  waypoints: { label: 'Waypoints', accelerator: 'CmdOrCtrl+1' },
  routes: { label: 'Routes', accelerator: 'CmdOrCtrl+2' },
  logbook: { label: 'Logbook', accelerator: 'CmdOrCtrl+3' },
  layers: { label: 'Layers', accelerator: 'CmdOrCtrl+L' },
  weather: { label: 'Weather', accelerator: 'CmdOrCtrl+W' },
  position: { label: 'Position', accelerator: 'CmdOrCtrl+P' },
  menu: { label: 'Menu', accelerator: 'CmdOrCtrl+M' },
  settings: { label: 'Settings', accelerator: 'CmdOrCtrl+,' },
  report: { label: 'Send a Report…' },
  charts: { label: 'Offline Charts' },
  boats: { label: 'Boats' },
};

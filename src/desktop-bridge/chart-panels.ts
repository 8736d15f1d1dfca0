/** The side panels of the chart; the View menu of the desktop application opens them, too. */
export const CHART_PANEL_IDS = [
  'menu',
  'report',
  'settings',
  'search',
  'waypoints',
  'routes',
  'layers',
  'weather',
  'position',
  'logbook',
  'charts',
  'boats',
] as const;

export type ChartPanelId = (typeof CHART_PANEL_IDS)[number];

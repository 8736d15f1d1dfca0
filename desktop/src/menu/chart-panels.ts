/** The panels of the chart that the View menu opens, in its order. */
export const CHART_PANELS = [
  { id: 'search', label: 'Search', accelerator: 'CmdOrCtrl+F' },
  { id: 'waypoints', label: 'Waypoints', accelerator: 'CmdOrCtrl+1' },
  { id: 'routes', label: 'Routes', accelerator: 'CmdOrCtrl+2' },
  { id: 'logbook', label: 'Logbook', accelerator: 'CmdOrCtrl+3' },
  { id: 'layers', label: 'Layers', accelerator: 'CmdOrCtrl+L' },
  { id: 'weather', label: 'Weather', accelerator: 'CmdOrCtrl+W' },
  { id: 'position', label: 'Position', accelerator: 'CmdOrCtrl+P' },
  { id: 'menu', label: 'Menu', accelerator: 'CmdOrCtrl+M' },
  { id: 'settings', label: 'Settings', accelerator: 'CmdOrCtrl+,' },
  { id: 'report', label: 'Send a Report…' },
  { id: 'charts', label: 'Offline Charts' },
  { id: 'boats', label: 'Boats' },
] as const;

export type ChartPanel = (typeof CHART_PANELS)[number]['id'];

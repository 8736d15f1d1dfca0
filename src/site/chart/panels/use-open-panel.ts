import { useMemo, useState } from 'react';

/** The side panels of the chart; the desktop application's View menu names the same ones. */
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

export interface OpenPanel {
  openPanel: ChartPanelId | null;
  isOpen(id: ChartPanelId): boolean;
  open(id: ChartPanelId): void;
  toggle(id: ChartPanelId): void;
  close(): void;
  /** Does nothing once another panel has taken the place of this one. */
  closeThis(id: ChartPanelId): void;
}

/** One panel at a time. */
export function useOpenPanel(initial: ChartPanelId | null = null): OpenPanel {
  const [openPanel, setOpenPanel] = useState(initial);
  return useMemo(
    () => ({
      openPanel,
      isOpen: (id) => openPanel === id,
      open: setOpenPanel,
      toggle: (id) => setOpenPanel((current) => (current === id ? null : id)),
      close: () => setOpenPanel(null),
      closeThis: (id) => setOpenPanel((current) => (current === id ? null : current)),
    }),
    [openPanel],
  );
}

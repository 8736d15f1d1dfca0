import { useSyncExternalStore } from 'react';
import { createValueStore, type ValueStore } from '../../../lib/value-store.ts';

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

/** Stays the same object, so that a panel that opens draws nothing anew but itself. */
export interface OpenPanel {
  openPanel: Pick<ValueStore<ChartPanelId | null>, 'get' | 'subscribe'>;
  open(id: ChartPanelId): void;
  toggle(id: ChartPanelId): void;
  close(): void;
  /** Does nothing once another panel has taken the place of this one. */
  closeThis(id: ChartPanelId): void;
}

/** One panel at a time. */
export function createOpenPanel(initial: ChartPanelId | null = null): OpenPanel {
  const openPanel = createValueStore(initial);
  const closeThis = (id: ChartPanelId) => {
    if (openPanel.get() === id) openPanel.set(null);
  };
  return {
    openPanel,
    open: openPanel.set,
    toggle: (id) => openPanel.set(openPanel.get() === id ? null : id),
    close: () => openPanel.set(null),
    closeThis,
  };
}

/** Whether that panel is open, or any at all. */
export const useIsOpen = ({ openPanel }: OpenPanel, id?: ChartPanelId): boolean =>
  useSyncExternalStore(openPanel.subscribe, () =>
    id ? openPanel.get() === id : openPanel.get() !== null,
  );

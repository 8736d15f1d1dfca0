import { useSyncExternalStore } from 'react';
import type { ChartPanelId } from '../../../desktop-bridge/chart-panels.ts';
import { createValueStore, type ValueStore } from '../../../lib/value-store.ts';

/** Stays the same object, so that a panel that opens draws nothing anew but itself. */
export interface OpenPanel {
  openPanel: Pick<ValueStore<ChartPanelId | null>, 'get' | 'subscribe'>;
  /** Whether there has been an open panel yet. */
  wasOpened(): boolean;
  open(id: ChartPanelId): void;
  toggle(id: ChartPanelId): void;
  close(): void;
  /** Does nothing once another panel has taken the place of this one. */
  closeThis(id: ChartPanelId): void;
}

/** Remembers which panel is open; opening one closes the other. */
export function createOpenPanel(initial: ChartPanelId | null = null): OpenPanel {
  const openPanel = createValueStore(initial);
  let wasOpened = initial !== null;
  const open = (id: ChartPanelId) => {
    wasOpened = true;
    openPanel.set(id);
  };
  const close = () => openPanel.set(null);
  const isOpen = (id: ChartPanelId) => openPanel.get() === id;
  return {
    openPanel,
    open,
    close,
    wasOpened: () => wasOpened,
    toggle: (id) => (isOpen(id) ? close() : open(id)),
    closeThis: (id) => isOpen(id) && close(),
  };
}

export const useIsOpen = ({ openPanel }: OpenPanel, id: ChartPanelId): boolean =>
  useSyncExternalStore(openPanel.subscribe, () => openPanel.get() === id);

/** True from the first panel on. */
export const useWasOpened = ({ openPanel, wasOpened }: OpenPanel): boolean =>
  useSyncExternalStore(openPanel.subscribe, wasOpened);

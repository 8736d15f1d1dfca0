import { createContext, useContext, useEffect } from 'react';

/** Those in a panel that hold it open against a click on the chart. */
export interface Holders {
  readonly size: number;
  /** Holds the panel open; returns the function that lets it close again. */
  hold(holder: symbol): () => void;
}

const HoldContext = createContext<Holders | null>(null);

export const HoldRegistry = HoldContext.Provider;

/** Keeps the panel around this component open while there is something unsaved in it. */
export function useHoldPanel(active: boolean): void {
  const holders = useContext(HoldContext);
  useEffect(() => (active ? holders?.hold(Symbol()) : undefined), [active, holders]);
}

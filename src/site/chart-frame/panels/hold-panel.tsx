import { createContext, useContext, useEffect } from 'react';
import { createValueStore, type ReadStore } from '../../../lib/value-store.ts';

/** Those in a panel that hold it open against a click on the chart. */
export interface Holders {
  readonly size: number;
  /** Holds the panel open; returns the function that lets it close again. */
  hold(holder: symbol): () => void;
}

const HoldContext = createContext<Holders | null>(null);

export const HoldRegistry = HoldContext.Provider;

const forms = createValueStore(0);

/** How many forms on the page have something unsaved in them. */
export const unsavedForms: ReadStore<number> = forms;

/** Keeps the panel around this component open while there is something unsaved in it. */
export function useHoldPanel(active: boolean): void {
  const holders = useContext(HoldContext);
  useEffect(() => (active ? holders?.hold(Symbol()) : undefined), [active, holders]);
  useEffect(() => {
    if (!active) return;
    forms.set(forms.get() + 1);
    return () => forms.set(forms.get() - 1);
  }, [active]);
}

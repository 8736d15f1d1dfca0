/*
 * Holds the state shared by the panel of offline charts and the chart: the view, the outlines to
 * draw and the last pick. Both reach it through the context, so the provider has to enclose them.
 */
import { type ReactNode, useMemo, useState } from 'react';
import { neededContext } from '../ui/needed-context.ts';
import type { OutlineDrawing } from './outlines/outline-drawing.ts';
import type { RegionPick, RegionsView } from './screen/use-region-picker.ts';

/** What the panel of offline charts and the chart tell each other. */
interface RegionsOnChart {
  view: RegionsView;
  setView(view: RegionsView): void;
  drawings: readonly OutlineDrawing[];
  setDrawings(drawings: readonly OutlineDrawing[]): void;
  lastPick: RegionPick | null;
  pick(region: string): void;
  /** To be called when the panel closes. */
  reset(): void;
}

export const [RegionsContext, useRegionsOnChart] = neededContext<RegionsOnChart>(
  'Only parts of the chart screen can ask for it',
);

/**
 * One constant array, so that resetting what is already empty doesn't change the state.
 */
const NO_DRAWINGS: readonly OutlineDrawing[] = [];

export function RegionsOnChartProvider({ children }: { children: ReactNode }) {
  const [view, setView] = useState<RegionsView>('list');
  const [drawings, setDrawings] = useState(NO_DRAWINGS);
  const [lastPick, setLastPick] = useState<RegionPick | null>(null);
  // Made once, so the functions keep their identity and effects that depend on them don't run
  // again.
  const [actions] = useState(() => ({
    setView,
    setDrawings,
    // The nonce makes a repeated pick a new one: bay twice gives nonce 1, then 2. After a reset it
    // starts again at 1.
    pick: (region: string) =>
      setLastPick((before) => ({ region, nonce: (before?.nonce ?? 0) + 1 })),
    reset() {
      setView('list');
      setDrawings(NO_DRAWINGS);
      setLastPick(null);
    },
  }));
  const value = useMemo(
    () => ({ view, drawings, lastPick, ...actions }),
    [view, drawings, lastPick, actions],
  );
  return <RegionsContext value={value}>{children}</RegionsContext>;
}

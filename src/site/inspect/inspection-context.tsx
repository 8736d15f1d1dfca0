import { type ReactNode, useMemo, useState } from 'react';
import type { ScreenPoint } from '../../lib/map/screen-view.ts';
import { neededContext } from '../ui/needed-context.ts';
import type { InspectReport } from './inspect-report.ts';

/** What the card tells of, and the point of the map that was pressed. */
export interface Inspected {
  report: InspectReport;
  at: ScreenPoint;
}

export interface InspectionState {
  /** Null while the card is closed. */
  shown: Inspected | null;
  show(inspected: Inspected | null): void;
}

export const [InspectionContext, useInspectionState] = neededContext<InspectionState>(
  'Only the chart screen can be asked what is there',
);

/** Knows what the user has asked about; reading the chart comes with those who ask. */
export function InspectionProvider({ children }: { children: ReactNode }) {
  const [shown, show] = useState<Inspected | null>(null);
  const state = useMemo(() => ({ shown, show }), [shown]);
  return <InspectionContext value={state}>{children}</InspectionContext>;
}

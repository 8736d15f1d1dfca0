import { createContext, type ReactNode, useContext, useMemo, useState } from 'react';
import type { ScreenPoint } from '../../lib/map/screen-view.ts';
import { useChartScreen } from '../chart/screen/chart-screen.ts';
import type { DistanceUnits } from '../units.ts';
import { readChart } from './chart-reading.ts';
import { buildInspectReport, EMPTY_REPORT, type InspectReport } from './inspect-report.ts';

export interface Inspection {
  /** What the card tells of; null while there is none. */
  shown: { report: InspectReport; at: ScreenPoint } | null;
  /** As the chart's depths are written. */
  units: DistanceUnits;
  /** Null while there is no chart to read. */
  read(at: ScreenPoint): InspectReport | null;
  inspect(at: ScreenPoint): void;
  close(): void;
}

const InspectionContext = createContext<Inspection | null>(null);

export function useInspection(): Inspection {
  const inspection = useContext(InspectionContext);
  if (!inspection) throw new Error('Only the chart screen can be asked what is there');
  return inspection;
}

/** Answers what is charted at a point of the chart screen. */
export function InspectionProvider({ children }: { children: ReactNode }) {
  const { map, region, canvas } = useChartScreen();
  const [shown, setShown] = useState<Inspection['shown']>(null);
  const units = canvas?.depthUnits === 'feet' ? 'imperial' : 'metric';
  const inspection = useMemo<Inspection>(() => {
    const read = (at: ScreenPoint) => map && buildInspectReport(readChart(map, region, at), region);
    return {
      ...{ shown, units, read },
      inspect: (at) => setShown({ report: read(at) ?? EMPTY_REPORT, at }),
      close: () => setShown(null),
    };
  }, [map, region, shown, units]);
  return <InspectionContext value={inspection}>{children}</InspectionContext>;
}

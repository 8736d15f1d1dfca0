import { useMemo } from 'react';
import type { ScreenPoint } from '../../lib/map/screen-view.ts';
import type { DistanceUnits } from '../../lib/units.ts';
import { useChartPicture, useChartScreen } from '../chart-frame/chart-screen.ts';
import { readChart } from './chart-reading.ts';
import { buildInspectReport, EMPTY_REPORT, type InspectReport } from './inspect-report.ts';
import { useInspectionState } from './inspection-context.tsx';

export interface Inspection {
  /** As the chart's depths are written. */
  units: DistanceUnits;
  /** Null while there is no chart to read, and for what is no place. Points are those of the map. */
  decodeAt(at: ScreenPoint): InspectReport | null;
  /** Opens the card. */
  inspectAt(at: ScreenPoint): void;
}

/** Answers what is charted at a point of the chart screen. */
export function useChartInspect(): Inspection {
  const { map, region } = useChartScreen();
  const { canvas } = useChartPicture();
  const { show } = useInspectionState();
  const units = canvas?.depthUnits === 'feet' ? 'imperial' : 'metric';
  return useMemo(() => {
    const decodeAt = (at: ScreenPoint) => {
      const reading = map && readChart(map, region, at);
      return reading && buildInspectReport(reading, region);
    };
    return {
      units,
      decodeAt,
      inspectAt: (at) => show({ report: decodeAt(at) ?? EMPTY_REPORT, at }),
    };
  }, [map, region, units, show]);
}

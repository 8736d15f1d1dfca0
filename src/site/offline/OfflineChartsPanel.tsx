/*
 * Joins the list of offline regions to the state shared with the chart: the panel hands over its
 * view and outlines, receives the last pick made there, and can move the camera.
 */
import { useEffect } from 'react';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { useRegionsOnChart } from './regions-on-chart.tsx';
import { OfflineRegions } from './screen/OfflineRegions.tsx';
import { pageOfflineEndpoints } from './service/endpoints.ts';

const WIDEST_ZOOM = 10;

/** What fills the panel of offline charts while it is open. */
export function OfflineChartsPanel() {
  const { userId, camera } = useChartScreen();
  const { view, setView, setDrawings, lastPick, reset } = useRegionsOnChart();
  // `reset` runs only as the effect's cleanup, so opening the panel clears nothing and closing it
  // does.
  useEffect(() => reset, [reset]);
  return (
    <OfflineRegions
      userId={userId}
      endpoints={pageOfflineEndpoints}
      view={view}
      onViewChange={setView}
      onOutlines={setDrawings}
      onShowOnChart={([west, south, east, north]) =>
        camera.fitBounds([west, south, east, north], WIDEST_ZOOM)
      }
      lastPick={lastPick}
    />
  );
}

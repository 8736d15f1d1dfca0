import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { useIsOpen } from '../chart-frame/panels/use-open-panel.ts';
import { OfflineOutlineLayer } from './outlines/OfflineOutlineLayer.tsx';
import { useRegionsOnChart } from './regions-on-chart.tsx';

/** The regions on the chart, while their panel is open beside it. */
export function RegionOutlines() {
  const { map, panels } = useChartScreen();
  const { view, drawings, pick } = useRegionsOnChart();
  const isShown = useIsOpen(panels, 'charts') && view === 'map';
  return (
    isShown && <OfflineOutlineLayer map={map} drawings={drawings} pickMap={map} onPick={pick} />
  );
}

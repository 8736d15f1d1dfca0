import { useAis } from '../ais/ais-context.tsx';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { useChartInspect } from '../inspect/use-chart-inspect.ts';
import { useRecordedTrail } from '../logbook/logbook-context.tsx';
import { PassageTrackLayer } from '../logbook/PassageTrackLayer.tsx';
import { MarinaMarkersLayer } from '../marinas/MarinaMarkersLayer.tsx';
import { MeasureLayer } from '../measure/MeasureLayer.tsx';
import { CourseLine } from '../navigation/CourseLine.tsx';
import { RegionOutlines } from '../offline/RegionOutlines.tsx';
import { OwnShip } from '../own-ship/OwnShip.tsx';
import { RouteLines } from '../routes/RouteLines.tsx';
import { SavedMarksLayer } from '../routes/SavedMarksLayer.tsx';
import { loadedQuietly } from '../ui/loaded-later.tsx';

// Only the desktop application hears other vessels.
const AisTargetsLayer = loadedQuietly(() =>
  import('../ais/vessels/AisTargetsLayer.tsx').then((module) => module.AisTargetsLayer),
);

/** What is drawn over the chart, each feature by its own component. */
export function MapLayers() {
  const { lookout } = useAis();
  const { isIdle } = useChartScreen();
  return (
    <>
      {isIdle && <PressableMarinas />}
      <RouteLines />
      <SavedMarksLayer />
      {lookout && <AisTargetsLayer />}
      <CourseLine />
      <PassageTrackLayer />
      <OwnShip trail={useRecordedTrail()} />
      <RegionOutlines />
      <MeasureLayer />
    </>
  );
}

/** Apart from the other layers, since what inspection reads changes with every move of the chart. */
function PressableMarinas() {
  const { inspectAt } = useChartInspect();
  return <MarinaMarkersLayer onPress={inspectAt} />;
}

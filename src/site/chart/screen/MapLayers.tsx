import { useAis } from '../../ais/ais-context.tsx';
import { CourseLine } from '../../boat/navigation/CourseLine.tsx';
import { OwnShip } from '../../boat/own-ship/OwnShip.tsx';
import { useInspection } from '../../inspect/use-inspection.ts';
import { useRecordedTrail } from '../../logbook/logbook-context.tsx';
import { PassageTrack } from '../../logbook/PassageTrack.tsx';
import { MarinaMarkers } from '../../marinas/MarinaMarkers.tsx';
import { MeasureLayer } from '../../measure/MeasureLayer.tsx';
import { RegionOutlines } from '../../offline/RegionOutlines.tsx';
import { SavedItemsLayer } from '../../routes/SavedItemsLayer.tsx';
import { loadedQuietly } from '../../ui/loaded-later.tsx';
import { useChartScreen } from '../frame/chart-screen.ts';

// Only the desktop application hears other vessels.
const AisMarks = loadedQuietly(() =>
  import('../../ais/vessels/AisMarks.tsx').then((module) => module.AisMarks),
);

/** What is drawn over the chart, each feature by its own component. */
export function MapLayers() {
  const { lookout } = useAis();
  const { isIdle } = useChartScreen();
  return (
    <>
      {isIdle && <PressableMarinas />}
      <SavedItemsLayer />
      {lookout && <AisMarks />}
      <CourseLine />
      <PassageTrack />
      <OwnShip trail={useRecordedTrail()} />
      <RegionOutlines />
      <MeasureLayer />
    </>
  );
}

/** Apart from the other layers, since what inspection reads changes with every move of the chart. */
function PressableMarinas() {
  const { inspect } = useInspection();
  return <MarinaMarkers onPress={inspect} />;
}

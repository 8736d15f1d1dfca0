import { useAis } from '../../ais/ais-context.tsx';
import { CourseLine } from '../../boat/navigation/CourseLine.tsx';
import { MobPin } from '../../boat/overboard/MobPin.tsx';
import { OwnShip } from '../../boat/own-ship/OwnShip.tsx';
import { useRecordedTrail } from '../../logbook/logbook-context.tsx';
import { PassageTrack } from '../../logbook/PassageTrack.tsx';
import { MeasureOverlay } from '../../measure/MeasureOverlay.tsx';
import { SavedItemsLayer } from '../../routes/SavedItemsLayer.tsx';
import { loadedQuietly } from '../panels/loaded-later.tsx';
import { useChartScreen } from './chart-screen.ts';

const AisMarks = loadedQuietly(() =>
  import('../../ais/marks/AisMarks.tsx').then((module) => module.AisMarks),
);

const MarinaMarkers = loadedQuietly(() =>
  import('../../marinas/MarinaMarkers.tsx').then((module) => module.MarinaMarkers),
);

/** What is drawn over the chart, each feature by its own component. */
export function MapLayers() {
  const { lookout } = useAis();
  const { isIdle } = useChartScreen();
  return (
    <>
      {isIdle && <MarinaMarkers />}
      <SavedItemsLayer />
      {lookout && <AisMarks />}
      <CourseLine />
      <PassageTrack />
      <OwnShip trail={useRecordedTrail()} />
      <MeasureOverlay />
      <MobPin />
    </>
  );
}

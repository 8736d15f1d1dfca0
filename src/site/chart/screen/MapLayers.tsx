import { AisMarks } from '../../ais/marks/AisMarks.tsx';
import { CourseLine } from '../../boat/navigation/CourseLine.tsx';
import { MobPin } from '../../boat/overboard/MobPin.tsx';
import { OwnShip } from '../../boat/own-ship/OwnShip.tsx';
import { MarinaMarkers } from '../../marinas/MarinaMarkers.tsx';
import { MeasureOverlay } from '../../measure/MeasureOverlay.tsx';

/** What is drawn over the chart, each feature by its own component. */
export function MapLayers() {
  return (
    <>
      <MarinaMarkers />
      <AisMarks />
      <CourseLine />
      <OwnShip />
      <MeasureOverlay />
      <MobPin />
    </>
  );
}

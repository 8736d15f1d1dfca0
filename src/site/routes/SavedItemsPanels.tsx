import { useCallback, useMemo } from 'react';
import { stopKindOf } from '../boat/navigation/leg.ts';
import { useLeg, useNavigator } from '../boat/navigation/use-navigator.ts';
import { lastKnownFix } from '../boat/position/position-reading.ts';
import { usePositionReading } from '../boat/position/use-boat-position.ts';
import { useChartPicture, useChartScreen } from '../chart/frame/chart-screen.ts';
import { useIsOpen } from '../chart/frame/panels/use-open-panel.ts';
import type { WaypointsPanelProps } from '../marks/WaypointsPanel.tsx';
import { WaypointWorkspace } from '../marks/WaypointWorkspace.tsx';
import { RoutesWorkspace } from './RoutesWorkspace.tsx';
import { marksBounds } from './route-plans.ts';
import { useSavedItems } from './saved-items.tsx';

const CLOSE_UP_ZOOM = 14;

/** What the panel of marks holds. */
export function MarksPanel() {
  const { camera, panels } = useChartScreen();
  const { center } = useChartPicture();
  const { marks, selection, visibility, setVisibility, toggleShown, follow } = useSavedItems();
  const navigator = useNavigator();
  const leg = useLeg();
  const reading = usePositionReading();
  const { changes } = marks;
  const { pick } = selection;
  const actions = useMemo<WaypointsPanelProps['actions']>(
    () => ({
      ...{ changes, pick },
      toggleShown: (id) => toggleShown(id, 'mark'),
      showOnChart: (point) => camera.flyTo(point, CLOSE_UP_ZOOM),
      navigateTo: (mark) => navigator.goToMark(mark),
      stopNavigating: () => navigator.stop(),
    }),
    [changes, pick, toggleShown, camera, navigator],
  );
  const markId = leg?.markId ?? null;
  return (
    <WaypointWorkspace
      isOpen={useIsOpen(panels, 'waypoints')}
      saved={marks}
      selection={selection}
      visibility={visibility}
      onVisibilityChange={setVisibility}
      centre={center}
      boat={lastKnownFix(reading)}
      isLocating={reading.running}
      steeredFor={
        markId === null ? null : { markId, stopKind: stopKindOf(leg, follow.follower !== null) }
      }
      actions={actions}
    />
  );
}

/** What the panel of routes holds. */
export function RoutesPanel() {
  const { camera, panels } = useChartScreen();
  const { routes, planned, marks, building, follow, gpx, visibility, toggleShown } =
    useSavedItems();
  const { openRoute } = building;
  const open = useCallback(
    (id: string) => {
      openRoute(id);
      const plan = planned.find(({ route }) => route.id === id)?.plan;
      const bounds = plan && marksBounds(plan.marks);
      if (bounds) camera.fitBounds(bounds, CLOSE_UP_ZOOM);
    },
    [openRoute, planned, camera],
  );
  const toggleRoute = useCallback((id: string) => toggleShown(id, 'route'), [toggleShown]);
  return (
    <RoutesWorkspace
      isOpen={useIsOpen(panels, 'routes')}
      {...{ routes, planned, building, follow, gpx, visibility }}
      marks={marks.waypoints}
      onToggleShown={toggleRoute}
      onOpen={open}
      onShowOnChart={(point) => camera.flyTo(point, CLOSE_UP_ZOOM)}
    />
  );
}

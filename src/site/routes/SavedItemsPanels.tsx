import { useCallback, useMemo } from 'react';
import { useChartPicture, useChartScreen } from '../chart-frame/chart-screen.ts';
import { useIsOpen } from '../chart-frame/panels/use-open-panel.ts';
import { useSavedMarks, useSelectedMarks, useShownItems } from '../marks/marks-contexts.ts';
import type { WaypointsPanelProps } from '../marks/WaypointsPanel.tsx';
import { WaypointWorkspace } from '../marks/WaypointWorkspace.tsx';
import { stopKindOf } from '../navigation/leg.ts';
import { useLeg, useNavigator, useRouteFollower } from '../navigation/use-navigator.ts';
import { lastKnownFix } from '../position/position-reading.ts';
import { usePositionReading } from '../position/use-boat-position.ts';
import { RoutesWorkspace } from './RoutesWorkspace.tsx';
import { marksBounds } from './route-plans.ts';
import { useBuiltRoute, useGpx, useSavedRoutes } from './routes-contexts.ts';

const CLOSE_UP_ZOOM = 14;

/** What the panel of marks holds. */
export function MarksPanel() {
  const { camera, panels } = useChartScreen();
  const { center } = useChartPicture();
  const marks = useSavedMarks();
  const selection = useSelectedMarks();
  const { visibility, setVisibility, toggle } = useShownItems();
  const isOnRoute = useRouteFollower() !== null;
  const navigator = useNavigator();
  const leg = useLeg();
  const reading = usePositionReading();
  const { changes } = marks;
  const { pick } = selection;
  const actions = useMemo<WaypointsPanelProps['actions']>(
    () => ({
      changes,
      pick,
      toggleShown: (id) => toggle(id, 'mark'),
      showOnChart: (point) => camera.flyTo(point, CLOSE_UP_ZOOM),
      navigateTo: (mark) => navigator.goToMark(mark),
      stopNavigating: () => navigator.stop(),
    }),
    [changes, pick, toggle, camera, navigator],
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
      steeredFor={markId === null ? null : { markId, stopKind: stopKindOf(leg, isOnRoute) }}
      actions={actions}
    />
  );
}

/** What the panel of routes holds. */
export function RoutesPanel() {
  const { camera, panels } = useChartScreen();
  const routes = useSavedRoutes();
  const building = useBuiltRoute();
  const { visibility, toggle } = useShownItems();
  const { planned } = routes;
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
  const toggleRoute = useCallback((id: string) => toggle(id, 'route'), [toggle]);
  return (
    <RoutesWorkspace
      isOpen={useIsOpen(panels, 'routes')}
      routes={routes}
      building={building}
      visibility={visibility}
      marks={useSavedMarks().waypoints}
      gpx={useGpx()}
      onToggleShown={toggleRoute}
      onOpen={open}
      onShowOnChart={(point) => camera.flyTo(point, CLOSE_UP_ZOOM)}
    />
  );
}

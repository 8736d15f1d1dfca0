import { useCallback, useMemo } from 'react';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { useIsOpen } from '../chart-frame/panels/use-open-panel.ts';
import type { WaypointsPanelProps } from '../marks/WaypointsPanel.tsx';
import { WaypointWorkspace } from '../marks/WaypointWorkspace.tsx';
import { stopKindOf } from '../navigation/leg.ts';
import { useLeg, useNavigator, useRouteFollower } from '../navigation/use-navigator.ts';
import { lastKnownFix } from '../position/position-reading.ts';
import { usePositionReading } from '../position/use-boat-position.ts';
import { RoutesWorkspace } from './RoutesWorkspace.tsx';
import { marksBounds } from './route-plans.ts';
import { useSavedItems } from './saved-items-context.tsx';

const CLOSE_UP_ZOOM = 14;

/** What the panel of marks holds. */
export function MarksPanel() {
  const { camera, panels } = useChartScreen();
  const { marks, markChanges: changes, selection, shown } = useSavedItems();
  const isOnRoute = useRouteFollower() !== null;
  const navigator = useNavigator();
  const leg = useLeg();
  const reading = usePositionReading();
  const actions = useMemo<WaypointsPanelProps['actions']>(
    () => ({
      changes,
      pick: selection.pick,
      toggleShown: (id) => shown.toggle(id, 'mark'),
      showOnChart: (point) => camera.flyTo(point, CLOSE_UP_ZOOM),
      navigateTo: (mark) => navigator.goToMark(mark),
      stopNavigating: () => navigator.stop(),
    }),
    [changes, selection, shown, camera, navigator],
  );
  const markId = leg?.markId ?? null;
  return (
    <WaypointWorkspace
      isOpen={useIsOpen(panels, 'waypoints')}
      marks={marks}
      selection={selection}
      shown={shown}
      centre={camera.middle}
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
  const items = useSavedItems();
  const open = useCallback(
    (id: string) => {
      items.building.openRoute(id);
      const plan = items.planned.get().find(({ route }) => route.id === id)?.plan;
      const bounds = plan && marksBounds(plan.marks);
      if (bounds) camera.fitBounds(bounds, CLOSE_UP_ZOOM);
    },
    [items, camera],
  );
  return (
    <RoutesWorkspace
      isOpen={useIsOpen(panels, 'routes')}
      onOpen={open}
      onShowOnChart={(point) => camera.flyTo(point, CLOSE_UP_ZOOM)}
    />
  );
}

/*
 * Holds the user's marks and routes for the chart screen and hands each part to the components
 * below through a context of its own. The open panels and what the chart draws decide whether
 * records are read and synced. Records then flow from `saved` through the marks and routes hooks
 * into `planRoutes`, and the planned routes feed the route that is being built. Each later hook
 * takes results of earlier ones, so the order of the calls follows the data.
 */
import { type ReactNode, useCallback, useMemo, useState } from 'react';
import { formatDegreesMinutes } from '../../lib/degrees.ts';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { useReportActivity, useReportToMenu } from '../chart-frame/feature-reports.ts';
import { useIsOpen } from '../chart-frame/panels/use-open-panel.ts';
import type { DroppedMark } from '../marks/DropCard.tsx';
import {
  type MarkDrop,
  MarkDropProvider,
  MarkSelectionProvider,
  SavedMarksProvider,
  ShownItemsProvider,
} from '../marks/marks-contexts.ts';
import { useChartVisibility } from '../marks/use-chart-visibility.ts';
import { useMarkSelection } from '../marks/use-mark-selection.ts';
import { useWaypoints } from '../marks/use-waypoints.ts';
import { planRoutes } from './route-plans.ts';
import { GpxFilesProvider, RouteBuildingProvider, SavedRoutesProvider } from './routes-contexts.ts';
import type { SavedRecords } from './saved-records.ts';
import { useGpxFiles } from './use-gpx-files.ts';
import { useRouteBuilding } from './use-route-building.ts';
import { useRoutes } from './use-routes.ts';

/** The user's marks and routes, and what the chart screen is doing with them. */
export function SavedItemsProvider({
  saved,
  children,
}: {
  saved: SavedRecords;
  children: ReactNode;
}) {
  const { userId, panels, isIdle } = useChartScreen();
  const showsMarks = useIsOpen(panels, 'waypoints');
  const showsRoutes = useIsOpen(panels, 'routes');
  const showsMenu = useIsOpen(panels, 'menu');
  // With the menu open alone and `isIdle` false, this is false. Then `draws` answers false for
  // both kinds, and records are read because `showsMenu` asks for them.
  const isWorking = isIdle || showsMarks || showsRoutes;
  const shown = useChartVisibility(isWorking);
  const { visibility, forget } = shown;
  const draws = (kind: 'mark' | 'route') => isWorking && visibility.showsAnything(kind);
  // Marks are read wherever routes are, because a route is planned from both lists: if the chart
  // draws routes but no marks, `records` is still true here. The open routes panel syncs marks
  // too, while the open marks panel leaves routes unsynced.
  const marks = useWaypoints(userId, saved.marks, {
    records: showsMarks || showsRoutes || showsMenu || draws('mark') || draws('route'),
    sync: showsMarks || showsRoutes,
    onRemoved: useCallback((ids) => forget(ids, 'mark'), [forget]),
  });
  const routes = useRoutes(userId, saved.routes, {
    records: showsRoutes || showsMenu || draws('route'),
    sync: showsRoutes,
  });
  useReportActivity('marks', marks.recordsActivity);
  useReportActivity('sync', marks.syncActivity);
  useReportToMenu('marks', marks);
  useReportToMenu('routes', routes);

  const { waypoints, changes } = marks;
  const drop = useMarkDropping(changes.create);
  const selection = useMarkSelection({
    marks: waypoints,
    removeAll: changes.removeAll,
    moveMark: changes.move,
    dropMark: drop.dropMark,
  });
  // Depends on the two lists and not on `routes` as a whole, so a new sync state alone does not
  // plan the routes again.
  const planned = useMemo(() => planRoutes(routes.routes, waypoints), [routes.routes, waypoints]);
  const savedRoutes = useMemo(() => ({ ...routes, planned }), [routes, planned]);
  const building = useRouteBuilding(planned, waypoints, routes.changes);
  // `useGpxFiles` subscribes to incoming files in effects that depend on this callback. A new
  // function at each render would end and renew those subscriptions.
  const gpx = useGpxFiles(
    userId,
    useCallback(() => panels.open('routes'), [panels]),
  );
  return (
    <SavedMarksProvider value={marks}>
      <ShownItemsProvider value={shown}>
        <MarkSelectionProvider value={selection}>
          <MarkDropProvider value={drop}>
            <SavedRoutesProvider value={savedRoutes}>
              <RouteBuildingProvider value={building}>
                <GpxFilesProvider value={gpx}>{children}</GpxFilesProvider>
              </RouteBuildingProvider>
            </SavedRoutesProvider>
          </MarkDropProvider>
        </MarkSelectionProvider>
      </ShownItemsProvider>
    </SavedMarksProvider>
  );
}

/**
 * Creates a mark named after its own position and remembers it as `dropped` until it is dismissed
 * or another one takes its place.
 */
function useMarkDropping(
  create: (mark: { name: string; lat: number; lon: number }) => ReturnType<MarkDrop['dropMark']>,
): MarkDrop {
  const [dropped, setDropped] = useState<DroppedMark | null>(null);
  const dropMark = useCallback(
    async (lat: number, lon: number) => {
      const name = formatDegreesMinutes(lat, lon);
      const answer = await create({ name, lat, lon });
      // A refused mark leaves the earlier `dropped` as it was; the caller learns of the refusal
      // from the returned answer.
      if (answer.ok) setDropped({ id: answer.id, name });
      return answer;
    },
    [create],
  );
  return useMemo(
    () => ({ dropped, dismiss: () => setDropped(null), dropMark }),
    [dropped, dropMark],
  );
}

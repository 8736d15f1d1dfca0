import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react';
import { useNavigator, useOfferPlaces } from '../boat/navigation/use-navigator.ts';
import { useReportActivity, useReportToMenu } from '../chart/frame/boards.ts';
import { useChartScreen } from '../chart/frame/chart-screen.ts';
import { useIsOpen } from '../chart/frame/panels/use-open-panel.ts';
import { formatDegreesMinutes } from '../degrees.ts';
import type { ChartVisibility } from '../marks/chart-visibility.ts';
import type { DroppedMark } from '../marks/DropCard.tsx';
import { useChartVisibility } from '../marks/use-chart-visibility.ts';
import { type MarkSelectionController, useMarkSelection } from '../marks/use-mark-selection.ts';
import { useWaypoints, type Waypoints } from '../marks/use-waypoints.ts';
import type { ChangeAnswer } from '../sync/change-answer.ts';
import { type PlannedRoute, planRoutes } from './route-plans.ts';
import { type RouteFollow, useFollowRoute } from './use-follow-route.ts';
import { type GpxFiles, useGpxFiles } from './use-gpx-files.ts';
import { type RouteBuilding, useRouteBuilding } from './use-route-building.ts';
import { type Routes, useRoutes } from './use-routes.ts';

/** The user's marks and routes, and what the chart screen is doing with them. */
export interface SavedItems {
  marks: Waypoints;
  routes: Routes;
  planned: readonly PlannedRoute[];
  visibility: ChartVisibility;
  setVisibility(visibility: ChartVisibility): void;
  toggleShown(id: string, kind: 'mark' | 'route'): void;
  selection: MarkSelectionController;
  building: RouteBuilding;
  follow: RouteFollow;
  gpx: GpxFiles;
}

/** Apart from the rest, which changes with every letter of a search. */
export interface MarkDrop {
  /** The mark that was just dropped, while its card is open. */
  dropped: DroppedMark | null;
  dismiss(): void;
  /** Saves the place under the name of its position, and opens the card for it. */
  dropMark(lat: number, lon: number): Promise<ChangeAnswer>;
}

const SavedItemsContext = createContext<SavedItems | null>(null);

export function useSavedItems(): SavedItems {
  const items = useContext(SavedItemsContext);
  if (!items) throw new Error('Only the chart screen has saved marks and routes');
  return items;
}

const MarkDropContext = createContext<MarkDrop | null>(null);

export function useMarkDrop(): MarkDrop {
  const drop = useContext(MarkDropContext);
  if (!drop) throw new Error('Only the chart screen drops marks');
  return drop;
}

/** Reads marks and routes once something on the screen needs them. */
export function SavedItemsProvider({ children }: { children: ReactNode }) {
  const { userId, panels, isIdle } = useChartScreen();
  const { wantsRecords } = useNavigator();
  const isSteering = useSyncExternalStore(wantsRecords.subscribe, wantsRecords.get);
  const showsMarks = useIsOpen(panels, 'waypoints');
  const showsRoutes = useIsOpen(panels, 'routes');
  const isWorking = isIdle || showsMarks || showsRoutes;
  const shown = useChartVisibility(isWorking);
  const { visibility, setVisibility, toggle: toggleShown, forget } = shown;
  const wants = (kind: 'mark' | 'route') =>
    isWorking && (isSteering || visibility.showsAnything(kind));
  const showsMenu = useIsOpen(panels, 'menu');
  const marks = useWaypoints(userId, {
    records: showsMarks || showsRoutes || showsMenu || wants('mark') || wants('route'),
    sync: showsMarks || showsRoutes,
  });
  const routes = useRoutes(userId, {
    records: showsRoutes || showsMenu || wants('route'),
    sync: showsRoutes,
  });
  const { waypoints } = marks;

  const { create, remove, move: moveMark } = marks.changes;
  const removeMark = useCallback(
    async (id: string) => {
      const answer = await remove(id);
      if (answer.ok) forget(id, 'mark');
      return answer;
    },
    [remove, forget],
  );
  const changes = useMemo(
    () => ({ ...marks.changes, remove: removeMark }),
    [marks.changes, removeMark],
  );
  const [dropped, setDropped] = useState<DroppedMark | null>(null);
  const dropMark = useCallback(
    async (lat: number, lon: number) => {
      const name = formatDegreesMinutes(lat, lon);
      const answer = await create({ name, lat, lon });
      if (answer.ok) setDropped({ id: answer.id, name });
      return answer;
    },
    [create],
  );
  const drop = useMemo<MarkDrop>(
    () => ({ dropped, dismiss: () => setDropped(null), dropMark }),
    [dropped, dropMark],
  );
  const selection = useMarkSelection({
    ...{ marks: waypoints, remove: removeMark, moveMark },
    dropMark,
  });

  const planned = useMemo(() => planRoutes(routes.routes, waypoints), [routes.routes, waypoints]);
  const building = useRouteBuilding(planned, waypoints, routes.changes);
  const follow = useFollowRoute({ routes: routes.routes, marks: waypoints });
  const gpx = useGpxFiles(userId);
  useOfferPlaces('marks', marks.recordsActivity === 'loaded' ? waypoints : null);
  useOfferPlaces('routes', routes.loaded ? routes.routes : null);
  useReportActivity('marks', marks.recordsActivity);
  useReportActivity('sync', marks.syncActivity);
  useReportToMenu('marks', marks);
  useReportToMenu('routes', routes);

  const items = useMemo<SavedItems>(
    () => ({
      marks: { ...marks, changes },
      ...{ routes, planned, visibility, setVisibility, toggleShown, selection },
      ...{ building, follow, gpx },
    }),
    [
      marks,
      changes,
      routes,
      planned,
      visibility,
      setVisibility,
      toggleShown,
      selection,
      building,
      follow,
      gpx,
    ],
  );
  return (
    <MarkDropContext value={drop}>
      <SavedItemsContext value={items}>{children}</SavedItemsContext>
    </MarkDropContext>
  );
}

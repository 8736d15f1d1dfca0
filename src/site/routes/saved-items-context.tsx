import { type ReactNode, useEffect, useMemo } from 'react';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { useReportActivity, useReportToMenu } from '../chart-frame/feature-reports.ts';
import { useIsOpen } from '../chart-frame/panels/use-open-panel.ts';
import { neededContext } from '../ui/needed-context.ts';
import { useStoreValue } from '../ui/use-store-value.ts';
import type { SavedItems } from './saved-items.ts';

/** The user's marks and routes, and all that can be done with them. */
export const [SavedItemsContext, useSavedItems] = neededContext<SavedItems>(
  'Only the chart screen has saved marks and routes',
);

export const useWaypoints = () => useStoreValue(useSavedItems().marks);
export const useRoutes = () => useStoreValue(useSavedItems().routes);
export const useMarkSelection = () => useStoreValue(useSavedItems().selection);
/** What of the user's own things the chart draws. */
export const useChartVisibility = () => useStoreValue(useSavedItems().shown);

/** Keeps marks and routes up to date for as long as the chart screen is there. */
export function SavedItemsProvider({
  items,
  children,
}: {
  items: SavedItems;
  children: ReactNode;
}) {
  const { panels, isIdle } = useChartScreen();
  const showsMarks = useIsOpen(panels, 'waypoints');
  const showsRoutes = useIsOpen(panels, 'routes');
  const showsMenu = useIsOpen(panels, 'menu');
  const isShared = isIdle || showsMarks || showsRoutes;
  useEffect(() => items.start(), [items]);
  useEffect(() => {
    if (showsMenu) items.want();
    if (isShared) items.share();
  }, [items, showsMenu, isShared]);
  useEffect(() => {
    if (showsMarks || showsRoutes) items.look();
  }, [items, showsMarks, showsRoutes]);

  const { records: waypoints, activity, syncActivity } = useStoreValue(items.marks);
  const { records: routes, activity: routesActivity } = useStoreValue(items.routes);
  useReportActivity('marks', activity);
  // Nobody waits for what syncs behind a closed panel.
  useReportActivity('sync', showsMarks || showsRoutes ? syncActivity : null);
  useReportToMenu(
    'marks',
    useMemo(() => ({ syncActivity, waypoints }), [syncActivity, waypoints]),
  );
  useReportToMenu(
    'routes',
    useMemo(() => ({ loaded: routesActivity === 'loaded', routes }), [routesActivity, routes]),
  );
  return <SavedItemsContext value={items}>{children}</SavedItemsContext>;
}

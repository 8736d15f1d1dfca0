import { useEffect, useMemo, useState } from 'react';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { useIsOpen } from '../chart-frame/panels/use-open-panel.ts';
import { useDisplay } from '../display/display-context.ts';
import { WAYPOINT_COLOUR } from '../map/overlays/pin-painter.ts';
import { ROUTE_LINES, routeLineFeature } from '../map/overlays/route-lines.ts';
import { useOverlay } from '../map/overlays/use-overlay.ts';
import { useRouteFollower } from '../navigation/use-navigator.ts';
import { tokenColour } from '../ui/token-colour.ts';
import { useStoreValue } from '../ui/use-store-value.ts';
import { useChartVisibility, useSavedItems } from './saved-items-context.tsx';

/**
 * The user's routes on the chart: those whose eye is open, the one that the panel shows, and the one that
 * the boat follows.
 */
export function RouteLines(): null {
  const { map, panels } = useChartScreen();
  const items = useSavedItems();
  const planned = useStoreValue(items.planned);
  const visibility = useChartVisibility();
  const { open } = useStoreValue(items.building);
  const openId = useIsOpen(panels, 'routes') ? open?.route.id : undefined;
  const followedId = useRouteFollower()?.routeId;
  const { look } = useDisplay();
  const [colour, setColour] = useState('');
  // The page has its new colours before any effect runs.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another look has other colours
  useEffect(() => {
    if (map) setColour(tokenColour(WAYPOINT_COLOUR, map.getContainer()));
  }, [map, look]);
  const lines = useMemo(
    () =>
      (colour ? planned : [])
        .filter(
          ({ route: { id } }) =>
            id === openId || id === followedId || visibility.isVisible(id, 'route'),
        )
        .flatMap(({ plan }) => routeLineFeature(plan.marks, colour) ?? []),
    [planned, visibility, openId, followedId, colour],
  );
  useOverlay(map, ROUTE_LINES, lines);
  return null;
}

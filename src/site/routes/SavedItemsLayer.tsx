import { useEffect, useMemo, useState } from 'react';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { useIsOpen } from '../chart-frame/panels/use-open-panel.ts';
import { useDisplay } from '../display/display-context.ts';
import { MarkLayer } from '../map/overlays/MarkLayer.tsx';
import { WAYPOINT_COLOUR } from '../map/overlays/pin-painter.ts';
import { ROUTE_LINES, routeLineFeature } from '../map/overlays/route-lines.ts';
import { useOverlay } from '../map/overlays/use-overlay.ts';
import { marksShownOnChart } from '../marks/chart-visibility.ts';
import { modifiersOf } from '../marks/mark-selection.ts';
import { useSavedMarks, useSelectedMarks, useShownItems } from '../marks/marks-contexts.ts';
import { useLeg } from '../navigation/use-navigator.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { tokenColour } from '../ui/token-colour.ts';
import { useBuiltRoute, useSavedRoutes } from './routes-contexts.ts';

/** The user's marks and routes on the chart. */
export function SavedItemsLayer() {
  const { map, panels } = useChartScreen();
  const { waypoints } = useSavedMarks();
  const { visibility } = useShownItems();
  const selection = useSelectedMarks();
  const { planned } = useSavedRoutes();
  const building = useBuiltRoute();
  const { look } = useDisplay();
  const [scale] = usePreference(PREFERENCES.waypointScale);
  const markId = useLeg()?.markId ?? null;

  const [colour, setColour] = useState('');
  // The page has its new colours before any effect runs.
  useEffect(() => {
    if (map) setColour(tokenColour(WAYPOINT_COLOUR, map.getContainer()));
  }, [map, look]);
  const openId = building.open?.route.id;
  const lines = useMemo(
    () =>
      (colour ? planned : [])
        .filter(({ route: { id } }) => id === openId || visibility.isVisible(id, 'route'))
        .flatMap(({ plan }) => routeLineFeature(plan.marks, colour) ?? []),
    [planned, visibility, openId, colour],
  );
  useOverlay(map, ROUTE_LINES, lines);

  const shown = useMemo(
    () => marksShownOnChart(waypoints, visibility, new Set(markId ? [markId] : [])),
    [waypoints, visibility, markId],
  );
  const isEditing = useIsOpen(panels, 'waypoints');
  const isBuilding = useIsOpen(panels, 'routes') && building.ordinals !== null;
  const common = { map, size: scale / 100, look };
  if (isBuilding) {
    return (
      <MarkLayer
        {...common}
        marks={waypoints}
        selectedIds={NONE}
        ordinals={building.ordinals}
        onPick={building.pressMark}
      />
    );
  }
  return (
    <MarkLayer
      {...common}
      marks={shown}
      selectedIds={isEditing ? selection.selectedIds : NONE}
      onPick={(id, event) => {
        if (!isEditing) panels.open('waypoints');
        selection.pick(id, modifiersOf(event));
      }}
      onMove={isEditing ? selection.move : undefined}
      onDrop={isEditing && selection.dropArmed ? selection.drop : undefined}
    />
  );
}

const NONE: ReadonlySet<string> = new Set();

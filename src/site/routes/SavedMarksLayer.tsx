import { useMemo } from 'react';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { useIsOpen } from '../chart-frame/panels/use-open-panel.ts';
import { useDisplay } from '../display/display-context.ts';
import { MarkLayer } from '../map/overlays/MarkLayer.tsx';
import { marksShownOnChart } from '../marks/chart-visibility.ts';
import { modifiersOf } from '../marks/mark-selection.ts';
import { useLeg } from '../navigation/use-navigator.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { useStoreValue } from '../ui/use-store-value.ts';
import {
  useChartVisibility,
  useMarkSelection,
  useSavedItems,
  useWaypoints,
} from './saved-items-context.tsx';

/** The user's marks on the chart. */
export function SavedMarksLayer() {
  const { map, panels } = useChartScreen();
  const items = useSavedItems();
  const { records: waypoints } = useWaypoints();
  const visibility = useChartVisibility();
  const { selectedIds, dropArmed } = useMarkSelection();
  const { ordinals } = useStoreValue(items.building);
  const { look } = useDisplay();
  const [scale] = usePreference(PREFERENCES.waypointScale);
  const markId = useLeg()?.markId ?? null;
  const isEditing = useIsOpen(panels, 'waypoints');
  const showsRoutes = useIsOpen(panels, 'routes');

  const shown = useMemo(
    () => marksShownOnChart(waypoints, visibility, new Set(markId ? [markId] : [])),
    [waypoints, visibility, markId],
  );
  const common = { map, size: scale / 100, look };
  if (showsRoutes && ordinals !== null) {
    return (
      <MarkLayer
        {...common}
        marks={waypoints}
        selectedIds={NONE}
        ordinals={ordinals}
        onPick={items.building.pressMark}
      />
    );
  }
  return (
    <MarkLayer
      {...common}
      marks={shown}
      selectedIds={isEditing ? selectedIds : NONE}
      onPick={(id, event) => {
        if (!isEditing) panels.open('waypoints');
        items.selection.pick(id, modifiersOf(event));
      }}
      onMove={isEditing ? items.selection.move : undefined}
      onDrop={isEditing && dropArmed ? items.selection.drop : undefined}
    />
  );
}

const NONE: ReadonlySet<string> = new Set();

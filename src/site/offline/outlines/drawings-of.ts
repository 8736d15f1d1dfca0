/*
 * Turns the shown choices into the flat list of outlines for the chart, one for each member whose
 * outline has arrived and isn't empty. Members of one choice share its look and pick id, so a
 * click on any of them picks the whole choice.
 */
import type { OfflineChoice } from '../choices/choices.ts';
import { type DeviceState, isDownloadable } from '../choices/readiness.ts';
import { pickableOnChart, type Selection } from '../choices/selection.ts';
import type { OutlineDrawing } from './outline-drawing.ts';
import type { OutlineState } from './outline-state.ts';

interface Shown {
  /** The choices whose outlines the chart shows now. */
  shown: readonly OfflineChoice[];
  choices: readonly OfflineChoice[];
  states: ReadonlyMap<string, OutlineState>;
  device: DeviceState;
  selection: Selection;
  focusedId: string | null;
}

/** What the chart draws of the choices: each member's own outline. */
export function drawingsOf(view: Shown): OutlineDrawing[] {
  const { shown, choices, states, device, selection, focusedId } = view;
  return shown.flatMap((choice) => {
    const { id, outlineMembers } = choice;
    // Judged against the full list of choices, not just those shown now.
    const pickable = pickableOnChart(choice, choices) && isDownloadable(choice, device);
    const look = { focused: id === focusedId, selected: selection.has(id), pickable, pickId: id };
    return outlineMembers.flatMap(({ region, buildId }) => {
      const state = states.get(region);
      if (state?.kind !== 'drawn' || state.outline.polygons.length === 0) return [];
      // A pack of an older build doesn't count as held: region and build must both match.
      const held = device.packs.some(
        (pack) => pack.region === region && pack.buildId === buildId && pack.state === 'ready',
      );
      return { outline: state.outline, held, ...look };
    });
  });
}

/**
 * Compares field by field with ===, so an outline that was parsed anew counts as a change even if
 * its content is equal. Order matters too.
 */
export const isSameDrawings = (
  one: readonly OutlineDrawing[],
  other: readonly OutlineDrawing[],
): boolean =>
  one.length === other.length &&
  one.every((drawing, i) =>
    (Object.keys(drawing) as (keyof OutlineDrawing)[]).every(
      (name) => drawing[name] === other[i]?.[name],
    ),
  );

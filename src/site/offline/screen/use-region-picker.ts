/*
 * Turns the catalogue and the device's state into choices, and keeps which of them are selected
 * and which one is focused. Rows in the list and presses on the chart go through the same select
 * step, so both views agree. Shown choices decide which outlines are fetched, and these become
 * drawings that are handed to the chart only when they differ from the last ones. A download
 * starts from the selection and clears it once it has been taken up.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { requestStorageStanding, type StorageStanding } from '../../storage/opfs-files.ts';
import {
  buildOfflineChoices,
  type ChoiceGroup,
  groupChoices,
  type OfflineChoice,
} from '../choices/choices.ts';
import { isDownloadable } from '../choices/readiness.ts';
import {
  pickableOnChart,
  type Selection,
  spansAreas,
  toggleChoice,
  toggleGroup,
} from '../choices/selection.ts';
import { OFFLINE_CHARTS as WORDS } from '../offline-words.ts';
import { drawingsOf, isSameDrawings } from '../outlines/drawings-of.ts';
import type { OutlineDrawing } from '../outlines/outline-drawing.ts';
import { mergeOutlines } from '../outlines/outline-state.ts';
import { type OutlineFetcher, useRegionOutlines } from '../outlines/use-region-outlines.ts';
import type { OutlineBox } from '../service/catalogue-values.ts';
import type { OfflineEndpoints } from '../service/endpoints.ts';
import type { RowOnMap } from './ChoiceRow.tsx';
import { downloadChoices } from './choice-actions.ts';
import { useCatalogue } from './use-catalogue.ts';
import { useOfflineDevice } from './use-offline-device.ts';

export type RegionsView = 'list' | 'map';

/** An outline that was pressed on the chart; every press has a number of its own. */
export interface RegionPick {
  region: string;
  nonce: number;
}

export interface RegionPickerOptions {
  userId: string;
  endpoints: OfflineEndpoints;
  view: RegionsView;
  /** Gets every new list of what the chart is to draw. */
  onOutlines(drawings: readonly OutlineDrawing[]): void;
  onShowOnChart(box: OutlineBox): void;
  lastPick: RegionPick | null;
  outlineFetcher?: OutlineFetcher;
}

const NOTHING: Selection = new Set();
/**
 * A constant, so that packsBefore stays the same set from render to render until a catalogue is
 * ready, and the memo in useOfflineDevice holds.
 */
const NOTHING_LISTED = { catalogue: null, packsBefore: NOTHING };

/** What is on offer and what of it is picked, in the list and on the chart. */
export function useRegionPicker({
  userId,
  endpoints,
  view,
  onOutlines,
  onShowOnChart,
  lastPick,
  outlineFetcher,
}: RegionPickerOptions) {
  const state = useCatalogue(userId, endpoints);
  const { catalogue, packsBefore } = state.kind === 'ready' ? state : NOTHING_LISTED;
  const device = useOfflineDevice(userId, packsBefore);
  const choices = useMemo(() => (catalogue ? buildOfflineChoices(catalogue) : []), [catalogue]);
  const groups = useMemo(() => groupChoices(choices), [choices]);
  const isOnMap = view === 'map';
  const [selection, setSelection] = useState(NOTHING);
  const [focusedId, setFocusedId] = useState<string | null>(null);
  const [standing, setStanding] = useState<StorageStanding | null>(null);
  // Leaving the map empties the selection; the focus is kept.
  useEffect(() => {
    if (!isOnMap) setSelection(NOTHING);
  }, [isOnMap]);

  // A selected or focused choice stays shown even when it is not pickable on the chart, so its
  // outline doesn't vanish while it is in use.
  const shown = useMemo(
    () =>
      choices.filter(
        (choice) =>
          pickableOnChart(choice, choices) || selection.has(choice.id) || choice.id === focusedId,
      ),
    [choices, selection, focusedId],
  );
  // Null means there is no catalogue yet; an empty list means there is one with nothing to
  // outline.
  const regions = useMemo(
    () => (catalogue ? shown.flatMap(({ outlineMembers }) => outlineMembers) : null),
    [catalogue, shown],
  );
  const states = useRegionOutlines({
    endpoints,
    regions,
    enabled: isOnMap,
    fetcher: outlineFetcher,
  });
  const drawings = useMemo(
    () => (isOnMap ? drawingsOf({ shown, choices, states, device, selection, focusedId }) : []),
    [isOnMap, shown, choices, states, device, selection, focusedId],
  );
  useHandOver(drawings, onOutlines);

  const select = (choice: OfflineChoice) => {
    setFocusedId(choice.id);
    setSelection((before) => toggleChoice(before, choice, choices));
  };
  // A choice with the region's own id goes first; failing that, the first area that has the region
  // among its members is taken. A press on what can't be downloaded changes nothing.
  usePicks(lastPick, (region) => {
    const picked =
      choices.find(({ id }) => id === region) ??
      choices.find(
        ({ kind, members }) => kind === 'area' && members.some((each) => each.region === region),
      );
    if (picked && isDownloadable(picked, device)) select(picked);
  });
  // Only a browser may throw away what it keeps.
  const askStanding = () => {
    if (WORDS.durability) void requestStorageStanding().then(setStanding);
  };
  const downloadSelected = () => {
    // Checked again here, because the device's state may have changed since the choice was
    // selected.
    const picked = choices.filter(
      (choice) => selection.has(choice.id) && isDownloadable(choice, device),
    );
    // If no download was taken up, the selection stays for another try and the storage standing
    // isn't asked for.
    if (!downloadChoices(picked, device, endpoints)) return;
    askStanding();
    setSelection(NOTHING);
  };

  const onMapOf = (choice: OfflineChoice): RowOnMap | null => {
    if (!isOnMap) return null;
    const members = choice.outlineMembers.map(({ region }) => states.get(region) ?? null);
    return {
      outline: shown.includes(choice) ? mergeOutlines(choice.id, members) : null,
      spansAreas: spansAreas(choice, choices),
      isSelected: selection.has(choice.id),
      isFocused: choice.id === focusedId,
      onSelect: () => select(choice),
      onShow(box) {
        setFocusedId(choice.id);
        onShowOnChart(box);
      },
    };
  };
  return {
    state,
    device,
    choices,
    groups,
    selection,
    standing,
    askStanding,
    downloadSelected,
    toggleAll: (group: ChoiceGroup) =>
      setSelection((before) => toggleGroup(before, group, choices)),
    onMapOf,
  };
}

/** Hands over what the chart is to draw whenever it has changed, and nothing in the end. */
function useHandOver(
  drawings: readonly OutlineDrawing[],
  onOutlines: RegionPickerOptions['onOutlines'],
): void {
  // What the chart was given last. It has to be reset together with the chart, or an unchanged
  // list would be held back.
  const last = useRef<readonly OutlineDrawing[]>([]);
  useEffect(() => {
    if (isSameDrawings(last.current, drawings)) return;
    last.current = drawings;
    onOutlines(drawings);
  }, [drawings, onOutlines]);
  // Kept apart from the effect above, whose dependencies include the drawings: a cleanup there
  // would blank the chart at each change. When onOutlines changes, the old receiver gets an empty
  // list, and the reset lets the new one get the current drawings.
  useEffect(
    () => () => {
      if (last.current.length > 0) onOutlines([]);
      last.current = [];
    },
    [onOutlines],
  );
}

/** Takes up each press on the chart once. */
function usePicks(lastPick: RegionPick | null, onPick: (region: string) => void): void {
  const handled = useRef<number | null>(null);
  // Runs after every render, as onPick is a new function each time; the nonce is what limits it to
  // once a press. With nonce 3 handled, a render with 3 does nothing, while 4 for the same region
  // toggles it again. The nonce is noted before the call, so a press that matches no choice isn't
  // tried again later.
  useEffect(() => {
    if (!lastPick || lastPick.nonce === handled.current) return;
    handled.current = lastPick.nonce;
    onPick(lastPick.region);
  });
}

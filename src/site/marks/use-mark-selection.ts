/*
 * Keeps one selection of marks for the list and the chart, along with the armed state of dropping
 * a mark and the last error. The list reports the order it shows; picking, selecting all and
 * deleting work on that order, or on all the marks until a report arrives. The stored selection is
 * pruned against the present marks while rendering, so marks that vanish leave it without an
 * effect. Changes go out through the callbacks in the options, and a refusal comes back as a
 * sentence.
 */
import { type KeyboardEvent, useCallback, useMemo, useState } from 'react';
import type { ChangeAnswer } from '../records/change-answer.ts';
import {
  EMPTY_SELECTION,
  type PickModifiers,
  pickMark,
  pruneSelection,
  selectAll,
  selectedInOrder,
} from './mark-selection.ts';
import { WAYPOINT_WORKSPACE, waypointRejectionText } from './marks-words.ts';

export interface MarkSelectionController {
  selectedIds: ReadonlySet<string>;
  /** The selected marks that the list shows: only what the user sees is deleted. */
  deletableCount: number;
  pick(id: string, modifiers: PickModifiers): void;
  clear(): void;
  deleteSelected(): Promise<void>;
  dropArmed: boolean;
  toggleDrop(): void;
  cancelDrop(): void;
  drop(lat: number, lon: number): Promise<ChangeAnswer>;
  move(id: string, lat: number, lon: number): Promise<ChangeAnswer>;
  /** What went wrong last, in a sentence. */
  error: string | null;
  onKeyDown(event: KeyboardEvent): void;
  /** The ids that the list shows, in its order; none when a search matches nothing. */
  reportOrder(ids: readonly string[]): void;
}

export interface MarkSelectionOptions {
  marks: readonly { id: string }[];
  removeAll(ids: readonly string[]): Promise<ChangeAnswer>;
  moveMark(id: string, lat: number, lon: number): Promise<ChangeAnswer>;
  dropMark(lat: number, lon: number): Promise<ChangeAnswer>;
}

/** The selection that the list and the chart share, and whether a press on the chart drops a mark. */
export function useMarkSelection({
  marks,
  removeAll,
  moveMark,
  dropMark,
}: MarkSelectionOptions): MarkSelectionController {
  const [stored, setStored] = useState(EMPTY_SELECTION);
  // Null means that no list has reported yet, which is different from an empty list after a search
  // without matches.
  const [reported, setReported] = useState<readonly string[] | null>(null);
  const [dropArmed, setArmed] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const allIds = useMemo(() => marks.map(({ id }) => id), [marks]);
  // Derived instead of written back: the stored selection may still hold ids of marks that are
  // gone, so read this one.
  const selection = useMemo(() => pruneSelection(stored, new Set(allIds)), [stored, allIds]);
  const order = reported ?? allIds;
  // Selected marks that a search hides stay selected but are left out here. With a, b and c
  // selected and only b shown, just b is deleted.
  const deletable = useMemo(() => selectedInOrder(selection, order), [selection, order]);

  // Handing back the former array when the ids are the same keeps the state unchanged, so a list
  // that reports after every render doesn't start a loop. A first report of no ids still counts,
  // since undefined differs from the empty join.
  const reportOrder = useCallback(
    (ids: readonly string[]) =>
      setReported((before) => (before?.join() === ids.join() ? before : ids)),
    [],
  );
  const pick = useCallback(
    (id: string, modifiers: PickModifiers) => {
      setError(null);
      setStored((before) => pickMark(before, id, modifiers, order));
    },
    [order],
  );
  const clear = useCallback(() => {
    setError(null);
    setStored(EMPTY_SELECTION);
  }, []);
  const deleteSelected = useCallback(async () => {
    if (deletable.length === 0) return;
    setError(null);
    const answer = await removeAll(deletable);
    // The selection is emptied whether or not the deletion succeeded. The message below still has
    // the right number, because it counts the ids captured when this call began.
    setStored(EMPTY_SELECTION);
    if (!answer.ok) setError(WAYPOINT_WORKSPACE.deleteFailed(deletable.length));
  }, [deletable, removeAll]);
  const cancelDrop = useCallback(() => setArmed(false), []);
  const toggleDrop = useCallback(() => {
    setError(null);
    setArmed((before) => !before);
  }, []);
  const drop = useCallback(
    async (lat: number, lon: number) => {
      const answer = await dropMark(lat, lon);
      // Success disarms, so one arming drops one mark. A refusal leaves it armed, and the user can
      // press elsewhere at once.
      if (answer.ok) setArmed(false);
      else setError(waypointRejectionText(answer.rejection));
      return answer;
    },
    [dropMark],
  );
  const move = useCallback(
    async (id: string, lat: number, lon: number) => {
      const answer = await moveMark(id, lat, lon);
      setError(answer.ok ? null : waypointRejectionText(answer.rejection));
      return answer;
    },
    [moveMark],
  );

  const onKeyDown = useCallback(
    (event: KeyboardEvent) => {
      // In a text field these keys belong to the text, so they are left to the browser.
      if (isTyping(event.target)) return;
      // This looks at the whole selection, while the deletion takes only what is shown. If every
      // selected mark is hidden, the key press is swallowed and nothing is deleted.
      if ((event.key === 'Delete' || event.key === 'Backspace') && selection.ids.size > 0) {
        event.preventDefault();
        void deleteSelected();
      } else if ((event.metaKey || event.ctrlKey) && event.key.toLowerCase() === 'a') {
        event.preventDefault();
        // Selects what the list shows, not all marks, and passes the anchor along for a later
        // range pick.
        setStored(selectAll(order, selection.anchor));
      }
    },
    [selection, order, deleteSelected],
  );
  const { ids: selectedIds } = selection;
  const deletableCount = deletable.length;
  return useMemo(
    () => ({
      selectedIds,
      deletableCount,
      pick,
      clear,
      deleteSelected,
      dropArmed,
      toggleDrop,
      cancelDrop,
      drop,
      move,
      error,
      onKeyDown,
      reportOrder,
    }),
    [
      selectedIds,
      deletableCount,
      pick,
      clear,
      deleteSelected,
      dropArmed,
      toggleDrop,
      cancelDrop,
      drop,
      move,
      error,
      onKeyDown,
      reportOrder,
    ],
  );
}

/**
 * Checkboxes don't count as typing, so Delete and select-all still work while one has the focus.
 */
const isTyping = (target: EventTarget): boolean =>
  target instanceof HTMLElement &&
  (target.isContentEditable || target.matches('input:not([type="checkbox"]), textarea, select'));

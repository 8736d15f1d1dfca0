/*
 * Keeps which route is open and turns a press on a mark into a selection, an added entry or a
 * spoken refusal. Just the id of the route is stored; its entries come from `planned` at each
 * render, so a saved change shows up once the records do. `decideAppendMark` judges each press
 * from those entries and the current selection, and the outcome reaches the user through
 * `rejection` or `announcement`.
 */
import { useCallback, useMemo, useState } from 'react';
import type { WaypointRecord } from '../marks/waypoint-model.ts';
import { useAnnouncement } from '../ui/use-announcement.ts';
import { decideAppendMark, planOrdinals } from './route-builder.ts';
import type { ResolvedRoute } from './route-plans.ts';
import { BUILDING_WORDS as WORDS } from './routes-words.ts';
import type { RouteChanges } from './use-routes.ts';

export interface RouteBuilding {
  /** The route whose legs are shown, and that a press on a mark adds to. */
  open: ResolvedRoute | null;
  openRoute(id: string): void;
  ordinals: ReadonlyMap<string, string> | null;
  /** An entry of the open route that was picked on the chart. */
  selectedEntry: number | null;
  selectEntry(entry: number | null): void;
  pressMark(markId: string): void;
  /** Why the last change to the route was refused. */
  rejection: string | null;
  setRejection(kind: string | null): void;
  announcement: string;
  announce(sentence: string): void;
}

/** The one route that is open: the panel shows its legs while the chart builds it. */
export function useRouteBuilding(
  planned: readonly ResolvedRoute[],
  marks: readonly WaypointRecord[],
  changes: RouteChanges,
): RouteBuilding {
  const [openId, setOpenId] = useState<string | null>(null);
  const [selected, selectEntry] = useState<number | null>(null);
  const [rejection, setRejection] = useState<string | null>(null);
  const { announcement, announce } = useAnnouncement();
  // A route that leaves the list closes by itself, but `openId` is kept, so it is open again if
  // the route comes back.
  const open = planned.find(({ route }) => route.id === openId) ?? null;
  const entries = open?.route.waypointIds;
  const ordinals = useMemo(() => (entries ? planOrdinals(entries) : null), [entries]);
  // A selection past the end counts as none: index 4 is dropped once the route has 4 entries.
  const selectedEntry = selected !== null && selected < (entries?.length ?? 0) ? selected : null;

  // Clears the selection and the rejection, since both belong to the route that was open before.
  const openRoute = useCallback((id: string) => {
    setOpenId(id);
    selectEntry(null);
    setRejection(null);
  }, []);
  const pressMark = useCallback(
    (markId: string) => {
      if (!openId || !entries) return;
      const decision = decideAppendMark(markId, entries, selectedEntry);
      // A mark missing from the list is spoken of by its id.
      const name = marks.find(({ id }) => id === markId)?.name ?? markId;
      if (decision.kind === 'ignored') return announce(WORDS.full);
      if (decision.kind === 'select') {
        selectEntry(decision.index);
        // Places are spoken from one: index 2 among 5 entries is announced as 3 of 5.
        return announce(WORDS.selected(name, decision.index + 1, entries.length));
      }
      // `entries` is still the list from the time of the press, so the new entry's place is its
      // length plus one: 4 entries give 5. A refusal is shown and not announced; a success clears
      // the earlier one.
      void changes.appendMark(openId, markId).then((answer) => {
        setRejection(answer.ok ? null : answer.rejection);
        if (answer.ok) announce(WORDS.appended(name, entries.length + 1));
      });
    },
    [openId, entries, selectedEntry, marks, changes, announce],
  );
  return useMemo(
    () => ({
      open,
      openRoute,
      ordinals,
      selectedEntry,
      selectEntry,
      pressMark,
      rejection,
      setRejection,
      announcement,
      announce,
    }),
    [open, openRoute, ordinals, selectedEntry, pressMark, rejection, announcement, announce],
  );
}

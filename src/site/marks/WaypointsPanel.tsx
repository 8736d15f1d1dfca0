import { useEffect, useMemo, useRef, useState } from 'react';
import type { LatLon } from '../../lib/geodesy.ts';
import type { StopKind } from '../navigation/leg.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { withEdited } from '../records/edited-meanwhile.ts';
import { isUnsynced } from '../records/synced-record.ts';
import { Button } from '../ui/Button.tsx';
import { SearchField } from '../ui/SearchField.tsx';
import { SegmentedField } from '../ui/SegmentedField.tsx';
import { useListWindow } from '../ui/use-list-window.ts';
import { useNow } from '../ui/use-now.ts';
import { useStoreValue } from '../ui/use-store-value.ts';
import { hiddenMarkIds, VISIBILITY_WORDS } from './chart-visibility.ts';
import {
  type BoatFix,
  filterByName,
  rangeOriginOf,
  rangeToMark,
  searchQueryOf,
  sortWaypoints,
  WAYPOINT_ORDERS,
  type WaypointOrder,
} from './mark-list.ts';
import type { MarkSelectionController } from './mark-selection-controller.ts';
import {
  ORDER_LABELS,
  WAYPOINT_SYNC_SENTENCES,
  WAYPOINT_PANEL as WORDS,
  waypointSortNote,
} from './marks-words.ts';
import styles from './panels.module.css';
import { SyncSection } from './SyncSection.tsx';
import type { SavedList } from './saved-list.ts';
import type { ShownItems } from './shown-items.ts';
import { WaypointForm } from './WaypointForm.tsx';
import { type RowActions, WaypointRow } from './WaypointRow.tsx';
import { visibleWaypoints, type WaypointRecord } from './waypoint-model.ts';

export interface WaypointsPanelProps {
  marks: SavedList<WaypointRecord>;
  selection: MarkSelectionController;
  shown: ShownItems;
  centre(): LatLon | null;
  boat: BoatFix | null;
  /** Whether the position is switched on. */
  isLocating: boolean;
  /** The mark that the boat goes to, and what stopping would end. */
  steeredFor: { markId: string; stopKind: StopKind } | null;
  /** Has to stay the same object. The edit is missing, because it belongs to the panel. */
  actions: Omit<RowActions, 'edit'>;
}

/** The saved marks as a list: searched, ordered, edited, shown, steered for. */
export function WaypointsPanel({
  marks,
  selection,
  shown,
  centre,
  boat,
  isLocating,
  steeredFor,
  actions,
}: WaypointsPanelProps) {
  const saved = useStoreValue(marks);
  const { records: waypoints, heldConflictIds, isShared } = saved;
  const { selectedIds } = useStoreValue(selection);
  const visibility = useStoreValue(shown);
  const [text, setText] = useState('');
  const [order, setOrder] = useState<WaypointOrder>('recent');
  const [open, setOpen] = useState<WaypointRecord | 'new' | null>(null);
  const [focusedId, setFocusedId] = useState<string | null>(null);
  const [units] = usePreference(PREFERENCES.distanceUnits);

  const origin = rangeOriginOf(boat, useNow(1000), isLocating);
  const hasOrigin = origin.kind !== 'no-position';
  const orderInForce = order === 'nearest' && !hasOrigin ? 'recent' : order;
  const from = orderInForce === 'nearest' ? boat : null;
  const edited = open === 'new' ? null : open;
  const found = useMemo(() => filterByName(waypoints, text), [waypoints, text]);
  const listed = useMemo(
    () => sortWaypoints(withEdited(found, edited, visibleWaypoints), orderInForce, from),
    [found, edited, orderInForce, from],
  );
  const { reportOrder } = selection;
  useEffect(() => reportOrder(listed.map(({ id }) => id)), [listed, reportOrder]);

  const list = useRef<HTMLUListElement>(null);
  const pinned = [edited?.id, focusedId].flatMap((id) =>
    id ? listed.findIndex((mark) => mark.id === id) : [],
  );
  const { first, last, spacers } = useListWindow(listed.length, list, pinned);
  const rowActions = useMemo<RowActions>(() => ({ ...actions, edit: setOpen }), [actions]);

  const hidden = hiddenMarkIds(waypoints, visibility).length;
  const query = searchQueryOf(text);
  return (
    <div className={styles.panel}>
      {waypoints.length > 0 && (
        <>
          <SearchField
            label={WORDS.search}
            clearLabel={WORDS.searchClear}
            text={text}
            onChange={setText}
          />
          <p role="status" className={styles.note}>
            {query !== null && WORDS.searchCount(found.length, waypoints.length)}
          </p>
          <SegmentedField
            label={WORDS.order}
            options={WAYPOINT_ORDERS.map((value) => ({ value, label: ORDER_LABELS[value] }))}
            value={order}
            onChange={setOrder}
            unavailableValues={hasOrigin ? [] : ['nearest']}
          />
        </>
      )}
      {waypoints.length === 0 && open === null ? (
        <p>{WORDS.empty}</p>
      ) : (
        <ul
          ref={list}
          className={styles.list}
          onFocus={({ target }) =>
            setFocusedId(target.closest<HTMLElement>('[data-mark]')?.dataset.mark ?? null)
          }
        >
          {spacers.above > 0 && <li aria-hidden="true" style={{ height: spacers.above }} />}
          {query !== null && found.length === 0 && <li>{WORDS.noMatches(query)}</li>}
          {listed.slice(first, last).map((mark, index) => (
            <WaypointRow
              key={mark.id}
              mark={mark}
              place={first + index + 1}
              count={listed.length}
              isHeld={heldConflictIds.includes(mark.id)}
              isUnsent={isShared && isUnsynced(mark)}
              isSelected={selectedIds.has(mark.id)}
              isShown={visibility.isVisible(mark.id, 'mark')}
              rangeM={from && rangeToMark(mark, from)}
              units={units}
              stopKind={steeredFor?.markId === mark.id ? steeredFor.stopKind : null}
              editing={edited?.id === mark.id ? { opened: edited, centre } : null}
              actions={rowActions}
            />
          ))}
          {spacers.below > 0 && <li aria-hidden="true" style={{ height: spacers.below }} />}
        </ul>
      )}
      {open === 'new' ? (
        <WaypointForm
          heading={WORDS.addTitle}
          centre={centre}
          onCancel={() => setOpen(null)}
          onSubmit={async (input) => {
            const answer = await actions.changes.create(input);
            if (answer.ok) setOpen(null);
            return answer;
          }}
        />
      ) : (
        <Button onClick={() => setOpen('new')}>{WORDS.add}</Button>
      )}
      <hr />
      {waypoints.length > 0 && (
        <section className={styles.section}>
          <div className={styles.bar}>
            <h3 className={styles.eyebrow}>{WORDS.visibilityHead}</h3>
            <Button
              look="outline"
              onClick={() => shown.change((kept) => kept.setAll(hidden > 0, 'mark'))}
            >
              {hidden > 0 ? VISIBILITY_WORDS.showAll : VISIBILITY_WORDS.hideAll}
            </Button>
          </div>
          <p role="status" className={styles.note}>
            {hidden > 0 && WORDS.hidden(hidden)}
          </p>
          <p className={styles.note}>
            {ORDER_LABELS[order]} — {waypointSortNote(order, origin)}
          </p>
          {!hasOrigin && order !== 'nearest' && (
            <p className={styles.note}>
              {ORDER_LABELS.nearest} — {waypointSortNote('nearest', origin)}
            </p>
          )}
        </section>
      )}
      <SyncSection
        saved={saved}
        sentences={WAYPOINT_SYNC_SENTENCES}
        switchId="waypoint-sync"
        onCheck={marks.sync}
      />
    </div>
  );
}

import { type KeyboardEvent, type MouseEvent, memo, useState } from 'react';
import { formatPositionText } from '../../instruments/position-fix/position-formats.ts';
import type { LatLon } from '../../lib/geodesy.ts';
import type { DistanceUnits } from '../../lib/units.ts';
import { formatDistanceNm } from '../../lib/units.ts';
import type { StopKind } from '../navigation/leg.ts';
import { StopNavigatingConfirm, useStopConfirm } from '../navigation/StopNavigatingConfirm.tsx';
import type { ChangeAnswer } from '../records/change-answer.ts';
import { changedFields } from '../records/edited-meanwhile.ts';
import { IconButton } from '../ui/IconButton.tsx';
import { useShrinkToFit } from '../ui/use-shrink-to-fit.ts';
import { VISIBILITY_WORDS } from './chart-visibility.ts';
import { MarkRemovalQuestion, useMarkRemoval } from './mark-removal.tsx';
import { modifiersOf, type PickModifiers } from './mark-selection.ts';
import { WAYPOINT_PANEL as WORDS } from './marks-words.ts';
import styles from './panels.module.css';
import { WaypointForm, type WaypointInput } from './WaypointForm.tsx';
import type { WaypointChanges } from './waypoint-changes.ts';
import type { WaypointRecord } from './waypoint-model.ts';

/** What a row can ask for. Must stay the same object, or every row is drawn anew. */
export interface RowActions {
  changes: WaypointChanges;
  pick(id: string, modifiers: PickModifiers): void;
  showOnChart(point: LatLon): void;
  toggleShown(id: string): void;
  navigateTo(mark: WaypointRecord): void;
  stopNavigating(): void;
  /** Opens the row of this mark for editing; null closes the one that is open. */
  edit(mark: WaypointRecord | null): void;
}

export interface WaypointRowProps {
  mark: WaypointRecord;
  /** The row's number, from 1, among those that the search leaves. */
  place: number;
  count: number;
  isHeld: boolean;
  /** Its last change waits for the account. */
  isUnsent: boolean;
  isSelected: boolean;
  isShown: boolean;
  /** Null while the list isn't in the order of ranges. */
  rangeM: number | null;
  units: DistanceUnits;
  /** Set while the boat goes to this mark: what stopping would end. */
  stopKind: StopKind | null;
  /** Set while the row is edited: the mark as it was when that began. */
  editing: { opened: WaypointRecord; centre(): LatLon | null } | null;
  actions: RowActions;
}

export const WaypointRow = memo(function WaypointRow(props: WaypointRowProps) {
  const { mark, place, count, editing, actions, isSelected } = props;
  return (
    <li
      className={styles.row}
      aria-posinset={place}
      aria-setsize={count}
      data-selected={isSelected}
      data-mark={mark.id}
    >
      {editing ? (
        <MarkEditor heading={mark.name} actions={actions} {...editing} />
      ) : (
        <MarkLine {...props} />
      )}
    </li>
  );
});

function MarkEditor({
  heading,
  opened,
  centre,
  actions: { changes, edit },
}: { heading: string; actions: RowActions } & NonNullable<WaypointRowProps['editing']>) {
  const [isGone, setGone] = useState(false);
  return (
    <WaypointForm
      heading={heading}
      centre={centre}
      initial={opened}
      onCancel={() => edit(null)}
      onSubmit={async (input) => {
        const answer = await (isGone ? changes.create(input) : saveChanges(opened, input, changes));
        if (answer.ok) edit(null);
        else if (answer.rejection === 'not-found') {
          setGone(true);
          return { ok: false, rejection: 'gone-meanwhile' };
        }
        return answer;
      }}
    />
  );
}

/** Member by member, and the first refusal ends it. A position is one thing: half of another one would be nowhere. */
async function saveChanges(
  opened: WaypointRecord,
  input: WaypointInput,
  { edit }: WaypointChanges,
): Promise<ChangeAnswer> {
  const { lat, lon } = input;
  const changed = changedFields<Partial<WaypointInput>>(opened, input);
  for (const [member, value] of Object.entries(changed)) {
    if (member === 'lon' && 'lat' in changed) continue;
    const isPlace = member === 'lat' || member === 'lon';
    const answer = await edit(opened.id, isPlace ? { lat, lon } : { [member]: value });
    if (!answer.ok) return answer;
  }
  return { ok: true, id: opened.id };
}

function MarkLine({
  mark,
  isHeld,
  isUnsent,
  isSelected,
  isShown,
  rangeM,
  units,
  stopKind,
  actions,
}: WaypointRowProps) {
  const { id, name, lat, lon, note } = mark;
  const question = useStopConfirm(stopKind && id);
  const { asker, isAsking, ask, keep } = question;
  const removal = useMarkRemoval(actions.changes);
  const { ref: nameRef, style: nameStyle } = useShrinkToFit<HTMLElement>(0.6, [name]);
  const range = rangeM === null ? '' : `  ·  ${formatDistanceNm(rangeM, units)}`;
  const press = (event: MouseEvent) => {
    const modifiers = modifiersOf(event);
    actions.pick(id, modifiers);
    if (!modifiers.additive && !modifiers.range) actions.showOnChart({ lat, lon });
  };
  const select = (range: boolean) => actions.pick(id, { additive: !range, range });
  return (
    <>
      <label className={styles.check}>
        <input
          type="checkbox"
          aria-label={WORDS.select(name)}
          checked={isSelected}
          onChange={() => {}}
          onClick={(event) => select(event.shiftKey)}
          onKeyDown={(event: KeyboardEvent) => {
            if (event.key !== ' ' || !event.shiftKey) return;
            event.preventDefault();
            select(true);
          }}
        />
      </label>
      <button type="button" className={styles.main} aria-label={WORDS.show(name)} onClick={press}>
        <strong ref={nameRef} style={nameStyle}>
          {name}
        </strong>
        <span className={styles.figures}>
          {formatPositionText(lat, lon)}
          {range}
        </span>
        {note && <span className={styles.note}>{note}</span>}
        {(isHeld || isUnsent) && <small>{isHeld ? WORDS.heldConflict : WORDS.unsynced}</small>}
      </button>
      <div className={styles.rowActions}>
        <IconButton
          icon={isShown ? 'eye' : 'eye.slash'}
          label={isShown ? VISIBILITY_WORDS.hide(name) : VISIBILITY_WORDS.show(name)}
          aria-pressed={isShown}
          onClick={() => actions.toggleShown(id)}
        />
        <IconButton
          ref={asker}
          icon={stopKind ? 'arrow.triangle.turn.up.right.diamond.fill' : 'location.north.line'}
          label={stopKind ? WORDS.stopNavigating(name) : WORDS.navigate(name)}
          aria-pressed={stopKind !== null}
          onClick={() => {
            if (!stopKind) actions.navigateTo(mark);
            else if (isAsking) keep();
            else ask();
          }}
        />
        <IconButton
          icon="square.and.pencil"
          label={WORDS.edit(name)}
          onClick={() => actions.edit(mark)}
        />
        <IconButton
          icon="trash"
          label={WORDS.remove(name)}
          isDestructive
          onClick={() => void removal.remove([mark])}
        />
      </div>
      {stopKind && isAsking && (
        <StopNavigatingConfirm
          kind={stopKind}
          question={question}
          onStop={actions.stopNavigating}
        />
      )}
      <MarkRemovalQuestion removal={removal} />
    </>
  );
}

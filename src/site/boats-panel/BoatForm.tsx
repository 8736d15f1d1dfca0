/*
 * Edits a copy of one boat's fields and saves it through the local boat actions. The form keeps
 * the values it opened with beside the current ones; the difference between them holds the panel
 * and is what an update sends. Measures stay in metres in the state, whichever unit is shown, and
 * Derivation works from these unsaved numbers. A successful save ends in onDone, while a rejected
 * one leaves the form open with its reason.
 */
import { type FormEvent, useEffect, useRef, useState } from 'react';
import {
  AIR_DRAFT_RANGE_M,
  BEAM_RANGE_M,
  BOAT_VESSEL_TYPES,
  type BoatRecord,
  type BoatVesselType,
  boatDisplayName,
  DRAFT_RANGE_M,
  LOA_RANGE_M,
  MARGIN_RANGE_M,
  type MeasureRange,
} from '../boats/boat.ts';
import { createLocalBoat, updateLocalBoat } from '../boats/boat-actions.ts';
import type { GarageUnit } from '../boats/boat-units.ts';
import { shadeFirstDraught } from '../boats/first-shading.ts';
import { derivedSafetyDepth } from '../boats/safety-depth.ts';
import { useHoldPanel } from '../chart-frame/panels/hold-panel.tsx';
import { changeAnswer } from '../records/change-answer.ts';
import { changedFields } from '../records/edited-meanwhile.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { Button } from '../ui/Button.tsx';
import { bringIntoSight } from '../ui/bring-into-sight.ts';
import { Field, TextInput } from '../ui/Field.tsx';
import { Alert } from '../ui/Message.tsx';
import { Question } from '../ui/Question.tsx';
import { SegmentedField } from '../ui/SegmentedField.tsx';
import { basisText, formatBoatMeasure, heldRangeNote, missingBasisSentence } from './boat-texts.ts';
import { boatRejectionText, KIND_WORDS, BOAT_WORDS as WORDS } from './boat-words.ts';
import styles from './garage.module.css';
import { MeasureField } from './MeasureField.tsx';
import { UnitSwitch } from './UnitSwitch.tsx';

const KINDS = BOAT_VESSEL_TYPES.map((value) => ({ value, label: KIND_WORDS[value] }));

/**
 * These keys decide what can be edited: both the Entry type and entryOf follow them. Null means
 * that no number or kind has been given.
 */
const EMPTY = {
  name: '',
  type: '',
  vesselType: null,
  draftMeters: null,
  underKeelMarginMeters: null,
  airDraftMeters: null,
  loaMeters: null,
  beamMeters: null,
};
type Entry = Pick<BoatRecord, keyof typeof EMPTY>;
type Measure = Exclude<keyof Entry, 'name' | 'type' | 'vesselType'>;

/**
 * A record also carries fields such as id and propulsion. Dropping them here keeps them out of the
 * entry, and so out of the changes: { id, name, draftMeters } becomes { name, draftMeters }.
 */
const entryOf = (boat: BoatRecord | null): Entry =>
  Object.fromEntries(
    Object.entries(boat ?? EMPTY).filter(([field]) => Object.hasOwn(EMPTY, field)),
  ) as Entry;

/** The form of a new boat, or of one that is edited. */
export function BoatForm({
  boat,
  unit,
  onChooseUnit,
  userId,
  onDone,
  onRemove,
}: {
  boat: BoatRecord | null;
  unit: GarageUnit;
  onChooseUnit(unit: GarageUnit): void;
  userId: string;
  onDone(): void;
  onRemove(id: string): Promise<void>;
}) {
  // The initializer runs once, on mounting, so this remains the boat as it was opened even if the
  // prop changes later. Changes are measured against it.
  const [first] = useState(() => entryOf(boat));
  const [entry, setEntry] = useState(first);
  const [problem, setProblem] = useState<string | null>(null);
  const [isSaving, setSaving] = useState(false);
  // Set when a save finds that the boat no longer exists, and not cleared while the form is open.
  const [isGone, setGone] = useState(false);
  const form = useRef<HTMLFormElement>(null);
  // Merges into the latest state rather than the rendered one, so two changes made before a render
  // are both kept.
  const change = (part: Partial<Entry>) => setEntry((before) => ({ ...before, ...part }));
  const changes = changedFields(first, entry);
  // Held while at least one field differs from its opening value, as leaving would lose the input.
  useHoldPanel(Object.keys(changes).length > 0);
  // The empty dependency list limits this to mounting; otherwise the form would jump to its top
  // with every keystroke.
  useEffect(() => {
    if (form.current) bringIntoSight(form.current, 'top');
  }, []);

  const save = async (event: FormEvent) => {
    event.preventDefault();
    // A second submit during the write could create a new boat twice.
    if (isSaving) return;
    setSaving(true);
    const answer = await changeAnswer(async () => {
      // An existing boat gets the changed fields alone. A new boat, or one that has gone, is
      // created from the whole entry. The form has no field for propulsion, so it is carried over
      // from the old record, which would otherwise lose it.
      const saved =
        boat && !isGone
          ? await updateLocalBoat(hostPlatform, userId, boat.id, changes)
          : await createLocalBoat(hostPlatform, userId, { propulsion: boat?.propulsion, ...entry });
      // Awaited before the answer is given, so the form does not close until both the write and
      // this step are done.
      await shadeFirstDraught(hostPlatform, userId);
      return saved;
    });
    setSaving(false);
    if (answer.ok) {
      // The list takes its place: at its head stand the boat and whether her numbers are in force.
      if (form.current) bringIntoSight(form.current, 'top');
      return onDone();
    }
    // After 'not-found' the first save shows the rejection and the input stays in place. Pressing
    // save again then takes the create branch and makes the boat anew from what is in the form.
    setGone((before) => before || answer.rejection === 'not-found');
    setProblem(boatRejectionText(answer.rejection));
  };
  // The Measure type admits the metre fields alone, so entry[field] is a number or null. Without a
  // help text the prop is left out altogether instead of being passed as undefined.
  const measure = (field: Measure, label: string, range: MeasureRange, help?: string) => (
    <MeasureField
      label={label}
      {...(help && { help })}
      unit={unit}
      range={range}
      metres={entry[field]}
      onChange={(metres) => change({ [field]: metres })}
    />
  );
  const text = (field: 'name' | 'type', label: string) => (
    <Field label={label}>
      {(id) => (
        <TextInput
          id={id}
          autoComplete="off"
          value={entry[field]}
          onChange={({ target }) => change({ [field]: target.value })}
        />
      )}
    </Field>
  );
  return (
    <form ref={form} className={styles.content} onSubmit={save}>
      <h4>{boat ? boatDisplayName(boat).toUpperCase() : WORDS.newBoat}</h4>
      <UnitSwitch unit={unit} onChoose={onChooseUnit} />
      {text('name', WORDS.fieldName)}
      {text('type', WORDS.fieldType)}
      <KindChoice kind={entry.vesselType} onChoose={(vesselType) => change({ vesselType })} />
      {measure('draftMeters', WORDS.fieldDraft, DRAFT_RANGE_M, WORDS.helpDraft)}
      {measure('underKeelMarginMeters', WORDS.fieldMargin, MARGIN_RANGE_M, WORDS.helpMargin)}
      <Derivation draft={entry.draftMeters} margin={entry.underKeelMarginMeters} unit={unit} />
      {measure('airDraftMeters', WORDS.fieldAirDraft, AIR_DRAFT_RANGE_M, WORDS.helpAirDraft)}
      {measure('loaMeters', WORDS.fieldLoa, LOA_RANGE_M)}
      {measure('beamMeters', WORDS.fieldBeam, BEAM_RANGE_M)}
      <Alert>{problem}</Alert>
      <div className={styles.actions}>
        <Button type="submit" disabled={isSaving}>
          {WORDS.save}
        </Button>
        <Button look="outline" onClick={onDone}>
          {WORDS.cancel}
        </Button>
      </div>
      {boat && <RemoveBoat onRemove={() => onRemove(boat.id)} />}
    </form>
  );
}

function KindChoice({
  kind,
  onChoose,
}: {
  kind: BoatVesselType | null;
  onChoose(kind: BoatVesselType): void;
}) {
  // The empty string stands for a kind that is not set. The guard in onChange stops it from being
  // handed on as a vessel type, so a chosen kind can be changed here but not cleared.
  return (
    <div className={styles.choice}>
      <span>{WORDS.fieldKind}</span>
      <SegmentedField<BoatVesselType | ''>
        label={WORDS.fieldKind}
        options={KINDS}
        value={kind ?? ''}
        onChange={(chosen) => chosen && onChoose(chosen)}
      />
    </div>
  );
}

/** The safety depth that the numbers in the form would give. */
function Derivation({
  draft,
  margin,
  unit,
}: {
  draft: number | null;
  margin: number | null;
  unit: GarageUnit;
}) {
  // Without a basis there is no depth to show, and the sentence about what is missing takes its
  // place.
  const basis = derivedSafetyDepth(draft, margin);
  return (
    <div className={styles.inForce} aria-live="polite">
      <p className={styles.eyebrow}>{WORDS.derivationEyebrow}</p>
      {basis ? (
        <p>
          {basisText(basis, unit)} = <strong>{formatBoatMeasure(basis.meters, unit)}</strong>
        </p>
      ) : (
        <p className={styles.warning}>{missingBasisSentence(draft, margin)}</p>
      )}
      {basis && heldRangeNote(basis, unit) && (
        <p className={styles.warning}>{heldRangeNote(basis, unit)}</p>
      )}
    </div>
  );
}

function RemoveBoat({ onRemove }: { onRemove(): Promise<void> }) {
  const [isAsked, ask] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  const asker = useRef<HTMLButtonElement>(null);
  if (!isAsked) {
    return (
      <Button ref={asker} look="outline" wide onClick={() => ask(true)}>
        {WORDS.deleteBoat}
      </Button>
    );
  }
  return (
    <Question
      title={WORDS.removeTitle}
      keep={WORDS.removeCancel}
      act={WORDS.removeConfirm}
      asker={asker}
      onKeep={() => ask(false)}
      onAct={() => {
        // Clears the message of an earlier attempt, so that it does not stand there while the new
        // one runs.
        setFailed(false);
        // Success needs no step here, because the owner's onRemove closes the whole form. On
        // failure the question stays open with the message, and removal can be tried again.
        onRemove().catch((failure: unknown) => {
          console.warn('[boats] a boat could not be removed', failure);
          setFailed(true);
        });
      }}
    >
      <p>{WORDS.removeBody}</p>
      <Alert>{hasFailed && WORDS.notSaved}</Alert>
    </Question>
  );
}

/*
 * Asks for the first boat and saves her on this device as the active one. What is typed gathers in
 * a single entry, with every measure in metres whatever unit is shown, and `newBoatFrom` turns
 * that entry into a record or into null. Saving runs in a fixed order: create the boat, make her
 * active, switch the depth shading on if she has a draught, then report the step as done. Skipping
 * goes straight to `onDone` and stores no boat.
 */
import { useId, useState } from 'react';
import {
  AIR_DRAFT_RANGE_M,
  type BoatPropulsion,
  type BoatVesselType,
  DRAFT_RANGE_M,
  MARGIN_RANGE_M,
  type MeasureRange,
} from '../../boats/boat.ts';
import { createLocalBoat, setActiveBoat } from '../../boats/boat-actions.ts';
import { GARAGE_UNITS, type GarageUnit } from '../../boats/boat-units.ts';
import { formatBoatMeasure } from '../../boats-panel/boat-texts.ts';
import { MeasureField } from '../../boats-panel/MeasureField.tsx';
import { readPreference, writePreference } from '../../preferences/preference-store.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { hostPlatform } from '../../storage/host-platform.ts';
import { Button } from '../../ui/Button.tsx';
import { Field, TextInput } from '../../ui/Field.tsx';
import { SegmentedField } from '../../ui/SegmentedField.tsx';
import { GateDialog } from '../gates/GateDialog.tsx';
import { type BoatEntry, newBoatFrom } from './new-boat.ts';
import { BOAT_STEP_COPY as WORDS } from './onboarding-words.ts';

const KINDS: { value: BoatVesselType; label: string }[] = [
  { value: 'sail', label: WORDS.kindSail },
  { value: 'motor', label: WORDS.kindMotor },
  { value: 'workboat', label: WORDS.kindWorkboat },
];
const PROPULSIONS: { value: BoatPropulsion; label: string }[] = [
  { value: 'sail', label: WORDS.propulsionSail },
  { value: 'power', label: WORDS.propulsionPower },
];

/** The boat whose draught the chart is measured against. */
export function BoatOnboardingStep({ userId, onDone }: { userId: string; onDone(): void }) {
  // The submit button sits in the dialog's footer, outside the form element. This id ties the two
  // together; without it Continue would submit nothing.
  const form = useId();
  // Read once, when the step mounts, so the fields keep one unit while they are being filled in.
  const [unit] = useState<GarageUnit>(() =>
    readPreference(PREFERENCES.distanceUnits) === 'imperial' ? 'feet' : 'meters',
  );
  // Null means that no figure was given, which is not the same as zero. Answers to fields that are
  // no longer shown stay in here: an air draught typed for a sailboat survives a switch to
  // motorboat, and `newBoatFrom` leaves it out.
  const [entry, setEntry] = useState<BoatEntry>({
    kind: 'sail',
    workboatPropulsion: 'sail',
    draft: null,
    margin: null,
    airDraft: null,
    name: '',
  });
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // Merges into the latest entry through the updater, so two changes made before the next render
  // don't overwrite each other.
  const change = (part: Partial<BoatEntry>) => setEntry((before) => ({ ...before, ...part }));

  const save = async () => {
    const boat = newBoatFrom(entry);
    // Null means neither a draught nor a name was given. A margin alone doesn't count, so the step
    // then ends without a boat, just as if it had been skipped.
    if (!boat) return onDone();
    setBusy(true);
    setError(null);
    try {
      const saved = await createLocalBoat(hostPlatform, userId, boat);
      // A refusal comes back as a value, not as an exception. Throwing it here sends both kinds of
      // failure through the one `catch` below.
      if (!saved.ok) throw new Error(saved.rejection.kind);
      // Needs the id of the saved record, so it can't run before or beside the creation.
      await setActiveBoat(hostPlatform, userId, saved.record.id);
      // Without a margin nothing is shaded yet, and the chart says so.
      if (saved.record.draftMeters !== null) writePreference(PREFERENCES.safetyDepthWash, true);
      // `busy` stays set on success, which keeps both buttons disabled until the parent takes the
      // step away.
      onDone();
    } catch (failure) {
      // The cause goes to the console and the reader gets a plain sentence. What was typed stays
      // in the form, and Skip can be pressed again.
      console.warn('[boats] the first boat could not be saved', failure);
      setBusy(false);
      setError(WORDS.failed);
    }
  };
  // Called as a function and not used as a component: a component defined inside this one would be
  // a new type on each render, and its input would be remounted and lose focus at each keystroke.
  const length = (
    part: 'draft' | 'margin' | 'airDraft',
    label: string,
    help: string,
    range: MeasureRange,
  ) => (
    <MeasureField
      label={label}
      help={help}
      unit={unit}
      range={range}
      metres={entry[part]}
      onChange={(metres) => change({ [part]: metres })}
    >
      <p className="mirl-in-both-units">{inBothUnits(entry[part])}</p>
    </MeasureField>
  );
  return (
    <GateDialog
      eyebrow={WORDS.eyebrow}
      title={WORDS.title}
      error={error}
      footer={
        <>
          <Button type="submit" form={form} disabled={busy}>
            {WORDS.continueAction}
          </Button>
          <Button look="plain" disabled={busy} onClick={onDone}>
            {WORDS.skipAction}
          </Button>
        </>
      }
    >
      <p>{WORDS.subtitle}</p>
      <form
        id={form}
        className="mirl-gate-form"
        onSubmit={(event) => {
          // Keeps the browser from submitting the form itself, which would reload the page.
          event.preventDefault();
          void save();
        }}
      >
        <SegmentedField
          label={WORDS.kindLabel}
          options={KINDS}
          value={entry.kind}
          onChange={(kind) => change({ kind })}
        />
        {entry.kind === 'workboat' && (
          <SegmentedField
            label={WORDS.workboatPropulsionLabel}
            options={PROPULSIONS}
            value={entry.workboatPropulsion}
            onChange={(workboatPropulsion) => change({ workboatPropulsion })}
          />
        )}
        {length('draft', WORDS.draftLabel, WORDS.draftHint, DRAFT_RANGE_M)}
        {length('margin', WORDS.marginLabel, WORDS.marginHint, MARGIN_RANGE_M)}
        {entry.kind !== 'motor' &&
          length('airDraft', WORDS.airDraftLabel, WORDS.airDraftHint, AIR_DRAFT_RANGE_M)}
        <Field label={WORDS.nameLabel}>
          {(id) => (
            <TextInput
              id={id}
              autoComplete="off"
              value={entry.name}
              onChange={({ target }) => change({ name: target.value })}
            />
          )}
        </Field>
        <p>{WORDS.skipNote}</p>
      </form>
    </GateDialog>
  );
}

/** Whoever thinks in the other unit sees what the figure says. */
const inBothUnits = (metres: number | null): string =>
  metres === null ? '' : GARAGE_UNITS.map((unit) => formatBoatMeasure(metres, unit)).join(' = ');

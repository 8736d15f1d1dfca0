import { useId, useState } from 'react';
import type { BoatPropulsion, BoatVesselType } from '../../boats/boat.ts';
import { createLocalBoat, setActiveBoat } from '../../boats/boat-actions.ts';
import { type GarageUnit, isNoMeasure } from '../../boats/boat-units.ts';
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
  const form = useId();
  const [unit] = useState<GarageUnit>(() =>
    readPreference(PREFERENCES.distanceUnits) === 'imperial' ? 'feet' : 'meters',
  );
  const [entry, setEntry] = useState<BoatEntry>({
    kind: 'sail',
    workboatPropulsion: 'sail',
    draft: '',
    margin: '',
    airDraft: '',
    name: '',
  });
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const change = (part: Partial<BoatEntry>) => setEntry((before) => ({ ...before, ...part }));

  const save = async () => {
    const typed = [entry.draft, entry.margin, entry.kind === 'motor' ? '' : entry.airDraft];
    if (typed.some(isNoMeasure)) return setError(WORDS.noMeasure);
    const boat = newBoatFrom(entry, unit);
    if (!boat) return onDone();
    setBusy(true);
    setError(null);
    try {
      const saved = await createLocalBoat(hostPlatform, userId, boat);
      if (!saved.ok) throw new Error(saved.rejection.kind);
      await setActiveBoat(hostPlatform, userId, saved.record.id);
      // Without a margin nothing is shaded yet, and the chart says so.
      if (saved.record.draftMeters !== null) writePreference(PREFERENCES.safetyDepthWash, true);
      onDone();
    } catch (failure) {
      console.warn('[boats] the first boat could not be saved', failure);
      setBusy(false);
      setError(WORDS.failed);
    }
  };
  const length = (label: string, hint: string, part: 'draft' | 'margin' | 'airDraft') => (
    <Field label={`${label} (${unit === 'feet' ? 'ft' : 'm'})`} note={hint}>
      {(id) => (
        <TextInput
          id={id}
          inputMode="decimal"
          autoComplete="off"
          value={entry[part]}
          onChange={({ target }) => change({ [part]: target.value })}
        />
      )}
    </Field>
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
        {length(WORDS.draftLabel, WORDS.draftHint, 'draft')}
        {length(WORDS.marginLabel, WORDS.marginHint, 'margin')}
        {entry.kind !== 'motor' && length(WORDS.airDraftLabel, WORDS.airDraftHint, 'airDraft')}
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

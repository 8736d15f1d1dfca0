import { useState } from 'react';
import type { MeasureRange } from '../boats/boat.ts';
import { depthFromMeters, type GarageUnit, isNoMeasure, readMeasure } from '../boats/boat-units.ts';
import { Field, TextInput } from '../ui/Field.tsx';
import { Alert } from '../ui/Message.tsx';
import { formatMeasureRange, suffixOf } from './boat-texts.ts';
import { BOAT_WORDS } from './boat-words.ts';
import styles from './garage.module.css';

const textOf = (metres: number | null, unit: GarageUnit): string =>
  metres === null ? '' : depthFromMeters(metres, unit).toFixed(1);

/** A length, typed in the garage's unit. What isn't typed anew keeps all its digits. */
export function MeasureField({
  label,
  help,
  unit,
  range,
  metres,
  onChange,
}: {
  label: string;
  help?: string;
  unit: GarageUnit;
  range: MeasureRange;
  metres: number | null;
  onChange(metres: number | null): void;
}) {
  const [shown, setShown] = useState({ unit, text: textOf(metres, unit) });
  if (shown.unit !== unit) setShown({ unit, text: textOf(metres, unit) });
  const suffix = suffixOf(unit);
  return (
    <Field label={`${label} (${suffix})`} hint={formatMeasureRange(range, unit)} note={help}>
      {(id) => (
        <>
          <TextInput
            id={id}
            inputMode="decimal"
            autoComplete="off"
            value={shown.text}
            onChange={({ target }) => {
              setShown({ unit, text: target.value });
              onChange(readMeasure(target.value, unit));
            }}
            end={
              <span className={styles.suffix} aria-hidden="true">
                {suffix}
              </span>
            }
          />
          <Alert>{isNoMeasure(shown.text) && BOAT_WORDS.noMeasure}</Alert>
        </>
      )}
    </Field>
  );
}

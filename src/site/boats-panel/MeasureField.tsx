import { type FocusEvent, type ReactNode, useState } from 'react';
import type { MeasureRange } from '../boats/boat.ts';
import { depthFromMeters, type GarageUnit, isNoMeasure, readMeasure } from '../boats/boat-units.ts';
import { Field, TextInput } from '../ui/Field.tsx';
import { Alert } from '../ui/Message.tsx';
import { formatMeasureRange, suffixOf } from './boat-texts.ts';
import { BOAT_WORDS } from './boat-words.ts';
import styles from './garage.module.css';

const textOf = (metres: number | null, unit: GarageUnit): string =>
  metres === null ? '' : depthFromMeters(metres, unit).toFixed(1);

/**
 * A length, shown in `unit` and typed in whichever is named. What isn't typed anew keeps all its
 * digits, and no form is submitted while something else than a length stands here.
 */
export function MeasureField({
  label,
  help,
  unit,
  range,
  metres,
  onChange,
  children,
}: {
  label: string;
  help?: string;
  unit: GarageUnit;
  range: MeasureRange;
  metres: number | null;
  onChange(metres: number | null): void;
  /** What stands below the field. */
  children?: ReactNode;
}) {
  const [shown, setShown] = useState({ unit, text: textOf(metres, unit), isWarned: false });
  const isWrong = isNoMeasure(shown.text);
  const ownText = isWrong ? shown.text : textOf(metres, unit);
  if (shown.unit !== unit) setShown({ ...shown, unit, text: ownText });
  const warn = () => {
    setShown({ ...shown, isWarned: true });
    onChange(null);
  };
  const leave = ({ relatedTarget }: FocusEvent) => {
    const namesUnit = readMeasure(shown.text, 'meters') === readMeasure(shown.text, 'feet');
    if (!isWrong) return namesUnit && setShown({ ...shown, text: ownText });
    // A warning would move the button away from under the pointer.
    if (!(relatedTarget instanceof HTMLButtonElement)) warn();
  };
  const suffix = suffixOf(unit);
  return (
    <Field label={`${label} (${suffix})`} hint={formatMeasureRange(range, unit)} note={help}>
      {(id) => (
        <>
          <TextInput
            id={id}
            inputMode="decimal"
            autoComplete="off"
            ref={(input) => input?.setCustomValidity(isWrong ? BOAT_WORDS.noMeasure : '')}
            value={shown.text}
            onChange={({ target }) => {
              setShown({ unit, text: target.value, isWarned: false });
              // On the way to "5 ft" the figure stays what it was.
              if (!isNoMeasure(target.value)) onChange(readMeasure(target.value, unit));
            }}
            onBlur={leave}
            onInvalid={(event) => {
              // The browser's own bubble is a lamp in the dark.
              event.preventDefault();
              const input = event.currentTarget;
              if (input.form?.querySelector('input:invalid') === input) input.focus();
              warn();
            }}
            end={
              <span className={styles.suffix} aria-hidden="true">
                {suffix}
              </span>
            }
          />
          <Alert>{isWrong && shown.isWarned && BOAT_WORDS.noMeasure}</Alert>
          {children}
        </>
      )}
    </Field>
  );
}

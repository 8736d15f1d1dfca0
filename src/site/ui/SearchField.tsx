/*
 * Wraps a controlled text input with a magnifier and a clear button. The caller owns the text:
 * typing and clearing both only report through onChange, and the field shows the new text once the
 * caller passes it back.
 */
import type { ComponentProps } from 'react';
import { FieldButton, TextInput } from './Field.tsx';
import { SfIcon } from './icons/SfIcon.tsx';
import styles from './SearchField.module.css';

/** A field for what is looked for, with a button that empties it. */
export function SearchField({
  label,
  clearLabel,
  text,
  onChange,
  ...rest
}: {
  label: string;
  clearLabel: string;
  text: string;
  onChange(text: string): void;
} & Omit<ComponentProps<'input'>, 'onChange' | 'value' | 'type'>) {
  // A text of blanks alone shows no clear button, and the remaining props come last, so a caller's
  // placeholder replaces the label there.
  return (
    <div className={styles.search}>
      <SfIcon name="magnifyingglass" size={16} />
      <TextInput
        type="text"
        enterKeyHint="search"
        aria-label={label}
        placeholder={label}
        value={text}
        onChange={(event) => onChange(event.target.value)}
        end={
          text.trim() !== '' && (
            <FieldButton aria-label={clearLabel} onClick={() => onChange('')}>
              <SfIcon name="xmark" size={16} />
            </FieldButton>
          )
        }
        {...rest}
      />
    </div>
  );
}

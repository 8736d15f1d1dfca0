/*
 * Builds the labelled inputs that the feed forms share. None of them keeps state: each shows the
 * value it is given and hands the new string to its callback, so the draft held by the caller
 * stays the one truth. FormatField builds on the choice field and turns the chosen string back
 * into a format by looking it up in the known list, with the empty string standing for null.
 */
import type { ComponentProps } from 'react';
import { NMEA_GATEWAY_FORMATS } from '../../instruments/feeds/feed-records.ts';
import {
  GATEWAY_FORMAT_NAMES,
  NMEA_SETTINGS as WORDS,
} from '../../instruments/feeds/nmea-words.ts';
import { Field, Select, TextInput } from '../ui/Field.tsx';
import { FeedNote } from './FeedNote.tsx';
import type { FeedDraft } from './feed-draft.ts';

/** The fields that the forms of several kinds of feeds have. */
export interface FeedFormProps {
  draft: FeedDraft;
  /**
   * Takes only the fields that changed; the receiver has to merge them into the draft, as
   * FeedSettings.edit does.
   */
  onEdit(change: Partial<FeedDraft>): void;
}

/**
 * The two picked attributes reach the input through the rest spread.
 */
interface TextFieldProps extends Pick<ComponentProps<'input'>, 'inputMode' | 'placeholder'> {
  label: string;
  value: string;
  onType(value: string): void;
}

/** A field for an address or a path, which no spelling check or capital letter may touch. */
export const FeedTextField = ({ label, value, onType, ...input }: TextFieldProps) => (
  <Field label={label}>
    {(id) => (
      <TextInput
        id={id}
        value={value}
        autoComplete="off"
        spellCheck={false}
        onChange={({ target }) => onType(target.value)}
        {...input}
      />
    )}
  </Field>
);

interface ChoiceFieldProps {
  label: string;
  value: string;
  /**
   * The value also serves as the React key, so it must be unique within the list.
   */
  choices: readonly { value: string; label: string }[];
  onChoose(value: string): void;
}

export const FeedChoiceField = ({ label, value, choices, onChoose }: ChoiceFieldProps) => (
  <Field label={label}>
    {(id) => (
      <Select id={id} value={value} onChange={({ target }) => onChoose(target.value)}>
        {choices.map((choice) => (
          <option key={choice.value} value={choice.value}>
            {choice.label}
          </option>
        ))}
      </Select>
    )}
  </Field>
);

/** The choice that stands for none. */
export const NO_CHOICE = { value: '', label: '—' };

/** How the source writes what it sends. */
export const FormatField = ({ draft, onEdit }: FeedFormProps) => (
  <>
    <FeedChoiceField
      label={WORDS.formatLabel}
      value={draft.format ?? ''}
      choices={[
        { value: '', label: WORDS.formatNmea0183 },
        ...NMEA_GATEWAY_FORMATS.map((value) => ({ value, label: GATEWAY_FORMAT_NAMES[value] })),
      ]}
      onChoose={(value) =>
        onEdit({ format: NMEA_GATEWAY_FORMATS.find((format) => format === value) ?? null })
      }
    />
    <FeedNote>{WORDS.formatHint}</FeedNote>
  </>
);

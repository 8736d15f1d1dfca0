import { oneOf, parseJson } from '../../lib/unknown-values.ts';

/** How a value is kept as text. */
export interface TextForm<Value> {
  /** Null for a text that says nothing. */
  read(text: string): Value | null;
  /** Null keeps nothing. */
  write(value: Value): string | null;
}

export const onOff: TextForm<boolean> = {
  read: (text) => (text === 'on' ? true : text === 'off' ? false : null),
  write: (isOn) => (isOn ? 'on' : 'off'),
};

/** A switch that may not have been touched yet. */
export const onOffOrUnset: TextForm<boolean | null> = {
  read: onOff.read,
  write: (isOn) => (isOn === null ? null : onOff.write(isOn)),
};

/** A choice that may not have been made yet. */
export const yesNo: TextForm<boolean | null> = {
  read: (text) => (text === '1' ? true : text === '0' ? false : null),
  write: (isYes) => (isYes === null ? null : isYes ? '1' : '0'),
};

/** Something that has happened, or has not yet. */
export const flag: TextForm<boolean> = {
  read: (text) => text === '1',
  write: (isSet) => (isSet ? '1' : null),
};

export const choiceOf = <Choice extends string>(choices: readonly Choice[]): TextForm<Choice> => ({
  read: (text) => oneOf(choices, text),
  write: (choice) => choice,
});

/** A choice that a person or another client may have written in capitals or between blanks. */
export const wordOf = <Choice extends string>(choices: readonly Choice[]): TextForm<Choice> => ({
  read: (text) => oneOf(choices, text.trim().toLowerCase()),
  write: (choice) => choice,
});

export const numberOf = <Choice extends number>(choices: readonly Choice[]): TextForm<Choice> => ({
  // An empty text would count as 0.
  read: (text) => (text.trim() === '' ? null : oneOf(choices, Number(text))),
  write: String,
});

/** A number in any decimal form, brought to what it may be. */
export const numberWithin = (bring: (value: number) => number): TextForm<number> => ({
  read: (text) => (/^\s*-?\d+(\.\d+)?\s*$/.test(text) ? bring(Number(text)) : null),
  write: (value) => String(bring(value)),
});

/** Cut to its first UTF-16 units. */
export const textUpTo = (length: number): TextForm<string> => ({
  read: (text) => text.slice(0, length),
  write: (text) => text.slice(0, length),
});

/** A record or null; whatever the checker refuses counts as none. */
export const recordOf = <Shape>(
  check: (value: unknown) => Shape | null,
): TextForm<Shape | null> => ({
  read: (text) => check(parseJson(text)),
  write: (record) => (record === null ? null : JSON.stringify(record)),
});

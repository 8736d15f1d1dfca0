import { membersOf } from '../../lib/unknown-values.ts';
import type { ValueStore } from '../../lib/value-store.ts';
import { durablePrefs } from '../storage/durable-prefs.ts';
import { pageSessionStorage, safeLocalTexts } from '../storage/local-storage.ts';
import type { Preference } from './preference.ts';

export function readPreference<Value>(preference: Preference<Value>): Value {
  return valueFrom(preference, storedText(preference));
}

/** A choice of the user's, later than the one that it replaces, whatever the clock says. */
export const writePreference = <Value>(
  preference: Preference<Value>,
  value: Value,
  now = Date.now(),
): void => keepPreference(preference, value, Math.max(now, readChosenAt(preference) + 1));

/** The same for a choice that was made elsewhere, and then. */
export function keepPreference<Value>(
  preference: Preference<Value>,
  value: Value,
  chosenAt: number,
): void {
  if (typeof window === 'undefined') return;
  const { key, form, event, owner } = preference;
  const text = form.write(value);
  const texts = textsOf(preference);
  if (owner === 'account' && text !== storedText(preference)) {
    texts.write(chosenAtKey(preference), String(chosenAt));
  }
  if (text === null) texts.remove(key);
  else texts.write(key, text);
  if (text === null || texts.read(key) === text) unsaved.delete(key);
  else unsaved.set(key, text);
  window.dispatchEvent(new CustomEvent(event, { detail: { key } }));
}

/** When an account's preference was chosen: 0 for never, 1 for a time that nobody has noted. */
export function readChosenAt(preference: Preference<unknown>): number {
  const at = Number(textsOf(preference).read(chosenAtKey(preference)));
  return at || (storedText(preference) === null ? 0 : 1);
}

const chosenAtKey = ({ key }: { readonly key: string }): string => `${key}.chosenAt`;

/** Calls the listener when this page or another one of the site has written the preference. */
export function subscribePreference<Value>(
  { key, event, earlier }: Preference<Value>,
  listener: () => void,
): () => void {
  if (typeof window === 'undefined') return () => {};
  const onWrite = (written: Event) => {
    if (membersOf(Reflect.get(written, 'detail')).key === key) listener();
  };
  const onStorage = ({ key: changed }: StorageEvent) => {
    // An event without a key means that the whole storage was cleared.
    if (changed === null || changed === key || changed === earlier?.key) listener();
  };
  window.addEventListener(event, onWrite);
  window.addEventListener('storage', onStorage);
  return () => {
    window.removeEventListener(event, onWrite);
    window.removeEventListener('storage', onStorage);
  };
}

/** The preference for code that works with stores. */
export const preferenceStore = <Value>(preference: Preference<Value>): ValueStore<Value> => ({
  get: () => readPreference(preference),
  set: (value) => writePreference(preference, value),
  subscribe: (listener) => subscribePreference(preference, listener),
});

/** What is stored, for those who compare before they read. */
export function storedText<Value>(preference: Preference<Value>): string | null {
  const { key, earlier } = preference;
  const texts = textsOf(preference);
  const text = texts.read(key) ?? unsaved.get(key) ?? null;
  if (text !== null || !earlier) return text;
  const old = texts.read(earlier.key);
  return old === null ? null : earlier.translate(old);
}

export function valueFrom<Value>(
  { form, fallback }: Preference<Value>,
  text: string | null,
): Value {
  return (text === null ? null : form.read(text)) ?? fallback;
}

/** A full or forbidden storage must not keep the chart from turning dark: such choices last as long as the page. */
const unsaved = new Map<string, string>();

const tabTexts = safeLocalTexts(pageSessionStorage());

const textsOf = ({ owner }: { readonly owner: Preference<unknown>['owner'] }) =>
  owner === 'tab' ? tabTexts : durablePrefs;

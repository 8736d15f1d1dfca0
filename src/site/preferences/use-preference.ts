import { useCallback, useMemo, useSyncExternalStore } from 'react';
import type { Preference } from './preference.ts';
import { storedText, subscribePreference, valueFrom, writePreference } from './preference-store.ts';

/** The preference as it stands, also after another part of the page or another tab has changed it. */
export function usePreference<Value>(
  preference: Preference<Value>,
): [value: Value, set: (value: Value) => void] {
  const subscribe = useCallback(
    (listener: () => void) => subscribePreference(preference, listener),
    [preference],
  );
  const text = useSyncExternalStore(
    subscribe,
    () => storedText(preference),
    () => null,
  );
  // Records are read once for each text, so that they stay the same object while nothing changes.
  const value = useMemo(() => valueFrom(preference, text), [preference, text]);
  const set = useCallback((chosen: Value) => writePreference(preference, chosen), [preference]);
  return [value, set];
}

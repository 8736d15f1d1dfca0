import { useSyncExternalStore } from 'react';
import type { ReadStore } from '../../lib/value-store.ts';

/** What a store holds now; the caller is drawn anew when that changes. */
export const useStoreValue = <Value>({ get, subscribe }: ReadStore<Value>): Value =>
  useSyncExternalStore(subscribe, get);

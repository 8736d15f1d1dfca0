import { useMemo, useSyncExternalStore } from 'react';
import type { AccountList } from './account-list.ts';
import type { AccountStore } from './account-records.ts';

/**
 * The account's records as a live list. Another account, or none, empties it within the same render;
 * pass null also while nothing on the screen needs the list.
 */
export const useAccountRecords = <Kept extends { id: string }>(
  store: AccountStore<Kept>,
  userId: string | null,
): AccountList<Kept> => useAccountValue<AccountList<Kept>>(store.watch, userId, UNREAD_LIST);

/** Anything that is told for an account, `unread` until then. `watch` must be the same every time. */
export function useAccountValue<Value>(
  watch: (userId: string, tell: (value: Value) => void) => () => void,
  userId: string | null,
  unread: Value,
): Value {
  const watched = useMemo(() => {
    let current = unread;
    return {
      get: () => current,
      subscribe(listener: () => void): () => void {
        if (!userId) return () => {};
        return watch(userId, (value) => {
          current = value;
          listener();
        });
      },
    };
  }, [watch, userId, unread]);
  return useSyncExternalStore(watched.subscribe, watched.get);
}

const UNREAD_LIST: AccountList<never> = { state: 'unread', records: [] };

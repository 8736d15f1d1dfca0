import { useMemo, useSyncExternalStore } from 'react';
import type { AccountList } from './account-list.ts';
import type { AccountStore } from './account-records.ts';

/**
 * The account's records as a live list. Another account, or none, empties it within the same render;
 * pass null also while nothing on the screen needs the list.
 */
export function useAccountRecords<Kept extends { id: string }>(
  store: AccountStore<Kept>,
  userId: string | null,
): AccountList<Kept> {
  const list = useMemo(() => liveList(store, userId), [store, userId]);
  return useSyncExternalStore(list.subscribe, list.get);
}

function liveList<Kept extends { id: string }>(store: AccountStore<Kept>, userId: string | null) {
  let current: AccountList<Kept> = { state: 'unread', records: [] };
  return {
    get: () => current,
    subscribe(listener: () => void): () => void {
      if (!userId) return () => {};
      return store.watch(userId, (list) => {
        current = list;
        listener();
      });
    },
  };
}

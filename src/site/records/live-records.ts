import { createValueStore, type ReadStore } from '../../lib/value-store.ts';
import type { AccountList } from './account-list.ts';
import type { AccountStore } from './account-records.ts';

/**
 * Some records of an account as one live list for all who need them. Null until somebody wants them
 * read; from then on it follows every change for as long as anybody listens.
 */
export interface LiveRecords<Kept> extends ReadStore<AccountList<Kept> | null> {
  want(): void;
}

export function liveRecords<Kept extends { id: string }>(
  store: Pick<AccountStore<Kept>, 'watch'>,
  userId: string,
): LiveRecords<Kept> {
  const list = createValueStore<AccountList<Kept> | null>(null);
  let listeners = 0;
  let end: (() => void) | null = null;
  const follow = () => {
    if (listeners > 0 && list.get()) end ??= store.watch(userId, list.set);
  };
  return {
    get: list.get,
    want() {
      if (!list.get()) list.set({ state: 'unread', records: [] });
      follow();
    },
    subscribe(listener) {
      const leave = list.subscribe(listener);
      listeners += 1;
      follow();
      return () => {
        leave();
        listeners -= 1;
        if (listeners > 0) return;
        end?.();
        end = null;
      };
    },
  };
}

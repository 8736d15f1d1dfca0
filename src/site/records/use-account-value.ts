import { useMemo, useSyncExternalStore } from 'react';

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

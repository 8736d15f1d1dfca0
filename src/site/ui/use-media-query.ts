import { useCallback, useSyncExternalStore } from 'react';

/** Whether the query matches now; `otherwise` counts where there is no screen to ask. */
export function useMediaQuery(query: string, otherwise = false): boolean {
  const subscribe = useCallback(
    (listener: () => void) => {
      const list = matchMedia(query);
      list.addEventListener('change', listener);
      return () => list.removeEventListener('change', listener);
    },
    [query],
  );
  return useSyncExternalStore(
    subscribe,
    () => matchMedia(query).matches,
    () => otherwise,
  );
}

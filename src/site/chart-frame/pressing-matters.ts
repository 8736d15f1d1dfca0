import { useEffect, useSyncExternalStore } from 'react';
import { createValueStore } from '../../lib/value-store.ts';

/** How many parts of the screen need the room: an alarm, a measurement, an open panel. */
const pressing = createValueStore(0);

/** While something needs the room, what only offers itself gives way to it. */
export function usePressing(isPressing: boolean): void {
  useEffect(() => {
    if (!isPressing) return;
    pressing.set(pressing.get() + 1);
    return () => pressing.set(pressing.get() - 1);
  }, [isPressing]);
}

export const useIsPressing = (): boolean =>
  useSyncExternalStore(pressing.subscribe, () => pressing.get() > 0);

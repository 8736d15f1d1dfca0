import { useEffect, useState } from 'react';

/** Whether this device has a pack to draw a tile set from; null until that is known. */
export function usePackAboard(userId: string, source: string): boolean | null {
  const [isAboard, setAboard] = useState<boolean | null>(null);
  useEffect(() => {
    let isCurrent = true;
    let end = () => {};
    setAboard(null);
    Promise.all([import('./own-packs.ts'), import('./pack-record.ts')]).then(
      ([{ ownPacks }, { isUsablePack }]) => {
        if (!isCurrent) return;
        const packs = ownPacks(userId);
        const look = () => {
          const { state, records } = packs.get() ?? { state: 'unread', records: [] };
          if (state !== 'read') return;
          setAboard(records.some((pack) => pack.source === source && isUsablePack(pack)));
        };
        end = packs.subscribe(look);
        look();
      },
      (failure: unknown) => console.warn('[offline] could not look for chart packs', failure),
    );
    return () => {
      isCurrent = false;
      end();
    };
  }, [userId, source]);
  return isAboard;
}

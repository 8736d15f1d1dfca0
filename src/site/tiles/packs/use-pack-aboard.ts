import { useEffect, useState } from 'react';

/** Whether this device has a pack to draw a tile set from; null until that is known. */
export function usePackAboard(userId: string, source: string): boolean | null {
  const [isAboard, setAboard] = useState<boolean | null>(null);
  useEffect(() => {
    let isCurrent = true;
    let end = () => {};
    setAboard(null);
    loadStore().then(
      ({ store, isUsablePack }) => {
        if (!isCurrent) return;
        end = store.watch(userId, (packs) =>
          setAboard(packs.some((pack) => pack.source === source && isUsablePack(pack))),
        );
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

async function loadStore() {
  const [{ PackStore }, { isUsablePack }, { hostPlatform }] = await Promise.all([
    import('./pack-store.ts'),
    import('./pack-record.ts'),
    import('../../storage/host-platform.ts'),
  ]);
  return { store: new PackStore(hostPlatform), isUsablePack };
}

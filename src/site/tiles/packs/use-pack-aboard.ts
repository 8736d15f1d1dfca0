import { useEffect, useState } from 'react';
import { subscribePacksChanged } from './pack-changes.ts';

/** Whether this device has a pack to draw a tile set from; null until that is known. */
export function usePackAboard(userId: string, source: string): boolean | null {
  const [isAboard, setAboard] = useState<boolean | null>(null);
  useEffect(() => {
    let isCurrent = true;
    const look = () =>
      hasPack(userId, source)
        .catch(() => false)
        .then((has) => isCurrent && setAboard(has));
    setAboard(null);
    void look();
    const end = subscribePacksChanged(() => void look());
    return () => {
      isCurrent = false;
      end();
    };
  }, [userId, source]);
  return isAboard;
}

async function hasPack(userId: string, source: string): Promise<boolean> {
  const [{ PackStore }, { hostPlatform }] = await Promise.all([
    import('./pack-store.ts'),
    import('../../storage/host-platform.ts'),
  ]);
  return (await new PackStore(hostPlatform).usableForSource(userId, source)).length > 0;
}

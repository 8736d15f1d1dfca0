import { useEffect, useState } from 'react';
import { onLineMaybeBack } from '../../device/line-back.ts';
import { hostPlatform } from '../../storage/host-platform.ts';
import { PackStore } from '../../tiles/packs/pack-store.ts';
import type { OfflineEndpoints } from '../service/endpoints.ts';
import { classifyOfflineFailure } from '../service/http-error.ts';
import { type BudgetedCatalogue, listOfflineCatalogue } from '../service/offline-client.ts';
import { settleDownloads } from './settle-downloads.ts';

export type CatalogueState =
  | { kind: 'loading' }
  /** With the ids of the packs that were on the device before it was asked for. */
  | { kind: 'ready'; catalogue: BudgetedCatalogue; packsBefore: ReadonlySet<string> }
  /** The service knows nothing of regions. */
  | { kind: 'endpointMissing' }
  | { kind: 'unreadable' };

/** Settles what an earlier page left half done, then asks what can be taken along. */
export function useCatalogue(
  userId: string | null,
  endpoints: OfflineEndpoints | null,
): CatalogueState {
  const [state, setState] = useState<CatalogueState>({ kind: 'loading' });
  useEffect(() => {
    setState({ kind: 'loading' });
    if (userId === null || !endpoints) return;
    let isWanted = true;
    const load = async () => {
      try {
        await settleDownloads(userId);
        const packs = await new PackStore(hostPlatform).list(userId).catch(() => []);
        const catalogue = await listOfflineCatalogue(endpoints);
        if (!isWanted) return;
        end();
        setState({ kind: 'ready', catalogue, packsBefore: new Set(packs.map(({ id }) => id)) });
      } catch (failure) {
        const isMissing = classifyOfflineFailure(failure) === 'missing';
        if (isWanted) setState({ kind: isMissing ? 'endpointMissing' : 'unreadable' });
      }
    };
    const endLooks = onLineMaybeBack(load);
    const end = () => {
      isWanted = false;
      endLooks();
    };
    void load();
    return end;
  }, [userId, endpoints]);
  return state;
}

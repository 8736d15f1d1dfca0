import { useEffect, useState } from 'react';
import type { OfflineEndpoints } from '../service/endpoints.ts';
import { classifyOfflineFailure } from '../service/http-error.ts';
import { type BudgetedCatalogue, listOfflineCatalogue } from '../service/offline-client.ts';
import { settleDownloads } from './settle-downloads.ts';

export type CatalogueState =
  | { kind: 'loading' }
  | { kind: 'ready'; catalogue: BudgetedCatalogue }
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
    let isCurrent = true;
    const start = async (): Promise<CatalogueState> => {
      await settleDownloads(userId);
      return { kind: 'ready', catalogue: await listOfflineCatalogue(endpoints) };
    };
    start().then(
      (next) => isCurrent && setState(next),
      (failure: unknown) => {
        const isMissing = classifyOfflineFailure(failure) === 'missing';
        if (isCurrent) setState({ kind: isMissing ? 'endpointMissing' : 'unreadable' });
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [userId, endpoints]);
  return state;
}

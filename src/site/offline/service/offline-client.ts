import { fetchWhole } from '../../device/fetch-whole.ts';
import { type OfflineCatalogue, readCatalogue } from './catalogue-format.ts';
import type { OfflineEndpoints } from './endpoints.ts';
import { HttpError } from './http-error.ts';
import { mintOfflineToken, readTokenByteBudget } from './offline-token.ts';

export interface BudgetedCatalogue extends OfflineCatalogue {
  /** Bytes that the account may still download; null when nobody counts. */
  byteBudget: number | null;
}

/** Asks the offline service for an address of its own. */
export const askOffline = (
  { offlineBaseUrl, fetch: request }: OfflineEndpoints,
  path: string,
  { token, signal }: { token: string; signal?: AbortSignal },
): Promise<Response> =>
  fetchWhole(
    offlineBaseUrl + path,
    { headers: { Authorization: `Bearer ${token}` }, signal },
    request,
  );

/** Everything that the account can take along. */
export async function listOfflineCatalogue(
  endpoints: OfflineEndpoints,
  regions: readonly string[] = [],
): Promise<BudgetedCatalogue> {
  const token = await mintOfflineToken(endpoints, regions);
  const answer = await askOffline(endpoints, '/v1/regions', { token });
  if (!answer.ok) throw new HttpError(`regions failed (${answer.status})`, answer.status);
  return { ...readCatalogue(await answer.json()), byteBudget: readTokenByteBudget(token) };
}

/** How long the service asks to wait; the fallback when it names no number of seconds. */
export function retryAfterMs(answer: Response, fallbackMs: number): number {
  const seconds = Number(answer.headers.get('retry-after'));
  return Number.isFinite(seconds) && seconds > 0 ? seconds * 1000 : fallbackMs;
}

/** Fails with the signal's reason when that comes first. */
export const pause = (ms: number, signal?: AbortSignal): Promise<void> =>
  new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      signal?.removeEventListener('abort', end);
      resolve();
    }, ms);
    const end = () => {
      clearTimeout(timer);
      reject(signal?.reason);
    };
    if (signal?.aborted) end();
    else signal?.addEventListener('abort', end);
  });

import * as v from 'valibot';
import { count } from '../../../lib/schema.ts';
import { isFilledText, membersOf, parseJson } from '../../../lib/unknown-values.ts';
import { askFunction, isSuccess } from '../../backend/function-exchange.ts';
import { SILENCE_MAX_MS } from '../../device/fetch-whole.ts';
import type { OfflineEndpoints } from './endpoints.ts';
import { asServiceCode, HttpError, OfflineUnavailableError } from './http-error.ts';

/** Asks the backend for the right to see the offline service's regions, and to take the named ones. */
export async function mintOfflineToken(
  endpoints: OfflineEndpoints,
  regions: readonly string[],
  signal?: AbortSignal,
): Promise<string> {
  const exchange = await askFunction(endpoints, {
    name: 'mint-mirl-offline-token',
    body: { regions, device_id: await endpoints.deviceId() },
    timeoutMs: SILENCE_MAX_MS,
    signal,
  });
  if (exchange.kind === 'signed-out') throw new OfflineUnavailableError();
  if (exchange.kind === 'unreachable') throw new Error('the account server gave no answer');
  const { status } = exchange;
  const { token, error } = membersOf(exchange.body);
  if (!isSuccess(status)) {
    throw new HttpError(`mint failed (${status})`, status, asServiceCode(error));
  }
  if (!isFilledText(token)) throw new HttpError('mint returned no token', status);
  return token;
}

/**
 * How many bytes the account may still download, as the token says; null when it sets no limit. The
 * token isn't verified: this only informs the user.
 */
export function readTokenByteBudget(token: string): number | null {
  const parts = token.split('.');
  const [, claims = ''] = parts;
  if (parts.length !== 3) return null;
  try {
    const text = atob(claims.replaceAll('-', '+').replaceAll('_', '/'));
    const { byte_budget_remaining: budget } = membersOf(parseJson(text));
    return v.is(count, budget) ? budget : null;
  } catch {
    return null;
  }
}

import { readDatabaseBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { whileNobodyWorks } from '../records/account-work.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { ACCOUNT_KV_KEYS, ACCOUNT_STORES } from './account-stores.ts';
import { endLeaving, isLeaving, noteLeaving } from './unfinished-leavings.ts';

export interface TeardownReport {
  ok: boolean;
  /** Namespaces and keys that could not be cleared. */
  failed: string[];
}

/**
 * Removes an account's records from the device, while nothing works for it in any tab. Never fails. What
 * is cut off, or refused, is noted, and finished by `finishLeaving`.
 */
export function forgetAccountData(platform: HostPlatform, userId: string): Promise<TeardownReport> {
  noteLeaving(userId);
  return whileNobodyWorks(userId, () => clearRecords(platform, userId));
}

/** Finishes a removal that was begun earlier; there may be nothing left to remove. */
export const finishLeaving = (platform: HostPlatform, userId: string): Promise<void> =>
  whileNobodyWorks(userId, async () => {
    if (isLeaving(userId)) await clearRecords(platform, userId);
  });

/** Removes the records; for callers that hold the account's turn already. */
export async function clearRecords(
  platform: HostPlatform,
  userId: string,
): Promise<TeardownReport> {
  const clears = [
    ...ACCOUNT_STORES.map(({ namespace, clear }) => ({ name: namespace as string, clear })),
    ...ACCOUNT_KV_KEYS.map(({ key, clear }) => ({ name: key, clear })),
    { name: 'copies', clear: forgetCopies },
  ];
  const ends = await Promise.allSettled(clears.map(async ({ clear }) => clear(platform, userId)));
  const failed = clears.flatMap(({ name }, index) => {
    const end = ends[index]!;
    if (end.status === 'fulfilled') return [];
    console.warn(`[account] "${name}" could not be removed from this device`, end.reason);
    return name;
  });
  if (failed.length === 0) endLeaving(userId);
  return { ok: failed.length === 0, failed };
}

/** The desktop application keeps copies of this whole database, to go back to one when it is damaged. */
async function forgetCopies(): Promise<void> {
  const answer = await readDatabaseBridge()?.forget();
  if (answer && answer.status !== 'ok') throw new Error(answer.message);
}

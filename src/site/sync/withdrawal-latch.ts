import type { KvStore } from '../storage/browser-database.ts';

/** Which accounts have turned a sync off on this device, as long as the backend may still hold its copies. */

const ownKey = (latchKey: string, userId: string): string => `${latchKey}.${userId}`;

/** Earlier releases kept one account for each sync, under the plain key. */
export async function isWithdrawing(
  kv: KvStore,
  latchKey: string,
  userId: string,
): Promise<boolean> {
  const kept = [ownKey(latchKey, userId), latchKey].map((key) => kv.get(key).catch(() => null));
  const [own, older] = await Promise.all(kept);
  return own !== null || older === userId;
}

export const beginWithdrawal = (kv: KvStore, latchKey: string, userId: string): Promise<void> =>
  kv.set(ownKey(latchKey, userId), userId).catch(() => undefined);

export async function endWithdrawal(kv: KvStore, latchKey: string, userId: string): Promise<void> {
  const older = await kv.get(latchKey).catch(() => null);
  const keys = [ownKey(latchKey, userId), ...(older === userId ? [latchKey] : [])];
  await Promise.all(keys.map((key) => kv.remove(key).catch(() => undefined)));
}

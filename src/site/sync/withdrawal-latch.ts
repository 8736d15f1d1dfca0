import { finiteOrNull } from '../../lib/unknown-values.ts';
import type { KvStore } from '../storage/browser-database.ts';

/** Which accounts have turned a sync off on this device, as long as the backend may still hold its copies. */

const ownKey = (latchKey: string, userId: string): string => `${latchKey}.${userId}`;
/** Under it stands when a sync was last turned on, as far as this device knows. */
export const grantKey = (latchKey: string, userId: string): string =>
  `dudariva.last-on.${latchKey}.${userId}`;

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

/** Keeps when that was decided: after the last "on" that this device knows of, however slow its clock is. */
export async function beginWithdrawal(
  kv: KvStore,
  latchKey: string,
  userId: string,
  now = Date.now(),
): Promise<void> {
  const lastOn = await timeIn(kv, grantKey(latchKey, userId));
  const decidedAt = Math.max(now, (lastOn ?? 0) + 1);
  await kv.set(ownKey(latchKey, userId), String(decidedAt)).catch(() => undefined);
}

/** Null for one that an earlier release began. */
export const withdrawnAt = (
  kv: KvStore,
  latchKey: string,
  userId: string,
): Promise<number | null> => timeIn(kv, ownKey(latchKey, userId));

export async function noteGrant(
  kv: KvStore,
  latchKey: string,
  userId: string,
  occurredAt: number,
): Promise<void> {
  const key = grantKey(latchKey, userId);
  if (((await timeIn(kv, key)) ?? 0) >= occurredAt) return;
  await kv.set(key, String(occurredAt)).catch(() => undefined);
}

export async function endWithdrawal(kv: KvStore, latchKey: string, userId: string): Promise<void> {
  const older = await kv.get(latchKey).catch(() => null);
  const keys = [ownKey(latchKey, userId), ...(older === userId ? [latchKey] : [])];
  await Promise.all(keys.map((key) => kv.remove(key).catch(() => undefined)));
}

async function timeIn(kv: KvStore, key: string): Promise<number | null> {
  const text = await kv.get(key).catch(() => null);
  return text === null ? null : finiteOrNull(Number(text));
}

import { onLineMaybeBack } from '../device/line-back.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { nudged } from '../sync/nudge.ts';

/**
 * Sends what the user has decided here and the account doesn't know yet: at each start, and as soon as there
 * is a line, whichever page is open. Returns the end.
 */
export function keepDelivering(userId: string): () => void {
  const deliver = nudged(() => deliverNow(userId));
  const begin = () => void deliver().catch(() => undefined);
  begin();
  return onLineMaybeBack(begin);
}

export async function deliverNow(userId: string): Promise<void> {
  if (!(await mayHaveDecisions(userId))) return;
  const { deliverDecisions } = await import('../account/undelivered.ts');
  await deliverDecisions(userId);
}

/** Told by the keys alone: most users have nothing to send, and need no code for it. */
async function mayHaveDecisions(userId: string): Promise<boolean> {
  const { records } = hostPlatform;
  const answers = await records.keys('crew_consent', `${userId}:`);
  if (answers.length > 0) return true;
  const texts = await records.keys('kv', 'dudariva.sync.');
  return texts.some((key) => key.includes('.withdrawal-pending'));
}

import type { SyncedRecord } from '../records/synced-record.ts';
import type { HostPlatform } from '../storage/platform.ts';
import type { ConsentAct } from './consent-acts.ts';
import { RecordExchange } from './record-exchange.ts';
import type { SyncOutcome } from './record-sync.ts';
import { reviewCursor, type SyncCursor, writeCursor } from './sync-cursor.ts';
import type { SyncSession } from './sync-session.ts';
import type { SyncedKind } from './synced-kind.ts';

/** Ends a run before anything was exchanged. */
export const stopped = (ok: boolean, reason: string, { held }: SyncCursor): SyncOutcome => ({
  ok,
  reason,
  pulled: 0,
  applied: 0,
  skipped: 0,
  pushed: 0,
  conflicts: held.map(({ id }) => id),
});

/** Takes what changed on the account and sends what changed here, once the user has allowed it. */
export async function runExchange<Kept extends SyncedRecord>(
  kind: SyncedKind<Kept>,
  platform: HostPlatform,
  session: SyncSession,
  {
    cursor,
    cursorKey,
    acts,
  }: { cursor: SyncCursor; cursorKey: string; acts: readonly ConsentAct[] },
  now: number,
): Promise<SyncOutcome> {
  const keepCursor = () => writeCursor(platform.kv, cursorKey, cursor);
  const { lastWithdrawalSeenAt } = cursor;
  const wasEmptied = reviewCursor(cursor, acts, now);
  const exchange = new RecordExchange(kind, platform, session, cursor);
  if (wasEmptied) await exchange.forgetOwn();
  let reason = await exchange.pull(now);
  // What the user edits before the next run has to be weighed as carefully.
  if (reason !== null) cursor.lastWithdrawalSeenAt = lastWithdrawalSeenAt;
  await keepCursor();
  reason ??= await exchange.push(keepCursor);
  const { counts } = exchange;
  cursor.mirrored ||= counts.applied + counts.pushed > 0;
  await keepCursor();
  return {
    ok: reason === null,
    ...counts,
    conflicts: cursor.held.map(({ id }) => id),
    ...(reason !== null && { reason }),
  };
}

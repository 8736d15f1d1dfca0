import {
  finiteOrNull,
  isFiniteNumber,
  isRecord,
  listOf,
  membersOf,
  parseJson,
  readEach,
} from '../../lib/unknown-values.ts';
import type { KvStore } from '../storage/browser-database.ts';
import type { ConsentAct } from './consent-acts.ts';

/** The whole table is read again after so long. */
const FULL_PULL_INTERVAL_MS = 24 * 3_600_000;

/** A record edited both here and elsewhere. It waits for the user's next edit of it. */
export interface HeldConflict {
  id: string;
  /** This device's revision when it was first held. */
  rev: number;
  /** The account's version, as its row came. */
  theirs: unknown;
}

/** How far a device has got with one of the account's tables. */
export interface SyncCursor {
  userId: string;
  /** By the backend's clock; null reads the table from its beginning. */
  lastPulledAt: number | null;
  /** By this device's clock. */
  lastFullPulledAt: number | null;
  lastWithdrawalSeenAt: number;
  held: HeldConflict[];
  /** Revisions that were sent and not answered, by record. */
  sent: Record<string, readonly number[]>;
  /** The account may hold records that came through, or to, this device. */
  mirrored: boolean;
}

export async function readCursor(kv: KvStore, key: string, userId: string): Promise<SyncCursor> {
  const kept = membersOf(parseJson(await kv.get(key)));
  const isOwn = kept.userId === userId;
  const { lastPulledAt, lastFullPulledAt, lastWithdrawalSeenAt, held, sent, mirrored } = isOwn
    ? kept
    : {};
  return {
    userId,
    lastPulledAt: finiteOrNull(lastPulledAt),
    lastFullPulledAt: finiteOrNull(lastFullPulledAt),
    lastWithdrawalSeenAt: finiteOrNull(lastWithdrawalSeenAt) ?? 0,
    held: readEach(held, readHeld),
    sent: Object.fromEntries(
      Object.entries(membersOf(sent)).map(([id, revs]) => [
        id,
        listOf(revs).filter(isFiniteNumber),
      ]),
    ),
    mirrored: mirrored === true,
  };
}

export const writeCursor = (kv: KvStore, key: string, cursor: SyncCursor): Promise<void> =>
  kv.set(key, JSON.stringify(cursor));

/**
 * Orders a reading of the whole table when it is due. Answers whether the account was emptied since the
 * last run.
 */
export function reviewCursor(
  cursor: SyncCursor,
  acts: readonly ConsentAct[],
  now: number,
): boolean {
  const withdrawals = acts.filter(({ granted }) => !granted).map(({ occurredAt }) => occurredAt);
  const latest = Math.max(0, ...withdrawals);
  const { lastFullPulledAt, lastWithdrawalSeenAt } = cursor;
  const wasEmptied = latest > lastWithdrawalSeenAt;
  const isDue =
    wasEmptied ||
    lastFullPulledAt === null ||
    // Also when the clock was set back.
    Math.abs(now - lastFullPulledAt) >= FULL_PULL_INTERVAL_MS;
  if (isDue) {
    cursor.lastWithdrawalSeenAt = latest;
    cursor.lastPulledAt = null;
    cursor.lastFullPulledAt = null;
  }
  return wasEmptied;
}

const readHeld = (value: unknown): HeldConflict | null =>
  isRecord(value) && typeof value.id === 'string' && isFiniteNumber(value.rev)
    ? { id: value.id, rev: value.rev, theirs: value.theirs }
    : null;

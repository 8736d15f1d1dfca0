import * as v from 'valibot';
import { eachOf, finite, flag, keyed, orNull, record } from '../../lib/schema.ts';
import { membersOf, parseJson } from '../../lib/unknown-values.ts';
import type { KvStore } from '../storage/browser-database.ts';
import { type ConsentAct, lastWithdrawal, toIsoTimestamp } from './consent-acts.ts';

/** The whole table is read again after so long. */
const FULL_PULL_INTERVAL_MS = 24 * 3_600_000;
/** A row is stamped before it can be seen, so that a later one may be read first. */
const PULL_OVERLAP_MS = 300_000;

/** A record edited both here and elsewhere. It waits for the user's next edit of it. */
const HELD = record({
  id: v.string(),
  /** This device's revision when it was first held. */
  rev: finite,
  /** The account's version, as its row came. */
  theirs: v.optional(v.unknown()),
});

const CURSOR = record({
  /** By the backend's clock; null reads the table from its beginning. */
  lastPulledAt: orNull(finite),
  /** By this device's clock. */
  lastFullPulledAt: orNull(finite),
  lastWithdrawalSeenAt: v.fallback(finite, 0),
  held: eachOf(HELD),
  /** Revisions that were sent and not answered, by record. */
  sent: v.fallback(keyed(eachOf(finite)), {}),
  /** The account may hold records that came through, or to, this device. */
  mirrored: flag,
});

/** How far a device has got with one of the account's tables. */
export type SyncCursor = v.InferOutput<typeof CURSOR> & { userId: string };

export async function readCursor(kv: KvStore, key: string, userId: string): Promise<SyncCursor> {
  const kept = membersOf(parseJson(await kv.get(key)));
  return {
    userId,
    ...v.parse(CURSOR, kept.userId === userId ? kept : {}),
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
  const latest = lastWithdrawal(acts);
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

/** Narrows a reading of the table to what this device may not have seen yet. */
export const pulledSince = ({ lastPulledAt }: SyncCursor): string =>
  lastPulledAt === null
    ? ''
    : `&updated_at=gte.${encodeURIComponent(toIsoTimestamp(lastPulledAt - PULL_OVERLAP_MS))}`;

import type { AccountStore } from '../records/account-records.ts';
import { forgetSync, isEdited, isUnsynced, type SyncedRecord } from '../records/synced-record.ts';
import type { HostPlatform } from '../storage/platform.ts';

/** How one kind of the user's records travels to the account and back. */
export interface SyncedKind<Kept extends SyncedRecord> {
  /** The backend's table. */
  table: 'waypoint' | 'route';
  /** The procedure that writes it. */
  pushPath: string;
  store(platform: HostPlatform): AccountStore<Kept>;
  /** A row of the table, in step at its revision; null for one that this release can't read. */
  decode(row: unknown): Kept | null;
  /** The members that this kind adds to those of every record. */
  contentOf(record: Kept): Readonly<Record<string, unknown>>;
  /** Apart from whether they are deleted. */
  sameContent(one: Kept, other: Kept): boolean;
  /** Whether the table takes it: a record that it refuses would block all that are sent with it. */
  isPushable(record: Kept): boolean;
}

export type RemoteResolution<Kept> = {
  kind: 'keep-local' | 'take-remote' | 'conflict';
  /** What is to be stored; the very record passed in when nothing changes. */
  record: Kept;
};

/**
 * Weighs the account's version against this device's. The older one of two in a row gives way, a
 * deletion gives way to an edit but not to an untouched copy, and two edits that didn't know of each other
 * are a conflict.
 */
export function resolveRemote<Kept extends SyncedRecord>(
  given: Kept,
  remote: Kept,
  { isSame, isOurs, isHeld }: { isSame: boolean; isOurs: boolean; isHeld: boolean },
): RemoteResolution<Kept> {
  const isGone = given.deletedAt !== null;
  const isGoneThere = remote.deletedAt !== null;
  const isAlike = isSame && isGone === isGoneThere;
  // Once emptied, the account may be at an earlier revision, or at another version of the same one:
  // then it has never had this one.
  const isElsewhere = remote.rev === given.syncedRev && !isUnsynced(given) && !isAlike;
  const isEarlier = remote.rev < (given.syncedRev ?? 0);
  const local = isElsewhere || isEarlier ? forgetSync(given) : given;
  if (isAlike) {
    return { kind: 'keep-local', record: remote.rev >= local.rev ? inStep(local, remote) : local };
  }
  if (!isUnsynced(local)) return { kind: 'take-remote', record: remote };
  if (remote.rev <= (local.syncedRev ?? 0)) return { kind: 'keep-local', record: local };
  // What this device has sent itself, and never heard of again.
  if (isOurs) return { kind: 'keep-local', record: basedOn(local, remote) };
  // A version that waits for the user was in no other's hands.
  const isTouched = isHeld || isEdited(local);
  if (isGone) {
    // An untouched copy that reached the emptied account before the deletion did.
    const isOldCopy = isSame && remote.rev < local.rev;
    return isOldCopy
      ? { kind: 'keep-local', record: basedOn(local, remote) }
      : { kind: 'take-remote', record: remote };
  }
  // Whoever deleted an older version than this one has never seen it.
  const wasSeen = local.syncedRev !== null || (isGoneThere && (isSame || remote.rev > local.rev));
  if (!isTouched && wasSeen) return { kind: 'take-remote', record: remote };
  if (isGoneThere) return { kind: 'keep-local', record: basedOn(local, remote) };
  return { kind: 'conflict', record: local };
}

/** The local version as the next one after the account's. */
export const basedOn = <Kept extends SyncedRecord>(local: Kept, { rev }: SyncedRecord): Kept => ({
  ...local,
  rev: Math.max(local.rev, rev + 1),
  syncedRev: rev,
  editedRev: isEdited(local) ? null : 0,
});

const inStep = <Kept extends SyncedRecord>(local: Kept, { rev }: SyncedRecord): Kept =>
  local.rev === rev && local.syncedRev === rev ? local : { ...local, rev, syncedRev: rev };

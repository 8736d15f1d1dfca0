import type { AccountStore } from '../records/account-records.ts';
import {
  editedRev,
  forgetSync,
  isEdited,
  isPast,
  isUnsynced,
  pastWith,
  type SyncedRecord,
} from '../records/synced-record.ts';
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
  /** Whether the first is the second with something taken out: no reason to keep what was deleted. */
  saysLess?(less: Kept, record: Kept): boolean;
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
  {
    isSame,
    saysLess,
    isNew,
    isOurs,
    sentRev,
    isHeld,
    wroteLast,
  }: {
    isSame: boolean;
    /** Theirs is this device's with something taken out. */
    saysLess: boolean;
    /** It was made after the account was last emptied. */
    isNew: boolean;
    /** This device has sent it. */
    isOurs: boolean;
    /** The first of this device's revisions that was sent and not answered. */
    sentRev: number | null;
    /** The two versions wait for the user. */
    isHeld: boolean;
    /** This device's version was written on it. */
    wroteLast: boolean;
  },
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
  const ours = { kind: 'keep-local', record: basedOn(local, remote) } as const;
  const conflict = { kind: 'conflict', record: local } as const;
  const theirs = { kind: 'take-remote', record: { ...remote, past: pastWith(local) } } as const;
  if (!isUnsynced(local)) return theirs;
  if (remote.rev <= (local.syncedRev ?? 0)) return { kind: 'keep-local', record: local };
  // What this device has sent itself, and never heard of again.
  if (isOurs) return ours;
  const isForgotten = local.syncedRev === null;
  // A version that waits for the user was in no other's hands.
  const isTouched = isHeld || isEdited(local);
  // An older copy has reached the emptied account; or its deletion, which who wrote this version outweighs.
  const isOlder = isForgotten && isPast(remote, local);
  if (isOlder && (!isGoneThere || isTouched || wroteLast)) return ours;
  if (isGone) return saysLess ? ours : theirs;
  // What was made here has arrived, if the account knows it; in one that was emptied since, if that says the
  // same. Then only a later edit outweighs its removal.
  const isSent = given.syncedRev === null && sentRev !== null && editedRev(local) <= sentRev;
  const isKnown = isSent && (isNew || isSame || saysLess);
  if (isKnown && isGoneThere && !isHeld) return theirs;
  if (isTouched) return isGoneThere ? ours : conflict;
  // Whether theirs came from this version nobody can tell once the account was emptied: who wrote it asks.
  const isNext = remote.rev > local.rev && !wroteLast;
  return !isForgotten || isGoneThere || isNext ? theirs : conflict;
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

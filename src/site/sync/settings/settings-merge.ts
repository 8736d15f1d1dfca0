import { type SettingValue, sameSettingValue } from './setting-values.ts';
import { findSyncedSetting, type LocalChoice } from './settings-catalogue.ts';
import { needsPush, type SettingRecord, type SettingReview } from './settings-store.ts';

/** By key, as last agreed with the account. */
export type Ledger = ReadonlyMap<string, SettingRecord>;

/** Rises with every choice, however wrong the clock. */
export const nextUpdatedAt = (now: number, previous: number | null): number =>
  previous === null ? now : Math.max(now, previous + 1);

/** Notes what was chosen on this device since the last run. */
export function recordLocalChanges(
  ledger: Ledger,
  current: ReadonlyMap<string, LocalChoice>,
  deviceId: string,
): { ledger: Ledger; changed: ReadonlySet<string> } {
  const next = new Map(ledger);
  const changed = new Set<string>();
  for (const [id, { value, chosenAt }] of current) {
    const known = ledger.get(id);
    // Day, night and day again: that is a later choice of the same.
    const isNew = chosenAt > (known?.choiceAt ?? chosenAt);
    if (known && !isNew && sameSettingValue(known.value, value)) continue;
    const updatedAt = nextUpdatedAt(chosenAt, known?.updatedAt ?? null);
    next.set(id, { id, value, updatedAt, deviceId, syncedAt: null });
    changed.add(id);
  }
  return { ledger: next, changed };
}

export interface SettingsMerge {
  ledger: Ledger;
  /** What changes on this device. */
  apply: ReadonlyMap<string, SettingValue>;
  /** What the user is asked about. */
  reviews: SettingReview[];
}

/** The later choice wins; a safety setting is asked about instead of being changed. */
export function mergeSettings({
  ledger,
  localChoices,
  remote,
  pendingReviews,
  foundChoices,
  deviceId,
}: {
  ledger: Ledger;
  localChoices: ReadonlyMap<string, LocalChoice>;
  /** One for each key. */
  remote: readonly SettingRecord[];
  pendingReviews: readonly SettingReview[];
  /** When each was chosen that the account has found here. */
  foundChoices: Readonly<Record<string, number>>;
  deviceId: string;
}): SettingsMerge {
  const next = new Map(ledger);
  const apply = new Map<string, SettingValue>();
  const reviews = new Map(pendingReviews.map((review) => [review.key, review]));
  for (const theirs of remote) {
    const { id } = theirs;
    const choice = localChoices.get(id);
    if (!choice) continue;
    const ours = ledger.get(id) ?? {
      id,
      ...neverShared(choice, theirs, foundChoices[id]),
      deviceId,
      syncedAt: null,
    };
    const localValue = ours.value;
    if (sameSettingValue(theirs.value, ours.value)) {
      const isNewest = theirs.updatedAt >= ours.updatedAt;
      next.set(id, isNewest ? { ...theirs, value: ours.value } : { ...ours, syncedAt: null });
      reviews.delete(id);
    } else if (isSameVersion(theirs, ours)) {
      // Nothing has happened since the last run.
    } else if (!isLater(theirs, ours)) {
      next.set(id, { ...ours, syncedAt: null });
      reviews.delete(id);
    } else if (findSyncedSetting(id)?.isSafety) {
      const { value: remoteValue, updatedAt: remoteUpdatedAt, deviceId: remoteDeviceId } = theirs;
      reviews.set(id, { key: id, localValue, remoteValue, remoteUpdatedAt, remoteDeviceId });
      // Not sent over the account's while the question is open.
      const updatedAt = Number.isFinite(ours.updatedAt) ? ours.updatedAt : 0;
      next.set(id, { ...ours, updatedAt, syncedAt: updatedAt });
    } else {
      next.set(id, theirs);
      apply.set(id, theirs.value);
      reviews.delete(id);
    }
  }
  const seen = new Set(remote.map(({ id }) => id));
  // The account has never had these, or has been emptied since.
  for (const [id, { value, chosenAt }] of localChoices) {
    if (seen.has(id)) continue;
    const known = next.get(id) ?? { id, value, updatedAt: chosenAt, deviceId };
    next.set(id, { ...known, syncedAt: null });
  }
  return {
    ledger: next,
    apply,
    reviews: [...reviews.values()].sort((one, other) => (one.key < other.key ? -1 : 1)),
  };
}

/** What was chosen before this account came gives way to the account's, but not to a default that nobody chose. */
function neverShared({ value, chosenAt }: LocalChoice, theirs: SettingRecord, foundAt = chosenAt) {
  const counts = chosenAt !== foundAt || theirs.updatedAt === 0;
  return { value, updatedAt: counts ? chosenAt : Number.NEGATIVE_INFINITY };
}

const isSameVersion = (theirs: SettingRecord, ours: SettingRecord): boolean =>
  theirs.updatedAt === ours.updatedAt && theirs.deviceId === ours.deviceId && !needsPush(ours);

const isLater = (one: SettingRecord, other: SettingRecord): boolean =>
  one.updatedAt === other.updatedAt
    ? one.deviceId > other.deviceId
    : one.updatedAt > other.updatedAt;

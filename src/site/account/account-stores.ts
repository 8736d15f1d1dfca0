import type { Namespace } from '../storage/browser-database.ts';

/** What the device keeps of an account, and what the user is told of it. */
export interface AccountStoreRow {
  namespace: Namespace;
  /** A plural, as it stands in a sentence. */
  label: string;
  /** Comes back from the account when the user signs in here again. */
  recoverable: boolean;
  /** The user made these records, so the page names them before it deletes. */
  userVisible: boolean;
  /** The sync that can carry them to the account, as its card is called. */
  travelsWith?: string;
}

const row = (
  namespace: Namespace,
  label: string,
  about: { recoverable?: true; userVisible?: false; travelsWith?: string } = {},
): AccountStoreRow => ({ namespace, label, recoverable: false, userVisible: true, ...about });

/** Every store of an account's records. The sentences about where data is kept are made from it. */
export const ACCOUNT_STORES: readonly AccountStoreRow[] = [
  row('waypoint', 'waypoints', { travelsWith: 'waypoint sync' }),
  row('boat', 'boats', { travelsWith: 'settings sync' }),
  row('maintenance', 'maintenance entries'),
  row('passage', 'passages'),
  row('user_setting', 'chart settings', { recoverable: true, userVisible: false }),
  row('route', 'routes', { travelsWith: 'route sync' }),
  row('crew_connection', 'crew', { recoverable: true }),
  row('crew_invite', 'invitations', { recoverable: true }),
  row('crew_consent', 'queued crew consents', { userVisible: false }),
  row('offline_pack', 'downloaded charts', { recoverable: true, userVisible: false }),
];

const isLocalOnly = ({ userVisible, recoverable, travelsWith }: AccountStoreRow): boolean =>
  userVisible && !recoverable && !travelsWith;

export const localOnlyStores = (stores = ACCOUNT_STORES): AccountStoreRow[] =>
  stores.filter(isLocalOnly);

export const recoverableStores = (stores = ACCOUNT_STORES): AccountStoreRow[] =>
  stores.filter((each) => each.userVisible && each.recoverable && !each.travelsWith);

/** The labels that each sync can carry, in the order in which the syncs first appear. */
export function travellingLabels(stores = ACCOUNT_STORES): Map<string, string[]> {
  const groups = new Map<string, string[]>();
  for (const { userVisible, travelsWith, label } of stores) {
    if (!userVisible || !travelsWith) continue;
    groups.set(travelsWith, [...(groups.get(travelsWith) ?? []), label]);
  }
  return groups;
}

/** "a, b and c". */
export const joinLabels = (labels: readonly string[]): string =>
  labels.length < 2 ? labels.join('') : `${labels.slice(0, -1).join(', ')} and ${labels.at(-1)}`;

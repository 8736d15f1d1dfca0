import { counted } from '../../../lib/counted.ts';
import { membersOf } from '../../../lib/unknown-values.ts';
import type { LastAccess } from '../../auth/signed-in-identity.ts';
import { BUILD_SETTINGS } from '../../build-settings.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import { joinLabels } from '../account-stores.ts';
import { forgetAccountData } from './account-teardown.ts';
import { isLeaving, noteLeaving } from './unfinished-leavings.ts';

/** What this device still has of accounts whose sign-in has ended without a sign-out. */
export interface LeftRecords {
  userIds: readonly string[];
  /** "52 waypoints and 1 route". */
  what: string;
}

/** Where one entry lies for each record, and what that is called. */
const KINDS = [
  { namespace: 'waypoint', noun: 'waypoint', place: '' },
  { namespace: 'route', noun: 'route', place: '' },
  { namespace: 'boat', noun: 'boat', place: '' },
  // Their tracks are long, and what the logbook lists of them is short.
  { namespace: 'passage', noun: 'passage', place: 'summary:' },
] as const;

/** Null when there is nothing. */
export async function findLeftRecords(
  { records }: Pick<HostPlatform, 'records'>,
  isAsked = (userId: string) => !isLeaving(userId),
): Promise<LeftRecords | null> {
  const owners = new Set<string>();
  const kinds: string[] = [];
  for (const { namespace, noun, place } of KINDS) {
    const keys = await records.keys(namespace);
    const there = new Set(keys.map((key) => key.slice(0, key.indexOf(':'))).filter(isAsked));
    let count = 0;
    for (const userId of there) {
      const kept = await records.getAll(namespace, `${userId}:${place}`);
      const living = kept.filter((value) => {
        const { record, summary } = membersOf(value);
        return typeof membersOf(record ?? summary).deletedAt !== 'number';
      });
      if (living.length > 0) owners.add(userId);
      count += living.length;
    }
    if (count > 0) kinds.push(counted(count, noun));
  }
  return owners.size > 0 ? { userIds: [...owners], what: joinLabels(kinds) } : null;
}

/**
 * The same of an account that was deleted on another device. The service says so only as long as the last
 * access token lives; later it looks like any session that has ended.
 */
export async function findDeletedElsewhere(
  platform: HostPlatform,
  { userId, accessToken }: LastAccess,
): Promise<LeftRecords | null> {
  const left = await findLeftRecords(platform, (owner) => owner === userId && !isLeaving(owner));
  if (!left) return null;
  const { backendUrl, backendAnonKey } = BUILD_SETTINGS;
  // The backend's client would end a sign-in that has begun meanwhile.
  const { json } = await platform.net.request({
    url: `${backendUrl.replace(/\/+$/, '')}/auth/v1/user`,
    method: 'GET',
    headers: { apikey: backendAnonKey, Authorization: `Bearer ${accessToken}` },
  });
  const { code, error_code: olderCode } = membersOf(json);
  return code === 'user_not_found' || olderCode === 'user_not_found' ? left : null;
}

/** Answers whether all of it is gone. What isn't is removed by the pages that open later. */
export async function removeLeftRecords(
  platform: HostPlatform,
  { userIds }: LeftRecords,
  endSignIn?: () => Promise<void>,
): Promise<boolean> {
  for (const userId of userIds) noteLeaving(userId);
  // Those pages would take the account for one that is back.
  await endSignIn?.();
  const reports = await Promise.all(userIds.map((userId) => forgetAccountData(platform, userId)));
  return reports.every(({ ok }) => ok);
}

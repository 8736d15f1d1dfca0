/*
 * Reads, grants and withdraws a user's consent to one kind of sync, kept as a list of acts in the
 * backend. A change never edits an act: it first reads those there are, then adds one whose time
 * is worked out from them, and the status is derived from the whole list. Withdrawing also deletes
 * the uploaded rows, after the act is recorded. Which consent is meant, and which table it
 * governs, comes in as a slice.
 */
import { listOf } from '../../../lib/records.ts';
import { readDeviceId } from '../device-id.ts';
import type { HostPlatform } from '../platform.ts';
import { mintRowId } from '../uuid.ts';
import {
  type ConsentAct,
  clampedOccurredAt,
  decodeConsentAct,
  isGranted,
  mayUpload,
  toIsoTimestamp,
} from './consent-acts.ts';
import { SETTINGS_CONSENT_TEXT_VERSION } from './settings-consent-copy.ts';
import type { SyncSession } from './sync-session.ts';

/** What one consent governs. */
export interface ConsentSlice {
  /**
   * Used in the query, in the filter on its answer and in each new act, so the three have to
   * agree.
   */
  kind: string;
  textVersion: string;
  /** The backend's table of the copies. */
  table: string;
}

/**
 * `textVersion` goes into each act recorded for the slice and says which wording it belongs to.
 */
export const WAYPOINT_SLICE: ConsentSlice = {
  kind: 'waypoint_sync',
  textVersion: 'waypoint-sync-web/1 terms-2026-07-25 addendum-0.1-draft',
  table: 'waypoint',
};

export const ROUTE_SLICE: ConsentSlice = {
  kind: 'route_sync',
  textVersion: 'route-sync-web/1 terms-2026-08-05 addendum-0.1-draft',
  table: 'route',
};

export const SETTINGS_SLICE: ConsentSlice = {
  kind: 'settings_sync',
  textVersion: SETTINGS_CONSENT_TEXT_VERSION,
  table: 'user_setting',
};

/**
 * 'pending' is a grant that mayUpload doesn't accept yet. 'unreadable' means that the acts could
 * not be fetched, which must not be taken for 'off'.
 */
export type ConsentStatus = 'on' | 'pending' | 'off' | 'unreadable';

type Outcome = { ok: true } | { ok: false; reason: string };

export async function readConsentFor(
  slice: ConsentSlice,
  platform: HostPlatform,
  session: SyncSession,
  now = Date.now(),
): Promise<{ status: ConsentStatus; acts: ConsentAct[] }> {
  // A request that fails outright becomes null here and ends up as 'unreadable', like a refusal by
  // the server.
  const answer = await platform.net
    .request({
      url: `${session.restUrl}consent_event?kind=eq.${slice.kind}&order=occurred_at.asc`,
      method: 'GET',
      headers: headersOf(session),
    })
    .catch(() => null);
  if (!answer?.ok || !Array.isArray(answer.json)) return { status: 'unreadable', acts: [] };
  // Rows that can't be decoded are dropped one by one, so a single bad row doesn't make the rest
  // unreadable.
  const acts = listOf(answer.json)
    .map((row) => decodeConsentAct(row, now))
    .filter((act) => act !== null)
    .filter(({ kind }) => kind === slice.kind);
  // mayUpload is asked first; 'pending' is reached only when it says no and isGranted says yes.
  return { status: mayUpload(acts) ? 'on' : isGranted(acts) ? 'pending' : 'off', acts };
}

export async function grantConsent(
  slice: ConsentSlice,
  platform: HostPlatform,
  session: SyncSession,
  now = Date.now(),
): Promise<Outcome> {
  // The acts are needed to date the new one, so a grant is refused when they can't be read.
  const { status, acts } = await readConsentFor(slice, platform, session, now);
  if (status === 'unreadable') return { ok: false, reason: 'consent-unreadable' };
  return recordAct(slice, platform, session, { granted: true, acts, now });
}

/** Ends a consent, unless it has ended already, and deletes what was uploaded under it. */
export async function withdrawConsent(
  slice: ConsentSlice,
  platform: HostPlatform,
  session: SyncSession,
  now = Date.now(),
): Promise<Outcome> {
  const { status, acts } = await readConsentFor(slice, platform, session, now);
  // An unreadable status doesn't stop a withdrawal: it is recorded with an empty list of acts and
  // checked again at the end.
  if (status !== 'off') {
    const recorded = await recordAct(slice, platform, session, { granted: false, acts, now });
    // Returning here leaves the uploaded rows in place: nothing is deleted before the withdrawal
    // is on record.
    if (!recorded.ok) return recorded;
  }
  // Runs for 'off' too, which is what makes a retry work. If the deletion answers 503, the caller
  // gets 'purge-failed-503'; the next call finds 'off', records nothing more and deletes again.
  const answer = await platform.net.request({
    url: `${session.restUrl}${slice.table}?user_id=eq.${encodeURIComponent(session.userId)}`,
    method: 'DELETE',
    headers: { ...headersOf(session), Prefer: 'return=minimal' },
  });
  if (!answer.ok) return { ok: false, reason: `purge-failed-${answer.status}` };
  if (status !== 'unreadable') return { ok: true };
  // A grant from a fast clock, which nobody could see, may still outrank the withdrawal.
  const after = await readConsentFor(slice, platform, session, now);
  // Anything but 'off' is reported as a failure, although the act was recorded and the rows were
  // deleted.
  return after.status === 'off' ? { ok: true } : { ok: false, reason: 'consent-unreadable' };
}

async function recordAct(
  slice: ConsentSlice,
  platform: HostPlatform,
  session: SyncSession,
  { granted, acts, now }: { granted: boolean; acts: readonly ConsentAct[]; now: number },
): Promise<Outcome> {
  // `now` is adjusted against the acts already read, so the list passed in bears on how the new
  // act is dated.
  const row = {
    id: mintRowId(),
    user_id: session.userId,
    kind: slice.kind,
    granted,
    occurred_at: toIsoTimestamp(clampedOccurredAt(now, acts)),
    consent_text_version: slice.textVersion,
    device_id: await readDeviceId(platform.kv),
  };
  const answer = await platform.net.request({
    url: `${session.restUrl}consent_event`,
    method: 'POST',
    headers: { ...headersOf(session), Prefer: 'return=minimal' },
    body: JSON.stringify([row]),
  });
  // A row that is there already has been written by an answer that got lost.
  if (answer.ok || answer.status === 409) return { ok: true };
  return { ok: false, reason: `consent-insert-${answer.status}` };
}

export const grantSettingsSync = (
  platform: HostPlatform,
  session: SyncSession,
  now?: number,
): Promise<Outcome> => grantConsent(SETTINGS_SLICE, platform, session, now);

const headersOf = ({ anonKey, accessToken }: SyncSession): Record<string, string> => ({
  apikey: anonKey,
  Authorization: `Bearer ${accessToken}`,
  'Content-Type': 'application/json',
});

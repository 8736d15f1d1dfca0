import { listOf } from '../../lib/unknown-values.ts';
import type { NetAnswer, NetRequest } from '../device/net-client.ts';
import { accountRecords } from '../records/account-records.ts';
import { forgetOwnKey } from '../records/forget-own-key.ts';
import { forgetSync, parseSynced } from '../records/synced-record.ts';
import type { Namespace } from '../storage/browser-database.ts';
import { readDeviceId } from '../storage/device-id.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { mintRowId } from '../storage/uuid.ts';
import {
  type ConsentAct,
  clampedOccurredAt,
  decodeConsentAct,
  isGranted,
  lastGrant,
  mayUpload,
  toIsoTimestamp,
} from './consent-acts.ts';
import { ROUTE_CONSENT_TEXT_VERSION } from './route-consent-words.ts';
import {
  SETTINGS_CONSENT_KIND,
  SETTINGS_CONSENT_TEXT_VERSION,
} from './settings/settings-consent-words.ts';
import { SettingsStore } from './settings/settings-store.ts';
import type { SyncSession } from './sync-session.ts';
import { WAYPOINT_CONSENT_TEXT_VERSION } from './waypoint-consent-words.ts';
import {
  beginWithdrawal,
  endWithdrawal,
  isWithdrawing,
  noteGrant,
  withdrawnAt,
} from './withdrawal-latch.ts';

/** What one consent governs. */
export interface ConsentSlice {
  kind: string;
  textVersion: string;
  /** The backend's table of the copies. */
  table: 'waypoint' | 'route' | 'user_setting';
  /** Under it stands whose withdrawal has begun and isn't finished. */
  latchKey: string;
  /** Forgets which records the backend has, and how far its table was read. */
  forgetCopies(platform: HostPlatform, userId: string): Promise<void>;
}

/** The same of marks or of routes. */
export interface RecordSlice extends ConsentSlice {
  table: 'waypoint' | 'route';
  /** Under it stands how far this device has got with the table. */
  cursorKey: string;
}

export const WAYPOINT_SLICE: RecordSlice = {
  kind: 'waypoint_sync',
  textVersion: WAYPOINT_CONSENT_TEXT_VERSION,
  table: 'waypoint',
  latchKey: 'dudariva.sync.waypoint.withdrawal-pending',
  cursorKey: 'dudariva.sync.waypoint',
  forgetCopies: forgetRecordsSync('waypoint', 'dudariva.sync.waypoint'),
};

export const ROUTE_SLICE: RecordSlice = {
  kind: 'route_sync',
  textVersion: ROUTE_CONSENT_TEXT_VERSION,
  table: 'route',
  latchKey: 'dudariva.sync.route.withdrawal-pending',
  cursorKey: 'dudariva.sync.route',
  forgetCopies: forgetRecordsSync('route', 'dudariva.sync.route'),
};

export const SETTINGS_SLICE: ConsentSlice = {
  kind: SETTINGS_CONSENT_KIND,
  textVersion: SETTINGS_CONSENT_TEXT_VERSION,
  table: 'user_setting',
  latchKey: 'dudariva.sync.settings.withdrawal-pending',
  forgetCopies: (platform, userId) => new SettingsStore(platform).forgetCopies(userId),
};

export type ConsentStatus = 'on' | 'pending' | 'off' | 'unreadable';

/**
 * The reason is "consent-unreadable", "still-on", or "consent-insert-" or "purge-failed-" with the status, which is 0
 * when no answer came.
 */
export type ConsentOutcome = { ok: true } | { ok: false; reason: string };

export interface ConsentRead {
  status: ConsentStatus;
  acts: readonly ConsentAct[];
  /** The backend no longer takes the session's token. */
  isRefused?: boolean;
  /** Nobody answered. */
  isSilent?: boolean;
}

export async function readConsentFor(
  slice: ConsentSlice,
  platform: HostPlatform,
  session: SyncSession,
  now = Date.now(),
): Promise<ConsentRead> {
  const answer = await ask(platform, {
    url: `${session.restUrl}consent_event?kind=eq.${slice.kind}&order=occurred_at.asc`,
    method: 'GET',
    headers: syncHeaders(session),
  });
  if (!answer.ok || !Array.isArray(answer.json)) {
    const { status } = answer;
    return { status: 'unreadable', acts: [], isRefused: status === 401, isSilent: status === 0 };
  }
  const acts = listOf(answer.json)
    .map((row) => decodeConsentAct(row, now))
    .filter((act) => act !== null)
    .filter(({ kind }) => kind === slice.kind);
  await noteGrant(platform.kv, slice.latchKey, session.userId, lastGrant(acts));
  return { status: mayUpload(acts) ? 'on' : isGranted(acts) ? 'pending' : 'off', acts };
}

export async function grantConsent(
  slice: ConsentSlice,
  platform: HostPlatform,
  session: SyncSession,
  now = Date.now(),
): Promise<ConsentOutcome> {
  // Left unfinished, it would take this consent back the next time it is resumed.
  const finished = await resumeWithdrawalFor(slice, platform, session, now);
  if (finished && !finished.ok) return finished;
  const { status, acts } = await readConsentFor(slice, platform, session, now);
  if (status === 'unreadable') return UNREADABLE;
  const occurredAt = clampedOccurredAt(now, acts);
  const recorded = await recordAct(slice, platform, session, { granted: true, occurredAt });
  if (recorded.ok) await noteGrant(platform.kv, slice.latchKey, session.userId, occurredAt);
  return recorded;
}

/**
 * Ends a consent and deletes what was uploaded under it. Nothing more is uploaded from the first moment
 * on; what couldn't be finished is taken up by `resumeWithdrawalFor`.
 */
export async function withdrawConsent(
  slice: ConsentSlice,
  platform: HostPlatform,
  session: SyncSession,
  now = Date.now(),
  isAgain = false,
): Promise<ConsentOutcome> {
  const begin = () => beginWithdrawal(platform.kv, slice.latchKey, session.userId, now);
  await begin();
  const consent = await readConsentFor(slice, platform, session, now);
  // What was turned on before this moment is ended, also where only the account has known of it.
  await begin();
  // On a full disk no later time can be kept, and the sync stays on.
  const pressAgain = async () =>
    isAgain ? STILL_ON : withdrawConsent(slice, platform, session, now, true);
  return finishWithdrawal(slice, platform, session, now, consent, pressAgain);
}

/** Null when there is nothing to finish. */
export async function resumeWithdrawalFor(
  slice: ConsentSlice,
  platform: HostPlatform,
  session: SyncSession,
  now = Date.now(),
): Promise<ConsentOutcome | null> {
  if (!(await isWithdrawing(platform.kv, slice.latchKey, session.userId))) return null;
  const consent = await readConsentFor(slice, platform, session, now);
  return finishWithdrawal(slice, platform, session, now, consent, async () => {
    await endWithdrawal(platform.kv, slice.latchKey, session.userId);
    return { ok: true };
  });
}

async function finishWithdrawal(
  slice: ConsentSlice,
  platform: HostPlatform,
  session: SyncSession,
  now: number,
  consent: ConsentRead,
  /** It was turned on again since, on another device: the copies may be wanted. */
  whenOutranked: () => Promise<ConsentOutcome>,
): Promise<ConsentOutcome> {
  const { kv } = platform;
  const { latchKey } = slice;
  const { userId } = session;
  const decidedAt =
    (await withdrawnAt(kv, latchKey, userId)) ?? clampedOccurredAt(now, consent.acts);
  const isOutranked = ({ acts }: ConsentRead) => lastGrant(acts) > decidedAt;
  if (consent.status !== 'off' && !isOutranked(consent)) {
    const act = { granted: false, occurredAt: decidedAt };
    const recorded = await recordAct(slice, platform, session, act);
    if (!recorded.ok) return recorded;
  }
  const known =
    consent.status === 'unreadable' ? await readConsentFor(slice, platform, session, now) : consent;
  if (known.status === 'unreadable') return UNREADABLE;
  if (isOutranked(known)) return whenOutranked();
  const purged = await ask(platform, {
    url: `${session.restUrl}${slice.table}?user_id=eq.${encodeURIComponent(userId)}`,
    method: 'DELETE',
    headers: { ...syncHeaders(session), Prefer: 'return=minimal' },
  });
  if (!purged.ok) return { ok: false, reason: `purge-failed-${purged.status}` };
  await slice.forgetCopies(platform, userId);
  await endWithdrawal(kv, latchKey, userId);
  return { ok: true };
}

async function recordAct(
  slice: ConsentSlice,
  platform: HostPlatform,
  session: SyncSession,
  { granted, occurredAt }: { granted: boolean; occurredAt: number },
): Promise<ConsentOutcome> {
  const row = {
    id: mintRowId(),
    user_id: session.userId,
    kind: slice.kind,
    granted,
    occurred_at: toIsoTimestamp(occurredAt),
    consent_text_version: slice.textVersion,
    device_id: await readDeviceId(platform.kv),
  };
  const answer = await ask(platform, {
    url: `${session.restUrl}consent_event`,
    method: 'POST',
    headers: { ...syncHeaders(session), Prefer: 'return=minimal' },
    body: JSON.stringify([row]),
  });
  // A row that is there already has been written by an answer that got lost.
  if (answer.ok || answer.status === 409) return { ok: true };
  return { ok: false, reason: `consent-insert-${answer.status}` };
}

const UNREADABLE: ConsentOutcome = { ok: false, reason: 'consent-unreadable' };
const STILL_ON: ConsentOutcome = { ok: false, reason: 'still-on' };
const NO_ANSWER = { ok: false, status: 0, json: null };

const ask = (
  { net }: HostPlatform,
  request: NetRequest,
): Promise<Pick<NetAnswer, 'ok' | 'status' | 'json'>> =>
  net.request(request).catch(() => NO_ANSWER);

export const syncHeaders = ({ anonKey, accessToken }: SyncSession): Record<string, string> => ({
  apikey: anonKey,
  Authorization: `Bearer ${accessToken}`,
  'Content-Type': 'application/json',
});

/** Every record then counts as one that the backend has never had. */
function forgetRecordsSync(
  namespace: Exclude<Namespace, 'kv'>,
  cursorKey: string,
): ConsentSlice['forgetCopies'] {
  const storeOf = accountRecords(namespace, (value) => {
    const synced = parseSynced(value);
    return synced && { ...(value as object), ...synced };
  });
  return async (platform, userId) => {
    const store = storeOf(platform);
    const ids = (await store.list(userId)).map(({ id }) => id);
    await store.editMany(userId, ids, (record) => ({
      ok: true,
      record: record.syncedRev === null ? record : forgetSync(record),
    }));
    await forgetOwnKey(platform, cursorKey, userId);
  };
}

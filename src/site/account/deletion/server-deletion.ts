import { withinMs } from '../../../lib/within-ms.ts';
import type { BucketEntry, StorageBucket } from '../../backend/storage-bucket.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import {
  type ConsentSlice,
  ROUTE_SLICE,
  readConsentFor,
  SETTINGS_SLICE,
  WAYPOINT_SLICE,
  withdrawConsent,
} from '../../sync/consent-records.ts';
import type { SyncSession } from '../../sync/sync-session.ts';
import { endWithdrawal, isWithdrawing } from '../../sync/withdrawal-latch.ts';

/** A dead line behind a living router answers nothing at all. */
const ANSWER_WAIT_MS = 30_000;

const DEEPEST_FOLDER = 4;

export const MAINTENANCE_PHOTO_BUCKET = 'maintenance-photos';

const of = (column: string) => (userId: string) => `${column}=eq.${userId}`;
const ofEither = (one: string, other: string) => (userId: string) =>
  `or=(${one}.eq.${userId},${other}.eq.${userId})`;

/** What the backend holds of a user, table by table. What hangs on other rows goes before them. */
export const SERVER_DOMAINS: readonly {
  table: string;
  label: string;
  filter(userId: string): string;
}[] = [
  { table: 'passage_share', label: 'shared passages', filter: of('recipient_user_id') },
  { table: 'passage_track', label: 'recorded tracks', filter: of('user_id') },
  { table: 'passage_crew', label: 'passage crew', filter: ofEither('user_id', 'crew_user_id') },
  { table: 'route_share', label: 'shared routes', filter: of('sharer_user_id') },
  { table: 'passage', label: 'passages', filter: of('user_id') },
  { table: 'cruise', label: 'cruises', filter: of('user_id') },
  { table: 'crew_connection', label: 'crew', filter: ofEither('skipper_id', 'crew_id') },
  { table: 'crew_invite', label: 'invitations', filter: of('user_id') },
  { table: 'crew_stats', label: 'crew statistics', filter: of('user_id') },
  { table: 'maintenance_entry', label: 'maintenance records', filter: of('user_id') },
  { table: 'profile_sync', label: 'profile', filter: of('user_id') },
];

/** What was uploaded with the user's consent, which ends first: nothing must come again. */
export const CONSENT_DOMAINS: readonly { slice: ConsentSlice; label: string }[] = [
  { slice: WAYPOINT_SLICE, label: 'waypoints' },
  { slice: ROUTE_SLICE, label: 'routes' },
  { slice: SETTINGS_SLICE, label: 'settings' },
];

interface ServerDeletionReport {
  emptied: string[];
  failed: string[];
  /** Consents whose end may have reached the backend, though the rest failed: it will be finished. */
  ending: string[];
}

/** So many requests in a row without any answer, and there is no line. */
const SILENCES_MAX = 3;

/** Empties one after the other; one that is refused stops none of the others. */
export async function deleteServerData(
  platform: HostPlatform,
  session: SyncSession,
): Promise<ServerDeletionReport> {
  const emptied: string[] = [];
  const failed: string[] = [];
  let silences = 0;
  const empty = async (label: string, act: () => Promise<{ ok: boolean; isSilent?: boolean }>) => {
    const silent = { ok: false, isSilent: true };
    const isCut = silences >= SILENCES_MAX;
    const { ok, isSilent } = isCut
      ? silent
      : await withinMs(ANSWER_WAIT_MS, act(), () => silent).catch(() => silent);
    silences = isSilent ? silences + 1 : 0;
    (ok ? emptied : failed).push(label);
  };
  const { kv } = platform;
  const { userId } = session;
  const unchanged: ConsentSlice[] = [];
  const ending = new Set<string>();
  for (const { slice, label } of CONSENT_DOMAINS) {
    await empty(label, async () => {
      // What the user has ended before stays ended, whatever becomes of this deletion.
      const wasEnding = await isWithdrawing(kv, slice.latchKey, userId);
      let isOn = wasEnding;
      if (!wasEnding) {
        // Not begun before the backend answers: else nobody could say what has become of it.
        const { status, isSilent } = await readConsentFor(slice, platform, session);
        if (status === 'unreadable') return { ok: false, isSilent };
        isOn = status !== 'off';
      }
      // From here on its end may be recorded, also when nobody waits for the answer any more.
      if (isOn) ending.add(label);
      const outcome = await withdrawConsent(slice, platform, session);
      if (outcome.ok) {
        ending.delete(label);
        return { ok: true };
      }
      if (!wasEnding && (!isOn || /^consent-insert-4/.test(outcome.reason))) {
        ending.delete(label);
        unchanged.push(slice);
      }
      return { ok: false, isSilent: outcome.reason.endsWith('-0') };
    });
  }
  for (const { table, label, filter } of SERVER_DOMAINS) {
    const url = `${session.restUrl}${table}?${filter(encodeURIComponent(userId))}`;
    const headers = restDeleteHeaders(session);
    await empty(label, () => platform.net.request({ url, method: 'DELETE', headers }));
  }
  if (emptied.length === 0) {
    // The user is told that nothing was changed, so no sync may end later.
    for (const { latchKey } of unchanged) await endWithdrawal(kv, latchKey, userId);
  }
  return { emptied, failed, ending: [...ending] };
}

const restDeleteHeaders = ({ anonKey, accessToken }: SyncSession): Record<string, string> => ({
  apikey: anonKey,
  Authorization: `Bearer ${accessToken}`,
  'Content-Type': 'application/json',
  Prefer: 'return=minimal',
});

/**
 * Removes the user's photographs, in whichever folder of theirs. A listing may give a part of them only,
 * so it is asked for until nothing is left. False when something is.
 */
export async function deleteMaintenancePhotos(
  bucket: StorageBucket,
  userId: string,
): Promise<boolean> {
  try {
    for (;;) {
      const paths = await filesIn(bucket, userId);
      if (paths.length === 0) return true;
      // Rows that somebody may see and not remove would keep us here for ever.
      if ((await bucket.remove(paths)) === 0) return false;
    }
  } catch (error) {
    console.warn('[account] the photographs could not be deleted', error);
    return false;
  }
}

async function filesIn(bucket: StorageBucket, folder: string, depth = 0): Promise<string[]> {
  const pathOf = ({ name }: BucketEntry) => `${folder}/${name}`;
  const entries = await bucket.list(folder);
  const files = entries.filter(({ id }) => id !== null).map(pathOf);
  if (depth === DEEPEST_FOLDER) return files;
  for (const each of entries.filter(({ id }) => id === null)) {
    files.push(...(await filesIn(bucket, pathOf(each), depth + 1)));
  }
  return files;
}

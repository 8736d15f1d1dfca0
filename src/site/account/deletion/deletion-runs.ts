import { membersOf } from '../../../lib/unknown-values.ts';
import { withinMs } from '../../../lib/within-ms.ts';
import type { BackendClient } from '../../backend/backend-client.ts';
import { askFunction, type FunctionAccess, isSuccess } from '../../backend/function-exchange.ts';
import { whileResting, whileUploadsRest } from '../../records/account-work.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import type { SyncSession } from '../../sync/sync-session.ts';
import { endWithdrawal } from '../../sync/withdrawal-latch.ts';
import { clearRecords, forgetAccountData } from './account-teardown.ts';
import {
  CONSENT_DOMAINS,
  deleteMaintenancePhotos,
  deleteServerData,
  MAINTENANCE_PHOTO_BUCKET,
} from './server-deletion.ts';

export type DataDeletionOutcome =
  | { kind: 'done' }
  /** Nothing was deleted; but the end of these consents may have been recorded, and will be finished. */
  | { kind: 'failed'; ending: readonly string[] }
  | { kind: 'partial'; failed: readonly string[] };

/** `unknown`: the answer was lost, and nobody can say now whether the account is still there. */
export type AccountDeletionFailure =
  'unconfigured' | 'unreachable' | 'unauthenticated' | 'server' | 'unknown';

export type AccountDeletionOutcome =
  { kind: 'done'; localFailed: boolean } | { kind: 'failed'; reason: AccountDeletionFailure };

const ANSWER_WAIT_MS = 60_000;
const LOOK_WAIT_MS = 10_000;

/**
 * Deletes what the backend and this browser hold of the user, whose account stays. No tab uploads anything
 * meanwhile; what the user does, and records, goes on until the records here go, which takes a moment.
 */
export function deleteMyData(
  platform: HostPlatform,
  session: SyncSession,
  client: Pick<BackendClient, 'bucket'>,
): Promise<DataDeletionOutcome> {
  const { userId } = session;
  return whileUploadsRest(userId, async () => {
    const report = await deleteServerData(platform, session);
    // The user is told that nothing was deleted, so the photographs must stay as well.
    if (report.emptied.length === 0) return { kind: 'failed', ending: report.ending };
    const photographs = client.bucket(MAINTENANCE_PHOTO_BUCKET);
    const hasPhotographs = !(await deleteMaintenancePhotos(photographs, userId));
    const { ok: isForgotten } = await whileResting(userId, 'records', () =>
      clearRecords(platform, userId),
    );
    const failed = [
      ...report.failed,
      ...(hasPhotographs ? ['maintenance photographs'] : []),
      ...(isForgotten ? [] : ["this browser's copy"]),
    ];
    return failed.length === 0 ? { kind: 'done' } : { kind: 'partial', failed };
  });
}

/** Deletes the account, then this browser's copy of it, once the backend has confirmed the deletion. */
export async function deleteMyAccount(
  platform: HostPlatform,
  userId: string,
  access: FunctionAccess | null,
  client: Pick<BackendClient, 'auth'> | null,
): Promise<AccountDeletionOutcome> {
  const reason = await whileUploadsRest(userId, () => requestAccountDeletion(access, client));
  if (reason) return { kind: 'failed', reason };
  // Withdrawals that were cut off went with the account; nothing must try to finish them.
  for (const { slice } of CONSENT_DOMAINS) {
    await endWithdrawal(platform.kv, slice.latchKey, userId);
  }
  const { ok } = await forgetAccountData(platform, userId);
  return { kind: 'done', localFailed: !ok };
}

/** Null when the account is gone. */
export async function requestAccountDeletion(
  access: FunctionAccess | null,
  client: Pick<BackendClient, 'auth'> | null,
): Promise<AccountDeletionFailure | null> {
  if (!access || !client) return 'unconfigured';
  let token: string | null;
  try {
    token = await access.accessToken();
  } catch {
    // The request never left this device.
    return 'unreachable';
  }
  if (token === null) return 'unauthenticated';
  const question = { name: 'delete-account', method: 'POST', timeoutMs: ANSWER_WAIT_MS } as const;
  const answer = await askFunction({ ...access, accessToken: async () => token }, question);
  if (answer.kind === 'answered') {
    const { deleted } = membersOf(answer.body);
    if (isSuccess(answer.status) && deleted === true) return null;
    if (isSuccess(answer.status)) return 'server';
  }
  // An earlier try, or this one, may have gone through though its answer was lost.
  const isThere = await accountIsThere(client, token);
  if (isThere === null) return 'unknown';
  if (!isThere) return null;
  if (answer.kind !== 'answered') return 'unreachable';
  return answer.status === 401 ? 'unauthenticated' : 'server';
}

/** Null when the sign-in service doesn't say. */
async function accountIsThere(
  { auth }: Pick<BackendClient, 'auth'>,
  token: string,
): Promise<boolean | null> {
  const asked = auth.getUser(token).catch(() => null);
  const answer = await withinMs(LOOK_WAIT_MS, asked, () => null);
  if (!answer) return null;
  if (answer.data.user) return true;
  if (answer.error?.code === 'user_not_found') return false;
  // For a deleted account the service doesn't answer that the session has ended.
  return answer.error?.name === 'AuthSessionMissingError' ? true : null;
}

import { pageFunctions } from '../../auth/page-functions.ts';
import { mirlClient } from '../../backend/backend.ts';
import { hostPlatform } from '../../storage/host-platform.ts';
import { currentSyncSession } from '../../sync/sync-session.ts';
import {
  type AccountDeletionOutcome,
  type DataDeletionOutcome,
  deleteMyAccount,
  deleteMyData,
} from './deletion-runs.ts';
import { forgetWhereabouts } from './forget-whereabouts.ts';

/** The deletions, for whoever is signed in on this page. */

export async function deleteData(): Promise<DataDeletionOutcome> {
  const session = await currentSyncSession();
  return session && mirlClient
    ? deleteMyData(hostPlatform, session, mirlClient)
    : { kind: 'failed', ending: [] };
}

export async function deleteAccount(userId: string): Promise<AccountDeletionOutcome> {
  const outcome = await deleteMyAccount(hostPlatform, userId, pageFunctions, mirlClient);
  if (outcome.kind === 'done') await forgetWhereabouts(hostPlatform);
  return outcome;
}

import { mirlClient } from '../sync/backend.ts';
import { currentSyncSession } from '../sync/engine/sync-session.ts';
import { hostPlatform } from '../sync/host-platform.ts';
import { pageFunctions } from '../sync/page-functions.ts';
import {
  type AccountDeletionOutcome,
  type DataDeletionOutcome,
  deleteMyAccount,
  deleteMyData,
} from './deletion-runs.ts';

/** The deletions, for whoever is signed in on this page. */

export async function deleteData(): Promise<DataDeletionOutcome> {
  const session = await currentSyncSession();
  return session && mirlClient
    ? deleteMyData(hostPlatform, session, mirlClient)
    : { kind: 'failed' };
}

export const deleteAccount = (userId: string): Promise<AccountDeletionOutcome> =>
  deleteMyAccount(hostPlatform, userId, pageFunctions, mirlClient);

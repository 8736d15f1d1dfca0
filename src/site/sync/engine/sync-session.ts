import { readSessionReach } from '../../auth/session-reach.ts';
import { mirlAnonKey, mirlClient, mirlRestUrl } from '../backend.ts';

/** What every exchange with the account's tables needs. */
export interface SyncSession {
  userId: string;
  accessToken: string;
  restUrl: string;
  anonKey: string;
}

/** Null when nobody is signed in or the build has no backend; fails when the session can't be confirmed now. */
export async function currentSyncSession(): Promise<SyncSession | null> {
  if (!mirlClient || !mirlRestUrl || !mirlAnonKey) return null;
  const reach = await readSessionReach();
  if (reach.kind === 'none') return null;
  if (reach.kind !== 'live') throw new Error('The DUDAriva account server could not be reached.');
  const { access_token: accessToken, user } = reach.session;
  return { userId: user.id, accessToken, restUrl: mirlRestUrl, anonKey: mirlAnonKey };
}

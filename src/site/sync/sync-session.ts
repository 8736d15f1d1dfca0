import { readSessionReach } from '../auth/session-reach.ts';
import { mirlAnonKey, mirlClient, mirlRestUrl } from '../backend/backend.ts';

/** What every exchange with the account's tables needs. */
export interface SyncSession {
  userId: string;
  accessToken: string;
  restUrl: string;
  anonKey: string;
}

export type NoSyncSession = 'unconfigured' | 'signed-out' | 'unreachable';

const REASONS: Readonly<Record<NoSyncSession, string>> = {
  unconfigured: 'The mirl Supabase project is not configured in this build.',
  'signed-out': 'Not signed in.',
  unreachable: 'The DUDAriva account server could not be reached.',
};

/** Nothing was asked of the account, and why. */
export class SyncUnavailableError extends Error {
  override name = 'SyncUnavailableError';
  readonly reason: NoSyncSession | 'withdrawal-pending';

  constructor(reason: NoSyncSession);
  constructor(reason: 'withdrawal-pending', message: string);
  constructor(reason: NoSyncSession | 'withdrawal-pending', message?: string) {
    super(message ?? REASONS[reason as NoSyncSession]);
    this.reason = reason;
  }
}

/** `refused`: a token that the backend no longer takes, though by a clock set back it is still good. */
export async function resolveSyncSession(
  refused?: string,
): Promise<{ ok: true; session: SyncSession } | { ok: false; reason: NoSyncSession }> {
  if (!mirlClient || !mirlRestUrl || !mirlAnonKey) return { ok: false, reason: 'unconfigured' };
  const reach = await readSessionReach({ refused });
  if (reach.kind === 'unreachable') return { ok: false, reason: 'unreachable' };
  if (reach.kind === 'none') return { ok: false, reason: 'signed-out' };
  const { access_token: accessToken, user } = reach.session;
  const session = { userId: user.id, accessToken, restUrl: mirlRestUrl, anonKey: mirlAnonKey };
  return { ok: true, session };
}

export async function requireSyncSession(): Promise<SyncSession> {
  const resolved = await resolveSyncSession();
  if (!resolved.ok) throw new SyncUnavailableError(resolved.reason);
  return resolved.session;
}

/** Null when nobody is signed in or the build has no backend; fails when the session can't be confirmed now. */
export async function currentSyncSession(): Promise<SyncSession | null> {
  const resolved = await resolveSyncSession();
  if (resolved.ok) return resolved.session;
  if (resolved.reason === 'unreachable') throw new SyncUnavailableError('unreachable');
  return null;
}

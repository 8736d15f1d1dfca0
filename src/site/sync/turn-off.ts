import { hostPlatform } from '../storage/host-platform.ts';
import { inTurnWithin } from '../storage/in-turn.ts';
import type { HostPlatform } from '../storage/platform.ts';
import {
  type ConsentOutcome,
  type ConsentRead,
  type ConsentSlice,
  readConsentFor,
  resumeWithdrawalFor,
  withdrawConsent,
} from './consent-records.ts';
import { SYNC_TURN } from './serve-requests.ts';
import { SETTINGS_TURN } from './settings/settings-turn.ts';
import { resolveSyncSession, type SyncSession, SyncUnavailableError } from './sync-session.ts';
import { stopSync } from './sync-worker-client.ts';
import { isWithdrawing } from './withdrawal-latch.ts';

/** A withdrawal waits for the runs of other tabs, which may have sent something already. */
const RUN_WAIT_MS = 30_000;

const TURNS: Readonly<Record<ConsentSlice['table'], string>> = {
  waypoint: SYNC_TURN,
  route: SYNC_TURN,
  user_setting: SETTINGS_TURN,
};

/** Ends one kind of sync and deletes its copies. */
export function turnOff(slice: ConsentSlice, session: SyncSession): Promise<ConsentOutcome> {
  if (slice.table !== 'user_setting') stopSync();
  return inOwnTurn(slice, () => withdrawConsent(slice, hostPlatform, session));
}

/** Finishes what was cut off of that, in whichever tab; null when there is nothing. */
export async function finishTurningOff(
  slice: ConsentSlice,
  session: SyncSession,
  platform = hostPlatform,
): Promise<ConsentOutcome | null> {
  // Most have nothing to finish, and wait for no run.
  if (!(await isWithdrawing(platform.kv, slice.latchKey, session.userId))) return null;
  return inOwnTurn(slice, () => resumeWithdrawalFor(slice, platform, session));
}

const inOwnTurn = <Answer>({ table }: ConsentSlice, act: () => Promise<Answer>) =>
  inTurnWithin(RUN_WAIT_MS, TURNS[table], act);

/** For a run that has its turn: finishes a withdrawal that was cut off. As long as that fails nothing of its kind may run. */
export async function needNoWithdrawal(
  slice: ConsentSlice,
  session: SyncSession,
  platform: HostPlatform,
): Promise<void> {
  const finished = await resumeWithdrawalFor(slice, platform, session);
  if (!finished || finished.ok) return;
  const kind = { waypoint: 'Waypoint', route: 'Route', user_setting: 'Settings' }[slice.table];
  throw new SyncUnavailableError(
    'withdrawal-pending',
    `${kind} sync was turned off and the server copies are still being deleted.`,
  );
}

/** What the user has decided, also when the session has to be renewed first. */
export async function readOwnConsent(
  slice: ConsentSlice,
  session: SyncSession,
): Promise<ConsentRead> {
  const read = await readConsentFor(slice, hostPlatform, session);
  if (!read.isRefused) return read;
  const renewed = await resolveSyncSession(session.accessToken);
  return renewed.ok ? readConsentFor(slice, hostPlatform, renewed.session) : read;
}

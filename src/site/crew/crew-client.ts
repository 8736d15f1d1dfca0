import { forgetStoredSession } from '../auth/session-reach.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { resolveSyncSession, SyncUnavailableError } from '../sync/sync-session.ts';
import { sendWorkerRequest } from '../sync/sync-worker-client.ts';
import { recordCrewAnswer } from './crew-answers.ts';
import {
  CLAIM_UNAUTHORISED,
  type ClaimOutcome,
  type CrewConsentEvent,
  type CrewInviteRecord,
} from './crew-records.ts';
import type { CrewSyncOutcome, MintOutcome, RevokeOutcome } from './crew-sync-engine.ts';
import type { InviteKind } from './crew-token.ts';
import { type CrewView, readCrewView, type UnknownReason } from './crew-view.ts';
import { REFUSALS } from './crew-words.ts';

/** What the crew screens do. Answers are kept on the device at once; tokens need the server. */

export type CrewActionResult<Value = void> =
  { kind: 'done'; value: Value } | { kind: 'refused'; message: string };

type Answering = (
  userId: string,
  connectionId: string,
  now: Date,
) => Promise<CrewActionResult<{ synced: boolean }>>;

const answering =
  (state: CrewConsentEvent['state']): Answering =>
  async (userId, connectionId, now) => {
    const refusal = await recordCrewAnswer(
      hostPlatform,
      userId,
      connectionId,
      state,
      now.getTime(),
    );
    if (refusal) return { kind: 'refused', message: REFUSALS[refusal] };
    const { kind } = await reconcileCrew(now.getTime());
    return { kind: 'done', value: { synced: kind === 'synced' } };
  };

export const acceptConnection = answering('accepted');
export const declineConnection = answering('declined');
export const withdrawConnection = answering('withdrawn');

export async function reconcileCrew(
  now = Date.now(),
): Promise<{ kind: 'synced' } | { kind: 'failed'; reason: UnknownReason }> {
  try {
    const { ok } = await sendWorkerRequest<CrewSyncOutcome>({ type: 'crew-sync', now });
    return ok ? { kind: 'synced' } : { kind: 'failed', reason: 'unreadable' };
  } catch (failure) {
    const reason = failure instanceof SyncUnavailableError ? failure.reason : null;
    const isKnown = reason === 'unconfigured' || reason === 'signed-out';
    return { kind: 'failed', reason: isKnown ? reason : 'unreadable' };
  }
}

/** `failedCycle`: the caller has just seen that the server can't be asked. */
export async function loadCrew(
  userId: string,
  { reconcile = true, failedCycle = false } = {},
): Promise<CrewView> {
  let reason: UnknownReason | null = failedCycle ? 'unreadable' : null;
  if (reconcile) {
    const cycle = await reconcileCrew();
    reason = cycle.kind === 'failed' ? cycle.reason : null;
  }
  return readCrewView(hostPlatform, userId, reason);
}

export async function createInvite(
  kind: InviteKind,
  now: Date,
): Promise<CrewActionResult<CrewInviteRecord>> {
  try {
    const order = { type: 'crew-mint', now: now.getTime(), kind } as const;
    const outcome = await sendWorkerRequest<MintOutcome>(order);
    if (outcome.kind === 'minted') return { kind: 'done', value: outcome.invite };
    return refuse(kind === 'crew' ? 'crewNotMade' : 'referralNotMade');
  } catch (failure) {
    return refuseAfter(failure);
  }
}

export async function revokeInvite(inviteId: string, now: Date): Promise<CrewActionResult> {
  try {
    const order = { type: 'crew-revoke', inviteId, now: now.getTime() } as const;
    const outcome = await sendWorkerRequest<RevokeOutcome>(order);
    return outcome.kind === 'revoked' ? { kind: 'done', value: undefined } : refuse('notCancelled');
  } catch (failure) {
    return refuseAfter(failure);
  }
}

export async function claimInvite(token: string): Promise<ClaimOutcome> {
  let accessToken = '';
  const ask = () =>
    sendWorkerRequest<ClaimOutcome>({ type: 'crew-claim', token }, async (session) => {
      accessToken = session.accessToken;
    });
  try {
    let outcome = await ask();
    if (outcome.kind === 'unreadable' && outcome.message === CLAIM_UNAUTHORISED) {
      // The device may think that the session is good, by a clock of its own.
      const renewed = await resolveSyncSession(accessToken);
      if (!renewed.ok) throw new SyncUnavailableError(renewed.reason);
      outcome = await ask();
    }
    // The crew page then has the connection at once.
    if ('connectionId' in outcome) await reconcileCrew();
    return outcome;
  } catch (failure) {
    const reason = failure instanceof SyncUnavailableError ? failure.reason : null;
    if (reason === 'unconfigured') return { kind: 'unavailable' };
    if (reason === 'signed-out') {
      // The sign-in page would send somebody who seems to be signed in straight back.
      await forgetStoredSession();
      return { kind: 'signed-out' };
    }
    return { kind: 'unreadable', message: 'claim could not be sent' };
  }
}

const refuse = (why: keyof typeof REFUSALS) =>
  ({ kind: 'refused', message: REFUSALS[why] }) as const;

function refuseAfter(failure: unknown) {
  const reason = failure instanceof SyncUnavailableError ? failure.reason : null;
  return refuse(reason === 'unconfigured' || reason === 'signed-out' ? reason : 'notSaved');
}

import { withinMs } from '../../lib/within-ms.ts';
import { readSessionReach } from '../auth/session-reach.ts';
import { lastSettingsSync, requestSettingsSync } from '../sync/settings/request-settings-sync.ts';
import type { SettingsSyncOutcome } from '../sync/settings/settings-engine.ts';
import { startSettingsSyncTrigger } from '../sync/settings/settings-sync-trigger.ts';
import { SyncUnavailableError } from '../sync/sync-session.ts';

/** How the boats on this device stand to those on the account. */
export type GarageSyncStatus =
  | {
      kind: 'current';
      awaitingConsent: boolean;
      tooLarge: boolean;
      /** The boat in force has other safety figures elsewhere, which wait for the user's answer. */
      isAsking: boolean;
      /** The boat in force was removed elsewhere, and is still here. */
      isRemoved: boolean;
    }
  | { kind: 'off' | 'offline' | 'unreachable' | 'stopping' | 'unavailable' };

/** What is known soon, and what is known in the end. Neither ever fails. */
export interface GarageSyncCheck {
  first: Promise<GarageSyncStatus>;
  settled: Promise<GarageSyncStatus>;
}

const GARAGE_SYNC_DEADLINE_MS = 20_000;

const isOffline = (): boolean => navigator.onLine === false;

/** Syncs the boats once, and says how that went. */
export function checkGarageSync(sync = requestSettingsSync): GarageSyncCheck {
  const settled = probe(sync).catch(classifyThrow);
  return {
    first: withinMs(GARAGE_SYNC_DEADLINE_MS, settled, () => ({ kind: 'unreachable' })),
    settled,
  };
}

/** Tells how every later exchange went, whoever asked for it, and has each change of a boat cause one. */
export function followGarageSync(tell: (status: GarageSyncStatus) => void): () => void {
  const endOutcomes = lastSettingsSync.subscribe(() => {
    const last = lastSettingsSync.get();
    if (last) tell('outcome' in last ? classifyOutcome(last.outcome) : classifyThrow(last.failure));
  });
  const endTrigger = startSettingsSyncTrigger();
  return () => {
    endOutcomes();
    endTrigger();
  };
}

async function probe(sync: typeof requestSettingsSync): Promise<GarageSyncStatus> {
  if (isOffline()) return { kind: 'offline' };
  const reach = await readSessionReach();
  if (reach.kind === 'none') return { kind: 'unavailable' };
  if (reach.kind === 'unreachable') return { kind: isOffline() ? 'offline' : 'unreachable' };
  return classifyOutcome(await sync());
}

function classifyOutcome(outcome: SettingsSyncOutcome): GarageSyncStatus {
  const { ok, reason, garageAwaitingConsent, garageTooLarge, isAskingForBoat, isBoatRemoved } =
    outcome;
  if (reason === 'not-granted') return { kind: 'off' };
  if (!ok) return { kind: 'unreachable' };
  return {
    kind: 'current',
    awaitingConsent: garageAwaitingConsent,
    tooLarge: garageTooLarge,
    isAsking: isAskingForBoat,
    isRemoved: isBoatRemoved,
  };
}

function classifyThrow(failure: unknown): GarageSyncStatus {
  const reason = failure instanceof SyncUnavailableError ? failure.reason : null;
  if (reason === 'withdrawal-pending') return { kind: 'stopping' };
  if (reason === 'signed-out' || reason === 'unconfigured') return { kind: 'unavailable' };
  return { kind: isOffline() ? 'offline' : 'unreachable' };
}

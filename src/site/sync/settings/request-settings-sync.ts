/*
 * Runs one exchange at a time while holding SETTINGS_TURN, the turn that the answers to reviews
 * take as well. The session comes from atWork, and consent is looked at inside the turn, before
 * the engine starts. How it ended goes both to the caller and into `last`, a failure included, so
 * a page that didn't ask can still show it.
 */
import { createValueStore, type ReadStore } from '../../../lib/value-store.ts';
import { inTurnWithin } from '../../storage/in-turn.ts';
import { SETTINGS_SLICE } from '../consent-records.ts';
import { nudged } from '../nudge.ts';
import { resolveSyncSession } from '../sync-session.ts';
import { atWork } from '../sync-worker-client.ts';
import { needNoWithdrawal } from '../turn-off.ts';
import { SettingsSyncEngine, type SettingsSyncOutcome } from './settings-engine.ts';
import { SETTINGS_TURN } from './settings-turn.ts';

const SETTINGS_QUEUE_WAIT_MS = 30_000;

type LastSync = { outcome: SettingsSyncOutcome } | { failure: unknown } | null;

const last = createValueStore<LastSync>(null);

/** How the last exchange in this page went, or what broke it off. */
export const lastSettingsSync: ReadStore<LastSync> = last;

/** Exchanges settings and boats with the account, on this page: they are applied here. */
export const requestSettingsSync = nudged(async () => {
  const outcome = await atWork((session, platform) =>
    inTurnWithin(SETTINGS_QUEUE_WAIT_MS, SETTINGS_TURN, async () => {
      await needNoWithdrawal(SETTINGS_SLICE, session, platform);
      const engine = new SettingsSyncEngine(platform);
      const first = await engine.sync(session);
      // A refused session gets one more try with a renewed token, and that second result stands
      // whatever it is. Without a renewal the first refusal is returned as an outcome, not thrown.
      if (first.reason !== 'session-refused') return first;
      const renewed = await resolveSyncSession(session.accessToken);
      return renewed.ok ? engine.sync(renewed.session) : first;
    }),
  ).catch((failure) => {
    last.set({ failure });
    throw failure;
  });
  last.set({ outcome });
  return outcome;
});

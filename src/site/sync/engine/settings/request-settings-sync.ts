/*
 * Runs one settings sync with the session from `atWork`, inside a turn shared under SETTINGS_TURN.
 */
import { hostPlatform } from '../../host-platform.ts';
import { inTurnWithin } from '../../in-turn.ts';
import { atWork } from '../client.ts';
import { SETTINGS_SLICE } from '../consent-records.ts';
import { needNoWithdrawal } from '../turn-off.ts';
import { SettingsSyncEngine, type SettingsSyncOutcome } from './settings-engine.ts';
import { SETTINGS_TURN } from './settings-turn.ts';

/**
 * In milliseconds: 30 seconds.
 */
const SETTINGS_QUEUE_WAIT_MS = 30_000;

/** Exchanges settings and boats with the account, on this page: they are applied here. */
export const requestSettingsSync = (): Promise<SettingsSyncOutcome> =>
  atWork((session) =>
    inTurnWithin(SETTINGS_QUEUE_WAIT_MS, SETTINGS_TURN, async () => {
      // Asked inside the turn, right before the sync, because a withdrawal may have begun during
      // the wait.
      await needNoWithdrawal(SETTINGS_SLICE, session);
      return new SettingsSyncEngine(hostPlatform).sync(session);
    }),
  );

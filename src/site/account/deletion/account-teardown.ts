import { readDatabaseBridge } from '../../../desktop-bridge/desktop-bridge.ts';
import { withinMs } from '../../../lib/within-ms.ts';
import { ACTIVE_BOAT_KEY } from '../../boats/active-boat.ts';
import { PULL_STATE_KEY } from '../../crew/crew-store.ts';
import { openPassageTexts } from '../../logbook/open-passage-texts.ts';
import { VISIBILITY_KEY } from '../../marks/chart-visibility.ts';
import { cancelOvernight } from '../../offline/overnight/cancel-overnight.ts';
import { whileWorkRests } from '../../records/account-work.ts';
import { isOthersText } from '../../records/forget-own-key.ts';
import { forgetKeptCount } from '../../records/kept-count.ts';
import { announceRecordChange } from '../../records/record-changes.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import { dropReportsOf } from '../../support/use-report-outbox.ts';
import { ROUTE_SLICE, WAYPOINT_SLICE } from '../../sync/consent-records.ts';
import { grantKey } from '../../sync/withdrawal-latch.ts';
import { noteLeftPacks } from '../../tiles/packs/left-packs.ts';
import { PackStore } from '../../tiles/packs/pack-store.ts';
import { ACCOUNT_STORES } from '../account-stores.ts';
import { CONSENT_DOMAINS } from './server-deletion.ts';
import { endLeaving } from './unfinished-leavings.ts';

/** Texts that a device has only once. One that belongs to another account is left alone. */
export const ACCOUNT_KV_KEYS = [
  WAYPOINT_SLICE.cursorKey,
  ROUTE_SLICE.cursorKey,
  PULL_STATE_KEY,
  ACTIVE_BOAT_KEY,
  VISIBILITY_KEY,
];

export interface TeardownReport {
  ok: boolean;
  /** What could not be removed. */
  failed: string[];
}

/** The desktop's core process answers at once, or not at all. */
const CORE_WAIT_MS = 5_000;

export interface Teardown {
  /** Asked right before anything goes: the user may be back, and have made new records. */
  isDue?(): boolean;
  /** Nothing works for the account again before this has settled, such as the end of its sign-in. */
  until?: Promise<unknown>;
}

/**
 * Removes an account's records from the device, and its reports that wait to be sent, while nothing works
 * for it in any tab. Never fails.
 */
export function forgetAccountData(
  platform: HostPlatform,
  userId: string,
  { isDue = () => true, until }: Teardown = {},
): Promise<TeardownReport> {
  return new Promise((resolve) => {
    void whileWorkRests(userId, async () => {
      const isStillDue = isDue();
      if (isStillDue) dropReportsOf(userId);
      resolve(isStillDue ? await clearRecords(platform, userId) : { ok: false, failed: [] });
      await until;
    });
  });
}

/**
 * Removes the records; for callers that hold the account's turn already. They go in one step, or not at
 * all, so that nothing newer can be taken for what was to go.
 */
export async function clearRecords(
  platform: HostPlatform,
  userId: string,
): Promise<TeardownReport> {
  const failed: string[] = [];
  const attempt = async (name: string, act: () => Promise<unknown>) => {
    try {
      await act();
    } catch (reason) {
      console.warn(`[account] "${name}" could not be removed from this device`, reason);
      failed.push(name);
    }
  };
  const packStore = new PackStore(platform);
  const packs = await packStore.list(userId).catch(() => []);
  // A full disk may refuse the note; the records are removed all the same.
  await noteLeftPacks(platform, packs).catch(() => undefined);
  await attempt('records', async () => {
    const grants = CONSENT_DOMAINS.map(({ slice }) => grantKey(slice.latchKey, userId));
    const texts = [...ACCOUNT_KV_KEYS, ...openPassageTexts(userId), ...grants];
    await platform.records.clearAll(`${userId}:`, texts, (text) =>
      isOthersText(text, userId) ? text : null,
    );
    forgetKeptCount(userId);
    for (const { namespace } of ACCOUNT_STORES)
      await announceRecordChange({ namespace, userId, ids: null });
    await announceRecordChange({ namespace: 'kv', userId, ids: ACCOUNT_KV_KEYS });
  });
  await attempt('overnight downloads', () => inTime(cancelOvernight(userId)));
  await attempt('chart files', () => packStore.removeLeft(packs));
  await attempt('copies', () => inTime(forgetCopies()));
  if (failed.length === 0) endLeaving(userId);
  return { ok: failed.length === 0, failed };
}

/** The desktop application keeps copies of this whole database, to go back to one when it is damaged. */
async function forgetCopies(): Promise<void> {
  const answer = await readDatabaseBridge()?.forget();
  if (answer && answer.status !== 'ok') throw new Error(answer.message);
}

const inTime = (work: Promise<unknown>): Promise<unknown> =>
  withinMs(CORE_WAIT_MS, work, () => Promise.reject(new Error('no answer')));

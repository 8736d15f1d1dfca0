import { membersOf } from '../../lib/unknown-values.ts';
import { pageFunctions } from '../auth/page-functions.ts';
import { reconcileCrew } from '../crew/crew-client.ts';
import { CrewStore } from '../crew/crew-store.ts';
import { openKey } from '../logbook/open-passage-texts.ts';
import { isUnsynced, parseSynced } from '../records/synced-record.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { reportSender, reportsOf } from '../support/use-report-outbox.ts';
import { type RecordSlice, ROUTE_SLICE, WAYPOINT_SLICE } from '../sync/consent-records.ts';
import { routeSync, waypointSync } from '../sync/record-syncs.ts';
import { requestSettingsSync } from '../sync/settings/request-settings-sync.ts';
import { unsentBoats } from '../sync/settings/unsent-boats.ts';
import { readCursor } from '../sync/sync-cursor.ts';
import { atWork } from '../sync/sync-worker-client.ts';
import { finishTurningOff } from '../sync/turn-off.ts';
import { PackStore } from '../tiles/packs/pack-store.ts';
import { ACCOUNT_DATA_WORDS as WORDS } from './account-words.ts';
import { CONSENT_DOMAINS } from './deletion/server-deletion.ts';

/** What the user has decided or made here and nobody else knows yet. */

const hasCrewAnswers = async (userId: string): Promise<boolean> =>
  (await new CrewStore(hostPlatform).pushQueue(userId)).length > 0;

/** Sends what the user has decided about crew and syncs, as far as the line lets it. */
export async function deliverDecisions(userId: string): Promise<void> {
  if (await hasCrewAnswers(userId)) await reconcileCrew();
  await atWork(async (session, platform) => {
    for (const { slice } of CONSENT_DOMAINS) await finishTurningOff(slice, session, platform);
  });
}

/** Sends everything that a sign-out would take away. */
export async function deliverAll(userId: string): Promise<void> {
  const reports = pageFunctions && reportSender(pageFunctions, userId);
  await Promise.allSettled([
    deliverDecisions(userId),
    waypointSync.run().then(routeSync.run),
    requestSettingsSync(),
    reports?.flush().then(() => reports.end()),
  ]);
}

/** What would be lost if the user signed out now, each in a sentence. */
export async function lostBySignOut(userId: string): Promise<string[]> {
  const [hasAnswers, waypoints, routes, boats, passage, charts] = await Promise.all([
    hasCrewAnswers(userId),
    unsent(WAYPOINT_SLICE, userId),
    unsent(ROUTE_SLICE, userId),
    unsentBoats(hostPlatform, userId),
    hostPlatform.kv.get(openKey(userId)),
    new PackStore(hostPlatform).listUsable(userId),
  ]);
  const reports = reportsOf(userId).length;
  return [
    ...(hasAnswers ? [WORDS.signOutLosesAnswer] : []),
    ...(waypoints + routes > 0 ? [WORDS.signOutLosesRecords(waypoints, routes)] : []),
    ...(boats.length > 0 ? [WORDS.signOutLosesBoats(boats.map(({ name }) => name))] : []),
    ...(reports > 0 ? [WORDS.signOutLosesReports(reports)] : []),
    ...(passage ? [WORDS.signOutLosesRecording] : []),
    ...(charts.length > 0 ? [WORDS.signOutLosesCharts] : []),
  ];
}

/** None where nothing has ever been exchanged: that sync is off, and the user is told what that means. */
async function unsent({ table, cursorKey }: RecordSlice, userId: string): Promise<number> {
  const kept = await hostPlatform.records.getAll(table, `${userId}:`);
  const records = kept.flatMap((each) => parseSynced(membersOf(each).record) ?? []);
  const { lastFullPulledAt } = await readCursor(hostPlatform.kv, cursorKey, userId);
  const isSyncOn = lastFullPulledAt !== null || records.some(({ syncedRev }) => syncedRev !== null);
  return isSyncOn ? records.filter(isUnsynced).length : 0;
}

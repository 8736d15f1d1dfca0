import { type RecordSlice, ROUTE_SLICE, WAYPOINT_SLICE } from './consent-records.ts';
import { nudged } from './nudge.ts';
import { readRecordNews } from './record-news.ts';
import type { RecordSync, SyncOutcome } from './record-sync.ts';
import type { SyncOrder } from './sync-messages.ts';
import { resolveSyncSession } from './sync-session.ts';
import { atWork, sendWorkerRequest } from './sync-worker-client.ts';
import { finishTurningOff, needNoWithdrawal, readOwnConsent } from './turn-off.ts';

/** How this page's marks and routes get to the account and back. */

export const waypointSync = recordSync({ type: 'sync' }, WAYPOINT_SLICE);
export const routeSync = recordSync({ type: 'sync-routes' }, ROUTE_SLICE);

function recordSync(order: SyncOrder, slice: RecordSlice): RecordSync {
  return {
    session: resolveSyncSession,
    // Rests like a run: it may go on with a withdrawal, and that leaves a trace in the account.
    consent: () =>
      atWork(async (session) => {
        const finished = await finishTurningOff(slice, session);
        const { status } = await readOwnConsent(slice, session);
        return { status, withdrawalPending: finished?.ok === false };
      }),
    news: () => atWork((session, platform) => readRecordNews(slice, platform, session)),
    run: nudged(() =>
      sendWorkerRequest<SyncOutcome>(order, (session, platform) =>
        needNoWithdrawal(slice, session, platform),
      ),
    ),
  };
}

/*
 * Builds the sync of marks and of routes from one recipe that differs only in the order sent, the
 * consent slice and the message. Each offers the session, a reading of its consent and a run that
 * goes through the worker.
 */
import { hostPlatform } from '../host-platform.ts';
import { sendWorkerRequest } from './client.ts';
import {
  type ConsentSlice,
  ROUTE_SLICE,
  readConsentFor,
  WAYPOINT_SLICE,
  withdrawalPendingFor,
} from './consent-records.ts';
import { nudged } from './nudge.ts';
import type { RecordSync, SyncOutcome } from './record-sync.ts';
import type { SyncOrder } from './sync-messages.ts';
import { requireSyncSession, resolveSyncSession, SyncUnavailableError } from './sync-session.ts';

/** How this page's marks and routes get to the account and back. */

export const waypointSync = recordSync(
  { type: 'sync' },
  WAYPOINT_SLICE,
  'Waypoint sync was turned off and the server copies are still being deleted.',
);

export const routeSync = recordSync(
  { type: 'sync-routes' },
  ROUTE_SLICE,
  'Route sync was turned off and the server copies are still being deleted.',
);

/**
 * nudged is called once per sync, so marks and routes each have their own queue and neither waits
 * for the other there.
 */
function recordSync(order: SyncOrder, slice: ConsentSlice, stillDeleting: string): RecordSync {
  return {
    session: resolveSyncSession,
    async consent() {
      const session = await requireSyncSession();
      // The two questions don't depend on each other and are asked together; if either fails, so
      // does the whole reading.
      const [{ status }, withdrawalPending] = await Promise.all([
        readConsentFor(slice, hostPlatform, session),
        withdrawalPendingFor(slice, hostPlatform, session.userId),
      ]);
      return { status, withdrawalPending };
    },
    run: nudged(() =>
      sendWorkerRequest<SyncOutcome>(order, async ({ userId }) => {
        // A withdrawal that is still pending ends the run with an error, so that copies aren't
        // uploaded again while they are being deleted.
        if (!(await withdrawalPendingFor(slice, hostPlatform, userId))) return;
        throw new SyncUnavailableError('withdrawal-pending', stillDeleting);
      }),
    ),
  };
}

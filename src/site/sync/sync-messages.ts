import type { SyncSession } from './sync-session.ts';

/**
 * What a page and its sync worker say to each other. To let the worker run another engine: add its
 * order here, its reply to `SYNC_REPLIES`, and the engine to the table in `src/site/sync-worker.ts`.
 * Then `sendWorkerRequest` (`sync-worker-client.ts`) runs it from any room.
 */
export type SyncOrder =
  | { type: 'sync' }
  | { type: 'sync-routes' }
  | { type: 'crew-sync'; now: number }
  | { type: 'crew-mint'; now: number; kind: 'crew' | 'referral' }
  | { type: 'crew-revoke'; now: number; inviteId: string }
  | { type: 'crew-claim'; token: string };

export type SyncRequest = SyncOrder & { requestId: string; session: SyncSession };

/** How the reply to each order is called. */
export const SYNC_REPLIES = {
  sync: 'result',
  'sync-routes': 'route-result',
  'crew-sync': 'crew-sync',
  'crew-mint': 'crew-mint',
  'crew-revoke': 'crew-revoke',
  'crew-claim': 'crew-claim',
} as const satisfies Record<SyncOrder['type'], string>;

export type SyncReply =
  | { type: (typeof SYNC_REPLIES)[SyncOrder['type']]; requestId: string; outcome: unknown }
  | { type: 'error'; requestId: string; message: string };

/** What the worker runs for each order. */
export type SyncEngines = {
  [Type in SyncOrder['type']]: (request: Extract<SyncRequest, { type: Type }>) => Promise<unknown>;
};

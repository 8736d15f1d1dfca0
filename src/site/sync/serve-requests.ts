import { isRecord } from '../../lib/unknown-values.ts';
import { inTurn } from '../storage/in-turn.ts';
import {
  SYNC_REPLIES,
  type SyncEngines,
  type SyncReply,
  type SyncRequest,
} from './sync-messages.ts';

/** Runs that exchange records with the account go one after another, in all tabs together. */
export const SYNC_TURN = 'dudariva.sync';

/** The worker's side: one run at a time, in the order in which the requests came. */
export function serveSyncRequests(
  engines: SyncEngines,
  answer: (reply: SyncReply) => void,
): (data: unknown) => void {
  return (data) => {
    const request = readRequest(data);
    if (!request) return;
    const { type, requestId } = request;
    const run = engines[type] as (request: SyncRequest) => Promise<unknown>;
    inTurn(SYNC_TURN, () => run(request)).then(
      (outcome) => answer({ type: SYNC_REPLIES[type], requestId, outcome }),
      (failure: unknown) => answer({ type: 'error', requestId, message: messageOf(failure) }),
    );
  };
}

/** Anything else that reaches a worker, from an extension for one, is passed over. */
const readRequest = (data: unknown): SyncRequest | null =>
  isRecord(data) && typeof data.type === 'string' && Object.hasOwn(SYNC_REPLIES, data.type)
    ? (data as unknown as SyncRequest)
    : null;

const messageOf = (failure: unknown): string =>
  failure instanceof Error ? failure.message : String(failure);

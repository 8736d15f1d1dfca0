import { expect, it } from 'vitest';
import { attemptSync, type RecordSync, type RecordSyncState } from './record-sync.ts';

const quiet = { pulled: 0, applied: 0, skipped: 0, pushed: 0, conflicts: [] };
const allowed = { status: 'on', withdrawalPending: false } as const;

/**
 * The changes are spread last, so that they override the defaults.
 */
function syncOf(changes: Partial<RecordSync>): RecordSync {
  return {
    session: async () => ({ ok: true }),
    consent: async () => allowed,
    news: async () => ({ toTake: false, toSend: false }),
    run: async () => ({ ok: true, ...quiet }),
    ...changes,
  };
}

// Cases that stop at the session or the consent tell a single state; those that reach the run tell
// 'syncing' before the result, even when the run rejects.
it.each<[string, Partial<RecordSync>, RecordSyncState[]]>([
  ['runs when it may', {}, ['syncing', 'on']],
  [
    'has no session',
    { session: async () => ({ ok: false, reason: 'unreachable' }) },
    ['unreadable'],
  ],
  [
    'waits for the consent to arrive',
    { consent: async () => ({ ...allowed, status: 'pending' }) },
    ['pending'],
  ],
  [
    'is being withdrawn, whatever the consent still says',
    { consent: async () => ({ ...allowed, withdrawalPending: true }) },
    ['off'],
  ],
  ['cannot be asked', { consent: () => Promise.reject(new Error('no net')) }, ['unreadable']],
  [
    'carries no routes without their marks',
    { run: async () => ({ ok: true, ...quiet, reason: 'waypoint-sync-withdrawn' }) },
    ['syncing', 'waypoint-sync-off'],
  ],
  ['breaks off', { run: () => Promise.reject(new Error('worker')) }, ['syncing', 'failed']],
])('%s', async (_, changes, states) => {
  const told: RecordSyncState[] = [];
  await attemptSync(syncOf(changes), (state) => told.push(state));
  expect(told).toEqual(states);
});

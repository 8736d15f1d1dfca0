/*
 * Runs sync attempts for one kind of record and turns their progress into state for the screen.
 * Each report is stored with the user it belongs to, and reports of another user are ignored when
 * rendering. The second hook makes a local change first and starts a sync only if that change
 * succeeded, without waiting for it.
 */
import { useCallback, useEffect, useState } from 'react';
import { isPageHidden, onPageVisibilityChange } from '../device/page-hidden.ts';
import type { ActionResult } from '../records/action-result.ts';
import { type ChangeAnswer, changeAnswer } from '../records/change-answer.ts';
import { attemptSync, type RecordSync, type RecordSyncState } from '../sync/record-sync.ts';

interface Told {
  userId: string;
  state: RecordSyncState;
  conflicts: readonly string[];
}

/**
 * How marks or routes stand with the account. While wanted, they sync at once and whenever the page
 * or the connection comes back.
 */
export function useRecordSync(sync: RecordSync, userId: string | null, isWanted: boolean) {
  const [told, setTold] = useState<Told | null>(null);
  const attempt = useCallback(async () => {
    if (!userId) return;
    // Merges a partial report into what is known of this user. A new state keeps the earlier
    // conflicts: conflicts of ['a'] survive a change to 'syncing'. What was told of another user
    // is discarded, and the defaults apply.
    const tell = (change: Partial<Told>) =>
      setTold((before) => {
        const known = before?.userId === userId ? before : null;
        return { state: 'syncing', conflicts: [], ...known, userId, ...change };
      });
    const outcome = await attemptSync(sync, (state) => tell({ state }));
    // An attempt that yields no outcome leaves the earlier conflicts standing.
    if (outcome) tell({ conflicts: outcome.conflicts });
  }, [sync, userId]);
  useEffect(() => {
    if (!isWanted) return;
    void attempt();
    const comeBack = () => {
      if (!isPageHidden()) void attempt();
    };
    const endVisibility = onPageVisibilityChange(comeBack);
    window.addEventListener('online', comeBack);
    return () => {
      endVisibility();
      window.removeEventListener('online', comeBack);
    };
  }, [isWanted, attempt]);

  // Right after a change of user, the state still holds the former user's report. This comparison
  // hides it in that very render.
  const known = told?.userId === userId ? told : null;
  const state: RecordSyncState = userId ? (known?.state ?? 'syncing') : 'signed-out';
  return {
    state,
    /** Null while nothing has been asked for. */
    activity: known || isWanted || !userId ? state : null,
    conflicts: known?.conflicts ?? NO_CONFLICTS,
    attempt,
  };
}

/**
 * One shared array, so that memos depending on the conflicts don't see a new value at every
 * render.
 */
const NO_CONFLICTS: readonly string[] = [];

/** Changes the user's records, and lets the account know afterwards. */
export function useRecordChange(userId: string | null, sync: () => Promise<void>) {
  return useCallback(
    async (
      act: (userId: string) => Promise<ActionResult<{ id: string }>>,
    ): Promise<ChangeAnswer> => {
      if (!userId) return { ok: false, rejection: 'not-found' };
      const answer = await changeAnswer(() => act(userId));
      // Not awaited: the caller gets its answer once the local change is done, however long the
      // account takes.
      if (answer.ok) void sync();
      return answer;
    },
    [userId, sync],
  );
}

import { useCallback, useEffect, useState } from 'react';
import { useMirlAuth } from '../../auth/MirlAuthContext.tsx';
import { onLineMaybeBack } from '../../device/line-back.ts';
import { hostPlatform } from '../../storage/host-platform.ts';
import { type ConsentAct, lastGrant } from '../../sync/consent-acts.ts';
import { type ConsentSlice, type ConsentStatus, grantConsent } from '../../sync/consent-records.ts';
import { currentSyncSession, type SyncSession } from '../../sync/sync-session.ts';
import { finishTurningOff, readOwnConsent, turnOff } from '../../sync/turn-off.ts';
import { beginWithdrawal } from '../../sync/withdrawal-latch.ts';
import { NOT_RECORDED, withdrawalFailure } from './withdrawal-failure.ts';

export type ConsentCardState =
  | { kind: 'loading' }
  /** Signed out, or a build without a backend. */
  | { kind: 'unavailable' }
  | { kind: 'working'; label: string }
  | { kind: 'failed'; message: string }
  | { kind: 'ready'; status: ConsentStatus; acts: readonly ConsentAct[] };

export interface ConsentWords {
  turnOn: string;
  withdrawWorking: string;
}

const UNREADABLE: ConsentCardState = { kind: 'ready', status: 'unreadable', acts: [] };

/** What the user has decided about one kind of sync, and the way to decide anew. */
export function useConsent(slice: ConsentSlice, words: ConsentWords, onChanged: () => unknown) {
  const [state, setState] = useState<ConsentCardState>({ kind: 'loading' });
  /** When it was pressed on without an answer; said until the next press, or until the account knows of it. */
  const [unanswered, setUnanswered] = useState<number | null>(null);
  const isNotOn =
    unanswered !== null && !(state.kind === 'ready' && lastGrant(state.acts) >= unanswered);
  const userId = useMirlAuth().user?.id;

  const act = useCallback(
    async (
      work: (session: SyncSession) => Promise<ConsentCardState>,
      withoutLine: ConsentCardState = UNREADABLE,
    ) => {
      const session = await currentSyncSession().catch(() => undefined);
      if (!session) return setState(session === null ? { kind: 'unavailable' } : withoutLine);
      setState(await work(session).catch(() => withoutLine));
    },
    [],
  );

  const read = useCallback(
    async (session: SyncSession): Promise<ConsentCardState> => {
      const finished = await finishTurningOff(slice, session);
      if (finished && !finished.ok) {
        return { kind: 'failed', message: withdrawalFailure(finished.reason) };
      }
      return { kind: 'ready', ...(await readOwnConsent(slice, session)) };
    },
    [slice],
  );

  const load = useCallback(() => act(read), [act, read]);
  useEffect(() => void load(), [load]);
  const isOpen =
    state.kind === 'failed' || (state.kind === 'ready' && state.status === 'unreadable');
  useEffect(() => (isOpen ? onLineMaybeBack(load) : undefined), [isOpen, load]);

  const grant = () => {
    setState({ kind: 'working', label: words.turnOn });
    setUnanswered(Date.now());
    return act(async (session) => {
      const { ok } = await grantConsent(slice, hostPlatform, session);
      if (!ok) return UNREADABLE;
      setUnanswered(null);
      await onChanged();
      return read(session);
    });
  };

  const withdraw = async () => {
    setState({ kind: 'working', label: words.withdrawWorking });
    setUnanswered(null);
    // Without a line there may be no session to do it with: it is done as soon as there is one.
    if (userId) await beginWithdrawal(hostPlatform.kv, slice.latchKey, userId);
    return act(
      async (session) => {
        const outcome = await turnOff(slice, session);
        if (!outcome.ok) return { kind: 'failed', message: withdrawalFailure(outcome.reason) };
        await onChanged();
        return read(session);
      },
      { kind: 'failed', message: NOT_RECORDED },
    );
  };

  return { state, isNotOn, load, grant, withdraw };
}

export type Consent = ReturnType<typeof useConsent>;

import { useCallback, useEffect, useState } from 'react';
import { onLineMaybeBack } from '../../device/line-back.ts';
import { hostPlatform } from '../../storage/host-platform.ts';
import type { ConsentAct } from '../../sync/consent-acts.ts';
import { type ConsentSlice, type ConsentStatus, grantConsent } from '../../sync/consent-records.ts';
import { currentSyncSession, type SyncSession } from '../../sync/sync-session.ts';
import { finishTurningOff, readOwnConsent, turnOff } from '../../sync/turn-off.ts';
import { withdrawalFailure } from './withdrawal-failure.ts';

export type ConsentCardState =
  | { kind: 'loading' }
  /** Signed out, or a build without a backend. */
  | { kind: 'unavailable' }
  | { kind: 'working'; label: string }
  | { kind: 'failed'; message: string }
  | { kind: 'ready'; status: ConsentStatus; acts: readonly ConsentAct[] };

export interface ConsentWords {
  turnOn: string;
  grantFailed: string;
  withdrawWorking: string;
}

const UNREADABLE: ConsentCardState = { kind: 'ready', status: 'unreadable', acts: [] };

/** What the user has decided about one kind of sync, and the way to decide anew. */
export function useConsent(slice: ConsentSlice, words: ConsentWords, onChanged: () => unknown) {
  const [state, setState] = useState<ConsentCardState>({ kind: 'loading' });

  const act = useCallback(async (work: (session: SyncSession) => Promise<ConsentCardState>) => {
    const session = await currentSyncSession().catch(() => undefined);
    if (!session) return setState(session === null ? { kind: 'unavailable' } : UNREADABLE);
    setState(await work(session).catch(() => UNREADABLE));
  }, []);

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
    return act(async (session) => {
      const { ok } = await grantConsent(slice, hostPlatform, session);
      if (!ok) return { kind: 'failed', message: words.grantFailed };
      await onChanged();
      return read(session);
    });
  };

  const withdraw = () => {
    setState({ kind: 'working', label: words.withdrawWorking });
    return act(async (session) => {
      const outcome = await turnOff(slice, session);
      if (!outcome.ok) return { kind: 'failed', message: withdrawalFailure(outcome.reason) };
      await onChanged();
      return read(session);
    });
  };

  return { state, load, grant, withdraw };
}

export type Consent = ReturnType<typeof useConsent>;

import type { AuthChangeEvent, Session } from '@supabase/auth-js';
import { expect, it, vi } from 'vitest';
import { SessionKeeper } from './session-keeper.ts';
import type { SessionReach } from './session-reach.ts';

const ANN = { id: 'ann' };
const SESSION = { access_token: 't', user: ANN } as unknown as Session;

type Listener = (event: AuthChangeEvent, session: Session | null) => void;

function start(
  reach: SessionReach | Promise<SessionReach>,
  holds = (_: string, _end: () => void) => false,
) {
  const log: string[] = [];
  let emit: Listener = () => {};
  const signOut = vi.fn(async (): Promise<{ error: unknown }> => {
    log.push('sign-out');
    return { error: null };
  });
  const initialize = vi.fn(async () => {});
  const keeper = new SessionKeeper({
    backend: async () => ({
      auth: {
        initialize,
        onAuthStateChange: (listener: Listener) => {
          emit = listener;
          return { data: { subscription: { unsubscribe: () => log.push('unsubscribed') } } };
        },
        signOut,
      } as never,
    }),
    readReach: async () => reach,
    forgetStoredSession: async () => void log.push('forgotten'),
    noteAuthEvent: () => {},
    announce: () => {},
    holds,
    traces: [
      {
        keptBy: 'page',
        forget: (userId) => {
          log.push(`tokens ${userId}`);
          throw new Error('no such code');
        },
      },
      { keptBy: 'device', forget: async () => log.push('acknowledgement') },
    ],
  });
  const end = keeper.start();
  return {
    keeper,
    log,
    initialize,
    signOut,
    end,
    emit: ((...event) => emit(...event)) as Listener,
  };
}

const settled = () => vi.waitFor(() => Promise.resolve());

it('does not take "no session yet" for signed out while the stored session is being looked at', async () => {
  let answer = (_: SessionReach) => {};
  const { keeper, emit } = start(
    new Promise<SessionReach>((resolve) => {
      answer = resolve;
    }),
  );
  await settled();
  emit('INITIAL_SESSION', null);
  expect(keeper.state().loading).toBe(true);
  answer({ kind: 'unreachable', user: ANN });
  await settled();
  expect(keeper.state()).toEqual({ session: null, unreachableUser: ANN, loading: false });
  emit('TOKEN_REFRESHED', SESSION);
  expect(keeper.state()).toEqual({ session: SESSION, unreachableUser: null, loading: false });
});

it('clears the account from the device before the session, whatever fails', async () => {
  const { keeper, log } = start({ kind: 'live', session: SESSION });
  await settled();
  await keeper.signOut();
  expect(log).toEqual(['tokens ann', 'acknowledgement', 'sign-out']);
});

it('leaves the account on the device for somebody who only signs in anew', async () => {
  const { keeper, log, signOut } = start({ kind: 'live', session: SESSION });
  await settled();
  signOut.mockResolvedValue({ error: 'refused' });
  await keeper.endSession();
  expect(log).toEqual(['forgotten']);
  expect(keeper.state()).toMatchObject({ session: null, unreachableUser: null });
});

it('forgets what this page keeps when another one signs out', async () => {
  const { log, emit } = start({ kind: 'live', session: SESSION });
  await settled();
  emit('SIGNED_OUT', null);
  await settled();
  expect(log).toEqual(['tokens ann']);
});

it('keeps the account of a chart under way when another device ends its sign-in', async () => {
  const holds = vi.fn((_: string, _end: () => void) => false).mockReturnValueOnce(true);
  const { keeper, log, emit } = start({ kind: 'live', session: SESSION }, holds);
  await settled();
  emit('SIGNED_OUT', null);
  await settled();
  expect(keeper.state()).toEqual({ session: null, unreachableUser: ANN, loading: false });
  expect(log).toEqual([]);
  // The chart is left.
  holds.mock.calls[0]?.[1]();
  expect(keeper.state().unreachableUser).toBeNull();
});

it('signs out without the server, and no late refresh undoes it', async () => {
  const { keeper, log, signOut, emit } = start({ kind: 'unreachable', user: ANN });
  signOut.mockReturnValue(new Promise(() => {}));
  await settled();
  await keeper.signOut();
  expect(log).toEqual(['tokens ann', 'acknowledgement', 'forgotten']);
  emit('TOKEN_REFRESHED', SESSION);
  expect(keeper.state()).toEqual({ session: null, unreachableUser: null, loading: false });
  emit('SIGNED_IN', SESSION);
  expect(keeper.state().session).toBe(SESSION);
});

it('leaves whoever signs in next alone when the line answers at last', async () => {
  const { keeper, log, initialize, signOut, emit } = start({ kind: 'unreachable', user: ANN });
  let answer = () => {};
  initialize.mockReturnValue(
    new Promise<void>((resolve) => {
      answer = resolve;
    }),
  );
  await settled();
  await keeper.signOut();
  emit('SIGNED_IN', SESSION);
  answer();
  await settled();
  expect(signOut).not.toHaveBeenCalled();
  expect(log.filter((each) => each === 'forgotten')).toHaveLength(1);
});

it('does not wait for a server that has fallen silent', async () => {
  vi.useFakeTimers();
  const { keeper, log, signOut, emit } = start({ kind: 'live', session: SESSION });
  signOut.mockReturnValue(new Promise(() => {}));
  await vi.advanceTimersByTimeAsync(0);
  const done = keeper.signOut();
  await vi.advanceTimersByTimeAsync(1000);
  // Back on the page, its client tells of the session that it still has.
  emit('SIGNED_IN', SESSION);
  await vi.advanceTimersByTimeAsync(2000);
  await done;
  vi.useRealTimers();
  expect(log.at(-1)).toBe('forgotten');
  emit('TOKEN_REFRESHED', SESSION);
  expect(keeper.state().session).toBeNull();
});

import type { Session } from '@supabase/auth-js';
import { type ReactNode, useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { readDesktopBridge, readHostAccountBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { siteUrl } from '../addresses/site-links.ts';
import { authSessionStorage } from '../backend/session-storage.ts';
import { neededContext } from '../ui/needed-context.ts';
import { type AuthOperations, createAuthOperations } from './auth-operations.ts';
import { loadBackend, SIGN_IN_CONFIGURED } from './backend-access.ts';
import { type AccountTrace, SessionKeeper } from './session-keeper.ts';
import {
  type AccountUser,
  forgetStoredSession,
  noteAuthEvent,
  readSessionReach,
} from './session-reach.ts';
import { announceSessionChange } from './signed-in-identity.ts';

export interface MirlAuthContextValue extends AuthOperations {
  session: Session | null;
  /** Also known while the server that could confirm the sign-in is out of reach. */
  user: AccountUser | null;
  loading: boolean;
  configured: boolean;
  signOut(): Promise<void>;
  /** Ends the sign-in and leaves the account's data on the device. */
  endSession(): Promise<void>;
}

export const [MirlAuthContext, useMirlAuth] = neededContext<MirlAuthContextValue>(
  'useMirlAuth must be used inside MirlAuthProvider',
);

const operations = createAuthOperations({
  backend: loadBackend,
  loopback: () => readDesktopBridge()?.auth ?? null,
  siteUrl,
  keepsSession: authSessionStorage.keepsItems,
});

/** `traces` is what a sign-out takes off the device; `holds` puts off an end that comes from elsewhere. */
export function MirlAuthProvider({
  traces,
  holds,
  children,
}: {
  traces: readonly AccountTrace[];
  holds(userId: string, end: () => void): boolean;
  children: ReactNode;
}) {
  const [keeper] = useState(
    () =>
      new SessionKeeper({
        backend: loadBackend,
        readReach: readSessionReach,
        forgetStoredSession,
        noteAuthEvent,
        announce: announceSessionChange,
        traces,
        holds,
      }),
  );
  useEffect(() => keeper.start(), [keeper]);
  const { session, unreachableUser, loading } = useSyncExternalStore(
    keeper.subscribe,
    keeper.state,
  );
  const user = session?.user ?? unreachableUser;
  // On the boat's own network, phones of the same account may steer.
  const account = user?.id ?? null;
  useEffect(() => {
    if (!loading) readHostAccountBridge()?.publish(account);
  }, [account, loading]);
  const value = useMemo(
    () => ({
      ...operations,
      session,
      user,
      loading,
      configured: SIGN_IN_CONFIGURED,
      signOut: keeper.signOut,
      endSession: keeper.endSession,
    }),
    [keeper, session, user, loading],
  );
  return <MirlAuthContext value={value}>{children}</MirlAuthContext>;
}

import { useEffect, useRef, useState } from 'react';
import { Outlet } from 'react-router';
import { LEFT_BEHIND } from '../account/account-words.ts';
import type { LeftRecords } from '../account/deletion/left-records.ts';
import { ACCOUNT_GONE_EVENT, isStillHere } from '../auth/acknowledgement.ts';
import { MirlAuthProvider, useMirlAuth } from '../auth/MirlAuthContext.tsx';
import { readLastAccess } from '../auth/signed-in-identity.ts';
import { putOff } from '../chart-screen/leaving/leave-chart.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { Button } from '../ui/Button.tsx';
import { Dialog } from '../ui/Dialog.tsx';
import { loadedQuietly } from '../ui/loaded-later.tsx';
import { ACCOUNT_TRACES, finishLeavings } from './account-traces.ts';
import { keepDelivering } from './keep-delivering.ts';

const DeletedElsewhere = loadedQuietly(() =>
  import('../account/deletion/DeletedElsewhere.tsx').then((module) => module.DeletedElsewhere),
);

const holds = (userId: string, end: () => void): boolean => isStillHere(userId) && putOff(end);

/** One sign-in state for every screen that needs one, also while going from screen to screen. */
export default function AuthScope() {
  return (
    <MirlAuthProvider traces={ACCOUNT_TRACES} holds={holds}>
      <Outlet />
      <LeftBehind />
      <Deleted />
    </MirlAuthProvider>
  );
}

/** Finishes what was promised or decided earlier, and says so when the device still refuses a removal. */
function LeftBehind() {
  const { loading, user } = useMirlAuth();
  const [isLeft, setLeft] = useState(false);
  const userId = user?.id ?? null;
  useEffect(() => {
    if (!loading) void finishLeavings(userId).then(setLeft);
  }, [loading, userId]);
  useEffect(() => (loading || !userId ? undefined : keepDelivering(userId)), [loading, userId]);
  if (!isLeft) return null;
  const close = () => setLeft(false);
  return (
    <Dialog
      title={LEFT_BEHIND.title}
      actions={<Button onClick={close}>{LEFT_BEHIND.close}</Button>}
      onClose={close}
    >
      <p>{LEFT_BEHIND.text}</p>
    </Dialog>
  );
}

/** By then the backend's client has renewed the access, unless that was refused or there is no line. */
const LAST_MINUTE_MS = 60_000;

/** Looks whether the account was deleted elsewhere, while the last access to it can still tell. */
function Deleted() {
  const { loading, user, session } = useMirlAuth();
  const [atStart] = useState(readLastAccess);
  const last = useRef(atStart);
  const [left, setLeft] = useState<LeftRecords | null>(null);
  useEffect(() => {
    const look = () => {
      const access = last.current;
      if (!access) return;
      import('../account/deletion/left-records.ts')
        .then(({ findDeletedElsewhere }) => findDeletedElsewhere(hostPlatform, access))
        // Asked again when the sign-in has ended, nobody can tell any more: what was found stays.
        .then((found) => found && setLeft(found))
        .catch(() => undefined);
    };
    if (session) {
      last.current = { userId: session.user.id, accessToken: session.access_token };
      const endMs = (session.expires_at ?? 0) * 1000;
      const timer = setTimeout(look, endMs - LAST_MINUTE_MS - Date.now());
      window.addEventListener(ACCOUNT_GONE_EVENT, look);
      return () => {
        clearTimeout(timer);
        window.removeEventListener(ACCOUNT_GONE_EVENT, look);
      };
    }
    if (loading) return;
    look();
    if (!user) last.current = null;
  }, [loading, user, session]);
  const isOthers = left !== null && user !== null && !left.userIds.includes(user.id);
  useEffect(() => {
    if (isOthers) setLeft(null);
  }, [isOthers]);
  return left && !isOthers && <DeletedElsewhere left={left} onClose={() => setLeft(null)} />;
}

import { useEffect, useRef, useState } from 'react';
import { Outlet } from 'react-router';
import { LEFT_BEHIND } from '../account/account-words.ts';
import type { LeftRecords } from '../account/deletion/left-records.ts';
import { MirlAuthProvider, useMirlAuth } from '../auth/MirlAuthContext.tsx';
import { readLastAccess } from '../auth/signed-in-identity.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { Button } from '../ui/Button.tsx';
import { Dialog } from '../ui/Dialog.tsx';
import { loadedQuietly } from '../ui/loaded-later.tsx';
import { ACCOUNT_TRACES, finishLeavings } from './account-traces.ts';
import { keepDelivering } from './keep-delivering.ts';

const DeletedElsewhere = loadedQuietly(() =>
  import('../account/deletion/DeletedElsewhere.tsx').then((module) => module.DeletedElsewhere),
);

/** One sign-in state for every screen that needs one, also while going from screen to screen. */
export default function AuthScope() {
  return (
    <MirlAuthProvider traces={ACCOUNT_TRACES}>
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

/** Looks, when a sign-in ends by itself, whether that is because its account was deleted elsewhere. */
function Deleted() {
  const { loading, user, session } = useMirlAuth();
  const [atStart] = useState(readLastAccess);
  const last = useRef(atStart);
  const [left, setLeft] = useState<LeftRecords | null>(null);
  useEffect(() => {
    if (session) last.current = { userId: session.user.id, accessToken: session.access_token };
    const ended = last.current;
    if (loading || user || !ended) return;
    last.current = null;
    import('../account/deletion/left-records.ts')
      .then(({ findDeletedElsewhere }) => findDeletedElsewhere(hostPlatform, ended))
      .then(setLeft, () => undefined);
  }, [loading, user, session]);
  return left && <DeletedElsewhere left={left} onClose={() => setLeft(null)} />;
}

import { useEffect, useState } from 'react';
import { Outlet } from 'react-router';
import { LEFT_BEHIND } from '../account/account-words.ts';
import { MirlAuthProvider, useMirlAuth } from '../auth/MirlAuthContext.tsx';
import { Button } from '../ui/Button.tsx';
import { Dialog } from '../ui/Dialog.tsx';
import { ACCOUNT_TRACES, finishLeavings } from './account-traces.ts';
import { keepDelivering } from './keep-delivering.ts';

/** One sign-in state for every screen that needs one, also while going from screen to screen. */
export default function AuthScope() {
  return (
    <MirlAuthProvider traces={ACCOUNT_TRACES}>
      <Outlet />
      <LeftBehind />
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

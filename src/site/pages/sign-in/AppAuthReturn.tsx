import type { EmailOtpType } from '@supabase/auth-js';
import { useEffect, useState } from 'react';
import { Link, useNavigate } from 'react-router';
import { loadBackend } from '../../auth/backend-access.ts';
import { useMirlAuth } from '../../auth/MirlAuthContext.tsx';
import { classifyDevice, readDeviceTraits } from '../../device/device-kind.ts';
import { NOTHING_OPENED_NOTE, openInAppRoute } from '../../device/open-in-app.ts';
import { Button, buttonClass } from '../../ui/Button.tsx';
import { Progress } from '../../ui/Progress.tsx';
import { usePageMeta } from '../../ui/use-page-meta.ts';
import AuthCallback from './AuthCallback.tsx';
import controls from './AuthControls.module.css';
import { AuthAlert } from './AuthControls.tsx';
import { AuthLayout } from './AuthLayout.tsx';
import {
  accountOriginNote,
  appAuthLink,
  parseAuthReturn,
  readEmailLinkToken,
  withoutEmailLinkToken,
} from './app-return.ts';

/** Where the links in e-mails lead that carry a one-time token. */
export default function AppAuthReturn() {
  const { session, loading, configured } = useMirlAuth();
  const [params] = useState(() => parseAuthReturn(location.search));
  const [opensApp] = useState(() => {
    const traits = readDeviceTraits();
    return traits !== null && openInAppRoute(classifyDevice(traits)) !== null;
  });
  const check = useEmailLinkCheck(configured);

  if (check === 'failed') return <ExpiredLink />;
  if (check === 'pending') return <CheckingLink />;
  if (loading || !session) return <AuthCallback />;

  const note = accountOriginNote(params.origin);
  // The new password is chosen here: the application is not signed in by this link.
  const resetsPassword = params.purpose === 'reset';
  return (
    <AuthLayout
      title="Email confirmed"
      subtitle={`Your address is confirmed and you are signed in${opensApp ? '' : ' on this device'}.`}
      footer={<Link to="/account">Continue on the web</Link>}
    >
      <ReturnPageMeta />
      {resetsPassword && (
        <Link to="/reset-password" className={buttonClass('filled', true)}>
          Set a new password
        </Link>
      )}
      {opensApp && (
        <>
          <Button
            wide
            look={resetsPassword ? 'outline' : 'filled'}
            onClick={() => location.assign(appAuthLink(params))}
          >
            Open in DUDAriva
          </Button>
          <p className={controls.small}>{NOTHING_OPENED_NOTE}</p>
        </>
      )}
      {note && <p className={controls.small}>{note}</p>}
    </AuthLayout>
  );
}

type EmailLinkCheck = 'idle' | 'pending' | 'failed';

/** Redeems the address's token once; the session it gives arrives as a sign-in. */
function useEmailLinkCheck(configured: boolean): EmailLinkCheck {
  const [token] = useState(() => readEmailLinkToken(location.search));
  const [check, setCheck] = useState<EmailLinkCheck>(token && configured ? 'pending' : 'idle');
  const navigate = useNavigate();
  useEffect(() => {
    if (!token || !configured) return;
    let left = false;
    redeem(token).then((done) => {
      if (!left) setCheck(done ? 'idle' : 'failed');
    });
    return () => {
      left = true;
    };
  }, [token, configured]);
  useEffect(() => {
    // Whoever reloads the page, or comes back to it, must not be told that the link has expired.
    if (token && configured && check === 'idle') {
      navigate({ search: withoutEmailLinkToken(location.search) }, { replace: true });
    }
  }, [token, configured, check, navigate]);
  return check;
}

async function redeem({ tokenHash, type }: { tokenHash: string; type: string }): Promise<boolean> {
  try {
    const backend = await loadBackend();
    // The backend judges the type; it may know more of them than its client's list.
    const answer = await backend?.auth.verifyOtp({
      token_hash: tokenHash,
      type: type as EmailOtpType,
    });
    return !answer?.error;
  } catch {
    return false;
  }
}

const ExpiredLink = () => (
  <AuthLayout
    title="That link has expired"
    subtitle="Confirmation links can only be used once."
    footer={<Link to="/signin">Go to sign in</Link>}
  >
    <ReturnPageMeta />
    <AuthAlert>If the link worked the first time, the account is ready — try signing in.</AuthAlert>
  </AuthLayout>
);

const CheckingLink = () => (
  <AuthLayout title="Confirming your email" subtitle="One moment.">
    <ReturnPageMeta />
    <Progress label="Confirming your email" />
  </AuthLayout>
);

function ReturnPageMeta() {
  usePageMeta({
    path: '/app/auth',
    title: 'Email confirmed — DUDAriva',
    description: 'Completing sign-in.',
  });
  return null;
}

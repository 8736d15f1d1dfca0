/*
 * Receives a one-time token from the address, asks before redeeming it, and then confirms the
 * address and offers the ways onward. While a token is held and a backend is configured,
 * EmailLinkQuestion has the page to itself; a redeemed token is dropped from both the state and
 * the address, and the same component then draws the confirmation from the session. With no token
 * and no session, everything is left to AuthCallback. Token, purpose and device are read once, at
 * the first draw.
 */
import { useState } from 'react';
import { Link, useNavigate } from 'react-router';
import { type EmailLinkToken, LINK_EXPIRED } from '../../auth/auth-operations.ts';
import { useMirlAuth } from '../../auth/MirlAuthContext.tsx';
import { classifyDevice, readDeviceTraits } from '../../device/device-kind.ts';
import { isAppOffered, NOTHING_OPENED_NOTE, openInAppRoute } from '../../device/open-in-app.ts';
import { useDesktopPresence } from '../../device/use-desktop-presence.ts';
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
import { nameOfAccount, RESET_FAILURES, EMAIL_LINK_WORDS as WORDS } from './auth-words.ts';
import { useAttempt } from './use-auth-page.ts';

/** Where the links in e-mails lead that carry a one-time token. */
export default function AppAuthReturn() {
  const { session, loading, configured } = useMirlAuth();
  // Kept from the first draw, so that the navigation which takes the token out of the address
  // cannot change the purpose or origin used further down.
  const [params] = useState(() => parseAuthReturn(location.search));
  const [token, setToken] = useState(() => readEmailLinkToken(location.search));
  const [device] = useState(() => {
    const traits = readDeviceTraits();
    return traits ? classifyDevice(traits) : 'unknown';
  });
  // If the device is offered the application anyway, the search for a desktop program gets
  // 'unknown' instead of the device, since its answer would change nothing.
  const isOffered = isAppOffered(device);
  // A browser may ask its user before a page may look for other programs.
  const presence = useDesktopPresence(isOffered ? 'unknown' : device);
  // Needs a way to open the application on this device, and also either the general offer or a
  // sign that the program is present. A device with a route but neither of these gets no button,
  // and the subtitle then ends in "on this device".
  const opensApp = openInAppRoute(device) !== null && (isOffered || presence !== null);
  const navigate = useNavigate();

  // Comes before the session check: somebody may be signed in already, and the link must still be
  // asked about. Without a backend the token cannot be redeemed, so the page falls through to
  // AuthCallback, which says that sign-in is unavailable.
  if (token && configured) {
    const onRedeemed = () => {
      setToken(null);
      // Whoever reloads the page, or comes back to it, must not be told that the link has expired.
      void navigate({ search: withoutEmailLinkToken(location.search) }, { replace: true });
    };
    return <EmailLinkQuestion token={token} onRedeemed={onRedeemed} />;
  }
  if (loading || !session) return <AuthCallback />;

  const note = accountOriginNote(params.origin);
  // The new password is chosen here: the application is not signed in by this link.
  const resetsPassword = params.purpose === 'reset';
  // One button at most is filled. After a reset link that is the one for the new password, and
  // opening the application steps back to an outline.
  return (
    <AuthLayout
      title="Email confirmed"
      subtitle={`Your address is confirmed and you are signed in${opensApp ? '' : ' on this device'}.`}
      footer={<Link to="/account">Continue on the web</Link>}
    >
      <ReturnPageMeta />
      <p>{WORDS.signedInAs(nameOfAccount(session.user))}</p>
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

/** Nothing is redeemed before a press: the link may be a stranger's, for an account of theirs. */
function EmailLinkQuestion({ token, onRedeemed }: { token: EmailLinkToken; onRedeemed(): void }) {
  const { user, loading, signInWithLink } = useMirlAuth();
  const { busy, error, attempt } = useAttempt();
  // A truthy result from attempt means that the token was accepted. Otherwise the token stays in
  // the parent's state and the question is drawn again with the error, so that a passing failure
  // can be tried again.
  const redeem = async () => {
    if (await attempt(() => signInWithLink(token))) onRedeemed();
  };
  // Tested before loading and user, because redeeming can change both: the reader would otherwise
  // see the question flicker into another one while the call is still running.
  if (busy) return <CheckingLink />;
  // An expired link cannot be tried again, so this replaces the question instead of showing an
  // error above its button.
  if (error === LINK_EXPIRED) return <ExpiredLink resets={token.type === 'recovery'} />;
  if (loading) return <AuthLayout title={WORDS.title}>{null}</AuthLayout>;
  if (!user) {
    return (
      <AuthLayout title={WORDS.title} footer={<Link to="/">{WORDS.refuse}</Link>}>
        <ReturnPageMeta />
        <p>{WORDS.text}</p>
        <AuthAlert>{error}</AuthAlert>
        <Button wide onClick={redeem}>
          {WORDS.act}
        </Button>
      </AuthLayout>
    );
  }
  // Somebody is signed in here already, so staying with that account is the filled choice and
  // using the link the outlined one. Staying leaves the token unredeemed.
  return (
    <AuthLayout title={WORDS.signedInTitle} subtitle={WORDS.signedInAs(nameOfAccount(user))}>
      <ReturnPageMeta />
      <p>{WORDS.signedInText}</p>
      <AuthAlert>{error}</AuthAlert>
      <Link to="/account" replace className={buttonClass('filled', true)}>
        {WORDS.stay}
      </Link>
      <Button look="outline" wide onClick={redeem}>
        {WORDS.useAnyway}
      </Button>
    </AuthLayout>
  );
}

const ExpiredLink = ({ resets }: { resets: boolean }) => (
  <AuthLayout
    title="That link has expired"
    subtitle={`${resets ? 'Reset' : 'Confirmation'} links can only be used once.`}
    footer={<Link to="/signin">Go to sign in</Link>}
  >
    <ReturnPageMeta />
    <AuthAlert>
      {resets ? (
        <>
          {RESET_FAILURES.refused} <Link to="/forgot-password">Request a new one</Link>.
        </>
      ) : (
        'If the link worked the first time, the account is ready — try signing in.'
      )}
    </AuthAlert>
  </AuthLayout>
);

const CheckingLink = () => (
  <AuthLayout title="Confirming your email" subtitle="One moment.">
    <ReturnPageMeta />
    <Progress label="Confirming your email" />
  </AuthLayout>
);

/**
 * A component rather than a call in AppAuthReturn, so that the title is set only by the branches
 * that draw it. AuthCallback sets its own, and the two would otherwise compete.
 */
function ReturnPageMeta() {
  usePageMeta({
    path: '/app/auth',
    title: 'Email confirmed — DUDAriva',
    description: 'Completing sign-in.',
  });
  return null;
}

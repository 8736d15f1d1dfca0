/*
 * Signs somebody in by password or through a provider, with an optional first screen that asks
 * whether they have an account at all. Both ways report into one error line, and useSignInRoads
 * supplies the path that ends the page by redirect. A refusal for an unconfirmed address
 * additionally opens the way to a new confirmation link, which reuses the address and password
 * still in the form.
 */
import { type ReactNode, useState } from 'react';
import { Link, Navigate, useLocation, useNavigate } from 'react-router';
import { withReturnTo } from '../../addresses/return-to.ts';
import { EMAIL_NOT_CONFIRMED } from '../../auth/auth-operations.ts';
import { useMirlAuth } from '../../auth/MirlAuthContext.tsx';
import { Button } from '../../ui/Button.tsx';
import { usePageMeta } from '../../ui/use-page-meta.ts';
import { AccountChooser } from './AccountFaces.tsx';
import {
  AuthAlert,
  AuthField,
  AuthNotice,
  EmailField,
  ProviderButtons,
  SubmitButton,
} from './AuthControls.tsx';
import { AuthLayout } from './AuthLayout.tsx';
import styles from './auth-page.module.css';
import { AUTH_WORDS, HOST_AUTH_FLAGS } from './auth-words.ts';
import { chooserState, readChooserState } from './chooser-state.ts';
import { useAttempt, useSignInRoads } from './use-auth-page.ts';

/** `note` is what this device has to say to whoever signs in. */
export default function SignIn({ note }: { note?: ReactNode }) {
  usePageMeta({
    path: '/signin',
    title: 'Sign in — DUDAriva',
    description: 'Sign in to your DUDAriva account.',
  });
  const { configured, signInWithPassword, resendConfirmation } = useMirlAuth();
  const navigate = useNavigate();
  const { state } = useLocation();
  // Read once from the router's state, which links such as those in KnownAddressNote and
  // ForgotPassword attach. It can skip the chooser and fill in the address.
  const [asked] = useState(() => readChooserState(state));
  const [choosing, setChoosing] = useState(HOST_AUTH_FLAGS.opensOnChooser && !asked.chosen);
  const [email, setEmail] = useState(asked.email);
  const [password, setPassword] = useState('');
  const [unconfirmed, setUnconfirmed] = useState(false);
  // Holds the address and not just a flag, so that the notice goes on naming where the link went
  // if the field is edited afterwards.
  const [sentAgainTo, setSentAgainTo] = useState<string | null>(null);
  const { busy, error, setError, attempt } = useAttempt();
  // Receives setError, so that what it reports appears in the same alert as a refused password.
  const { returnPath, onward, providers } = useSignInRoads(setError);
  const signUpPath = withReturnTo('/signup', returnPath);
  const address = email.trim();

  // Stands after the hooks, which React needs to run in the same order on every draw. Replacing
  // the entry keeps Back from returning to a page that would redirect again.
  if (onward) return <Navigate to={onward} replace />;

  // Without a backend the choice would lead nowhere, so the page goes straight to the alert below.
  if (choosing && configured) {
    return (
      <AuthLayout title={AUTH_WORDS.chooserTitle}>
        <AccountChooser
          onHaveAccount={() => setChoosing(false)}
          onNeedAccount={() => navigate(signUpPath, { state: chooserState() })}
        />
      </AuthLayout>
    );
  }

  return (
    <AuthLayout
      title="Sign in"
      subtitle="Reach your waypoints and routes from any device."
      footer={
        <>
          New here? <Link to={signUpPath}>Create an account</Link>
        </>
      }
    >
      {configured ? (
        <>
          <ProviderButtons {...providers} />
          <form
            className={styles.form}
            onSubmit={(event) => {
              event.preventDefault();
              // A new try takes the earlier notice away, and lets the resend button appear again
              // if the address is still unconfirmed.
              setSentAgainTo(null);
              void attempt(async () => {
                const refusal = await signInWithPassword(address, password);
                // Set on each answer, not only on a match: an unconfirmed address brings the
                // resend button up, and a wrong password on the next try takes it away.
                setUnconfirmed(refusal === EMAIL_NOT_CONFIRMED);
                // Handed on to attempt, which needs the refusal to show it as the error.
                return refusal;
              });
            }}
          >
            <EmailField value={email} onChange={setEmail} />
            <AuthField
              label="Password"
              type="password"
              autoComplete="current-password"
              reveal={HOST_AUTH_FLAGS.revealPassword}
              required
              hint={<Link to={withReturnTo('/forgot-password', returnPath)}>Forgot?</Link>}
              value={password}
              onChange={(event) => setPassword(event.target.value)}
            />
            <AuthAlert>{error}</AuthAlert>
            {unconfirmed && !sentAgainTo && (
              <Button
                look="outline"
                wide
                onClick={async () => {
                  // Shares attempt with the form, so the submit button is disabled meanwhile and a
                  // failure lands in the same alert. The resend button then stays for another try,
                  // as sentAgainTo is still null.
                  const sent = await attempt(() => resendConfirmation(address, password));
                  if (sent) setSentAgainTo(address);
                }}
              >
                {AUTH_WORDS.sendLinkAgain}
              </Button>
            )}
            <AuthNotice>{sentAgainTo && AUTH_WORDS.linkSentAgain(sentAgainTo)}</AuthNotice>
            <SubmitButton busy={busy}>Sign in</SubmitButton>
          </form>
          {note}
        </>
      ) : (
        <AuthAlert>Sign-in is not available on this deployment yet.</AuthAlert>
      )}
    </AuthLayout>
  );
}

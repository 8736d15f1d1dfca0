/*
 * Shows the sign-up form and, once an account has been requested, what to do next. Three things
 * decide the view: a signed-in session redirects away, the sent flag replaces the form with a
 * created panel or an e-mail notice, and an unconfigured deployment shows only an alert.
 * Submitting checks the password locally, stores the return path, then runs the request through
 * the attempt helper, whose result sets the flag. Provider buttons take the other road and report
 * into the same error state.
 */
import { useState } from 'react';
import { Link, Navigate, useNavigate } from 'react-router';
import { keepReturnToForLetter, withReturnTo } from '../../addresses/return-to.ts';
import { useMirlAuth } from '../../auth/MirlAuthContext.tsx';
import { RouteLink } from '../../ui/RouteLink.tsx';
import { usePageMeta } from '../../ui/use-page-meta.ts';
import { AccountCreatedPanel, KnownAddressNote } from './AccountFaces.tsx';
import controls from './AuthControls.module.css';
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
import { chooserState } from './chooser-state.ts';
import { passwordProblem } from './password-rule.ts';
import { useAttempt, useSignInRoads } from './use-auth-page.ts';

export default function SignUp() {
  usePageMeta({
    path: '/signup',
    title: 'Create your account — DUDAriva',
    description: 'Create a DUDAriva account to reach your waypoints and routes from any device.',
  });
  const { configured, signUpWithPassword } = useMirlAuth();
  const navigate = useNavigate();
  const [name, setName] = useState('');
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');
  // Set only after the request succeeded. The typed fields stay in state beside it, so the later
  // views can still name the address.
  const [sent, setSent] = useState(false);
  const { busy, error, setError, attempt } = useAttempt();
  // Takes the setter from the line above, so a failed provider sign-in appears in the same alert
  // as a refused form.
  const { returnPath, onward, providers } = useSignInRoads(setError);
  const signInPath = withReturnTo('/signin', returnPath);
  // Trimmed once here, so the request, the notice and the state handed to the sign-in page all use
  // the same address.
  const address = email.trim();

  // Stays below every hook, because React needs the same hooks in the same order on each render.
  // It also comes before the sent views: if signing up brings a session at once, the visitor moves
  // on without seeing them. Replacing the history entry keeps Back from landing here and being
  // redirected again.
  if (onward) return <Navigate to={onward} replace />;

  // With the flag off, a sent form falls through to the notice inside the ordinary layout below.
  if (sent && configured && HOST_AUTH_FLAGS.createdScreen) {
    return (
      <AuthLayout title={AUTH_WORDS.createdTitle}>
        <AccountCreatedPanel
          email={address}
          returnPath={returnPath}
          onSignIn={() => navigate(signInPath, { state: chooserState(address) })}
          onStartAgain={() => {
            // Brings the form back with name, address and password still filled in, since their
            // state lives in this component and not in the panel.
            setSent(false);
            setError(null);
          }}
        />
      </AuthLayout>
    );
  }

  return (
    <AuthLayout
      title="Create your account"
      subtitle="Your waypoints and routes, on every device you sail with."
      footer={
        <>
          Already have an account?{' '}
          <Link to={signInPath} state={chooserState()}>
            Sign in
          </Link>
        </>
      }
    >
      {!configured && <AuthAlert>Sign-up is not available on this deployment yet.</AuthAlert>}
      {configured && sent && (
        <>
          <AuthNotice>
            Check your email. We have sent a link to <strong>{address}</strong> — open it to finish
            creating your account.
          </AuthNotice>
          <p>
            The link signs you in. You will be asked to read and acknowledge what DUDAriva is for
            before the chart opens.
          </p>
          <KnownAddressNote email={address} returnPath={returnPath} />
        </>
      )}
      {configured && !sent && (
        <>
          <ProviderButtons {...providers} />
          <form
            className={styles.form}
            onSubmit={async (event) => {
              // Must run before the first await; otherwise the browser submits the form itself and
              // reloads the page.
              event.preventDefault();
              const problem = passwordProblem(password);
              // Ends before any request, so the button never turns busy. The password is measured
              // and sent untrimmed: "abcde" stops here with 5 characters, while "abcde " passes
              // with 6.
              if (problem) return setError(problem);
              // Done before the request, so the path is already stored when the letter goes out; a
              // refused sign-up has stored it too.
              keepReturnToForLetter(returnPath);
              if (await attempt(() => signUpWithPassword(address, password, name.trim()))) {
                setSent(true);
                // On a phone the button stands far below what is said now.
                scrollTo(0, 0);
              }
            }}
          >
            <AuthField
              label="Name"
              type="text"
              autoComplete="name"
              required
              placeholder="Your name"
              value={name}
              onChange={(event) => setName(event.target.value)}
            />
            <EmailField value={email} onChange={setEmail} />
            <AuthField
              label="Password"
              type="password"
              autoComplete="new-password"
              reveal={HOST_AUTH_FLAGS.revealPassword}
              required
              placeholder="At least 6 characters"
              value={password}
              onChange={(event) => setPassword(event.target.value)}
            />
            <AuthAlert>{error}</AuthAlert>
            <SubmitButton busy={busy}>Create account</SubmitButton>
          </form>
          <p className={controls.small}>
            DUDAriva is for <strong>situational awareness only</strong> — it is not an ECDIS and not
            for primary navigation. Before the chart opens you will be asked to read that in full
            and acknowledge it, along with the <RouteLink to="/terms">Terms</RouteLink> and{' '}
            <RouteLink to="/privacy">Privacy Policy</RouteLink>.
          </p>
        </>
      )}
    </AuthLayout>
  );
}

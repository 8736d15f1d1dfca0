/*
 * Lets the reader of a reset link choose a new password for the session that the link has brought.
 * The address is examined for a code and for a provider's error, and the form appears only when
 * neither stands in the way and a session is there. A successful update shows a notice, and a
 * timer then leads to the account page.
 */
import { type FormEvent, useEffect, useState } from 'react';
import { Link, useNavigate } from 'react-router';
import { useMirlAuth } from '../../auth/MirlAuthContext.tsx';
import { usePageMeta } from '../../ui/use-page-meta.ts';
import { AuthAlert, AuthField, AuthNotice, SubmitButton } from './AuthControls.tsx';
import { AuthLayout } from './AuthLayout.tsx';
import styles from './auth-page.module.css';
import { nameOfAccount, RESET_FAILURES } from './auth-words.ts';
import { passwordProblem } from './password-rule.ts';
import { parseProviderError } from './provider-error.ts';
import { useAddressCode } from './use-address-code.ts';
import { useAttempt } from './use-auth-page.ts';

/** Long enough to read that it worked. */
const DONE_MS = 1200;

/** The link in the reset e-mail signs its reader in; all that is left is to choose the password. */
export default function ResetPassword() {
  usePageMeta({
    path: '/reset-password',
    title: 'Set a new password — DUDAriva',
    description: 'Choose a new password for your DUDAriva account.',
  });
  const { configured, loading, session, updatePassword } = useMirlAuth();
  const navigate = useNavigate();
  const [password, setPassword] = useState('');
  const [done, setDone] = useState(false);
  const { busy, error, setError, attempt } = useAttempt();
  const code = useAddressCode();
  const [refused] = useState(() => parseProviderError(location.href) !== null);

  // Runs only after success. The cleanup cancels the move if the page is left before the 1.2 s are
  // over, and replace keeps the finished form out of the history.
  useEffect(() => {
    if (!done) return;
    const timer = setTimeout(() => navigate('/account', { replace: true }), DONE_MS);
    return () => clearTimeout(timer);
  }, [done, navigate]);

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // The form is marked noValidate, so the browser does not enforce the required field: an empty
    // or unfit password has to be caught here, before anything is sent.
    const problem = passwordProblem(password);
    if (problem) setError(problem);
    else if (await attempt(() => updatePassword(password))) setDone(true);
  };

  // Called as a function, not used as a component. Being created anew on each draw, it would count
  // as a new component each time, and the password field would be remounted and lose its focus at
  // every key.
  const body = () => {
    if (!configured) {
      return <AuthAlert>Password reset is not available on this deployment yet.</AuthAlert>;
    }
    // Must come before the session test: until loading and the code's check are over, a missing
    // session does not yet mean a bad link.
    if (loading || code === 'checking') return <p>Checking your link…</p>;
    // Without the session that the link brings, this would be the password of whoever is signed in here.
    if (!session || refused || code !== 'none') {
      // With no code at fault the text is the one for a refused link; any other outcome of the
      // code picks its own text.
      return (
        <AuthAlert>
          {RESET_FAILURES[code === 'none' ? 'refused' : code]}{' '}
          <Link to="/forgot-password">Request a new one</Link>.
        </AuthAlert>
      );
    }
    if (done) return <AuthNotice>Password updated. Taking you to your account…</AuthNotice>;
    return (
      <form className={styles.form} onSubmit={submit} noValidate>
        <p>
          For the account <strong>{nameOfAccount(session.user)}</strong>
        </p>
        <AuthField
          label="New password"
          hint="6+ characters"
          type="password"
          autoComplete="new-password"
          required
          value={password}
          onChange={(event) => setPassword(event.target.value)}
        />
        <AuthAlert>{error}</AuthAlert>
        <SubmitButton busy={busy}>Update password</SubmitButton>
      </form>
    );
  };

  return (
    <AuthLayout title="Set a new password" footer={<Link to="/signin">Back to sign in</Link>}>
      {body()}
    </AuthLayout>
  );
}

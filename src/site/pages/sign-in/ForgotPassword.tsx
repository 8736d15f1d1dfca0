/*
 * Asks for an e-mail address and has a reset link sent to it. The form gives way to a notice once
 * the request has gone through, and a deployment without a backend shows an alert in place of
 * both.
 */
import { useState } from 'react';
import { Link, useLocation } from 'react-router';
import { readReturnTo, signInPathWithReturn } from '../../addresses/return-to.ts';
import { useMirlAuth } from '../../auth/MirlAuthContext.tsx';
import { usePageMeta } from '../../ui/use-page-meta.ts';
import { AuthAlert, AuthNotice, EmailField, SubmitButton } from './AuthControls.tsx';
import { AuthLayout } from './AuthLayout.tsx';
import styles from './auth-page.module.css';
import { chooserState } from './chooser-state.ts';
import { useAttempt } from './use-auth-page.ts';

export default function ForgotPassword() {
  usePageMeta({
    path: '/forgot-password',
    title: 'Reset your password — DUDAriva',
    description: 'Send a password reset link to your DUDAriva account email.',
  });
  const { configured, sendPasswordReset } = useMirlAuth();
  // Used only for the way back to sign-in, so that somebody who turns round still ends up where
  // they were heading.
  const returnPath = readReturnTo(useLocation().search);
  const [email, setEmail] = useState('');
  const [sent, setSent] = useState(false);
  const { busy, error, attempt } = useAttempt();
  // Trimmed once for both the request and the notice, so that the two name the same address. The
  // field keeps the text as typed.
  const address = email.trim();

  return (
    <AuthLayout
      title="Reset your password"
      subtitle="We'll email you a link to set a new one."
      footer={
        <Link to={signInPathWithReturn(returnPath)} state={chooserState()}>
          Back to sign in
        </Link>
      }
    >
      {!configured && (
        <AuthAlert>Password reset is not available on this deployment yet.</AuthAlert>
      )}
      {configured && sent && (
        <AuthNotice>
          If an account exists for <strong>{address}</strong>, a reset link is on its way.
        </AuthNotice>
      )}
      {configured && !sent && (
        <form
          className={styles.form}
          onSubmit={async (event) => {
            event.preventDefault();
            // A failed attempt leaves the form and its text in place with the error beneath. After
            // success the notice says "if an account exists", so it does not tell whether the
            // address is known.
            if (await attempt(() => sendPasswordReset(address))) setSent(true);
          }}
        >
          <EmailField value={email} onChange={setEmail} />
          <AuthAlert>{error}</AuthAlert>
          <SubmitButton busy={busy}>Send reset link</SubmitButton>
        </form>
      )}
    </AuthLayout>
  );
}

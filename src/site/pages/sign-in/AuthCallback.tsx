/*
 * Waits for a sign-in that was started elsewhere to arrive, then sends its owner on to the
 * remembered path or to the account page. What it draws follows from the session, an error in the
 * address and the state of the address code, tested in a fixed order: redirect, closed sign-up,
 * foreign code, failure, and progress last. A timer runs beside this and goes back to the sign-in
 * page if nothing arrives.
 */
import { useEffect, useState } from 'react';
import { Link, Navigate, useNavigate } from 'react-router';
import {
  keepReturnToForLetter,
  readRememberedReturnTo,
  readReturnToOfLetter,
  signInPathWithReturn,
} from '../../addresses/return-to.ts';
import { OFFLINE } from '../../auth/auth-operations.ts';
import { useMirlAuth } from '../../auth/MirlAuthContext.tsx';
import { buttonClass } from '../../ui/Button.tsx';
import { Progress } from '../../ui/Progress.tsx';
import { usePageMeta } from '../../ui/use-page-meta.ts';
import { AuthAlert } from './AuthControls.tsx';
import { AuthLayout } from './AuthLayout.tsx';
import {
  CONFIRMED_ELSEWHERE,
  EMAIL_LINK_WORDS,
  nameOfAccount,
  PROVIDER_FAILURES,
} from './auth-words.ts';
import { parseProviderError } from './provider-error.ts';
import { useAddressCode } from './use-address-code.ts';

/** How long a sign-in may take to arrive before its page gives up. */
const GIVE_UP_MS = 6_000;
/** The same while the backend has not said anything yet: a poor network gets more time. */
const SILENT_MS = 20_000;

/** Where a provider, or the link in a confirmation e-mail, brings somebody back to. */
export default function AuthCallback() {
  const { session, loading, configured } = useMirlAuth();
  const navigate = useNavigate();
  const [failure] = useState(() => parseProviderError(location.href));
  // The path kept for the letter wins over the generally remembered one. It has to be read into
  // state here, because the effect below clears the letter's path after the first draw.
  const [returnPath] = useState(() => readReturnToOfLetter() ?? readRememberedReturnTo());
  // It counts once. The page may begin to be drawn more than once before it is there.
  useEffect(() => keepReturnToForLetter(null), []);
  const signInPath = signInPathWithReturn(returnPath);
  const code = useAddressCode();
  const isLost = failure !== null || code === 'refused' || code === 'unanswered';
  usePageMeta({
    path: '/auth/callback',
    title: isLost ? "Sign-in didn't complete — DUDAriva" : 'Signing you in — DUDAriva',
    description: 'Completing sign-in.',
  });

  // Null means no timer: the outcome is known, or the code's check is still deciding it. The timer
  // starts afresh when the value changes: if loading ends without a session after 5 s, the 20 s
  // timer is dropped and a new one of 6 s sends the reader away at 11 s in all.
  const waitMs = session || failure || code !== 'none' ? null : loading ? SILENT_MS : GIVE_UP_MS;
  useEffect(() => {
    if (waitMs === null) return;
    const timer = setTimeout(() => navigate(signInPath, { replace: true }), waitMs);
    return () => clearTimeout(timer);
  }, [waitMs, navigate, signInPath]);

  // Until its code has been checked, whoever is signed in here was so before.
  if (!loading && session && code !== 'checking' && code !== 'foreign')
    return <Navigate to={returnPath ?? '/account'} replace />;

  // An existing session outranks a provider's refusal: with loading over and no code being checked
  // or found foreign, the redirect above has already happened.
  if (failure?.code === 'signup_disabled') {
    return (
      <AuthLayout
        title="There's no account for that yet"
        footer={
          <>
            Signed up with an email address instead? <Link to={signInPath}>Sign in</Link>
          </>
        }
      >
        <p>
          If you already have a DUDAriva account, it still works — try the provider you originally
          used, or sign in with your email and password.
        </p>
      </AuthLayout>
    );
  }

  // The session here is not the code's doing, so the page names the account and lets the reader
  // decide instead of redirecting.
  if (code === 'foreign' && session) {
    return (
      <AuthLayout title={CONFIRMED_ELSEWHERE.signedInTitle}>
        <p>{CONFIRMED_ELSEWHERE.signedIn(nameOfAccount(session.user))}</p>
        <Link to={returnPath ?? '/account'} replace className={buttonClass('filled', true)}>
          {EMAIL_LINK_WORDS.stay}
        </Link>
      </AuthLayout>
    );
  }

  if (code === 'foreign') {
    return (
      <AuthLayout title={CONFIRMED_ELSEWHERE.title}>
        <p>
          {CONFIRMED_ELSEWHERE.before}
          <Link to={signInPath}>{CONFIRMED_ELSEWHERE.act}</Link>
          {CONFIRMED_ELSEWHERE.after}
        </p>
      </AuthLayout>
    );
  }

  // An unanswered check is reported as being offline, even beside a provider's error. A refused
  // code without such an error has no failure to look up and takes the 'other' text.
  if (isLost) {
    return (
      <AuthLayout
        title="That sign-in didn't complete"
        footer={<Link to={signInPath}>Back to sign in</Link>}
      >
        <AuthAlert>
          {code === 'unanswered' ? OFFLINE : PROVIDER_FAILURES[failure?.code ?? 'other']}
        </AuthAlert>
      </AuthLayout>
    );
  }

  return (
    <AuthLayout title="Signing you in" subtitle="One moment.">
      {configured ? (
        <Progress label="Completing sign-in" />
      ) : (
        <AuthAlert>Sign-in is not available on this deployment yet.</AuthAlert>
      )}
    </AuthLayout>
  );
}

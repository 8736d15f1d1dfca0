import { useEffect, useState } from 'react';
import { Link, Navigate, useNavigate } from 'react-router';
import { readRememberedReturnTo, signInPathWithReturn } from '../../addresses/return-to.ts';
import { useMirlAuth } from '../../auth/MirlAuthContext.tsx';
import { Progress } from '../../ui/Progress.tsx';
import { usePageMeta } from '../../ui/use-page-meta.ts';
import { AuthAlert } from './AuthControls.tsx';
import { AuthLayout } from './AuthLayout.tsx';
import { PROVIDER_FAILURES } from './auth-words.ts';
import { parseProviderError } from './provider-error.ts';

/** How long a sign-in may take to arrive before its page gives up. */
const GIVE_UP_MS = 6_000;
/** The same while the backend has not said anything yet: a poor network gets more time. */
const SILENT_MS = 20_000;

/** Where a provider, or the link in a confirmation e-mail, brings somebody back to. */
export default function AuthCallback() {
  const { session, loading, configured } = useMirlAuth();
  const navigate = useNavigate();
  const [failure] = useState(() => parseProviderError(location.href));
  const [returnPath] = useState(readRememberedReturnTo);
  const signInPath = signInPathWithReturn(returnPath);
  usePageMeta({
    path: '/auth/callback',
    title: failure ? "Sign-in didn't complete — DUDAriva" : 'Signing you in — DUDAriva',
    description: 'Completing sign-in.',
  });

  const waitMs = session || failure ? null : loading ? SILENT_MS : GIVE_UP_MS;
  useEffect(() => {
    if (waitMs === null) return;
    const timer = setTimeout(() => navigate(signInPath, { replace: true }), waitMs);
    return () => clearTimeout(timer);
  }, [waitMs, navigate, signInPath]);

  if (!loading && session) return <Navigate to={returnPath ?? '/account'} replace />;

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

  if (failure) {
    return (
      <AuthLayout
        title="That sign-in didn't complete"
        footer={<Link to={signInPath}>Back to sign in</Link>}
      >
        <AuthAlert>{PROVIDER_FAILURES[failure.code]}</AuthAlert>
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

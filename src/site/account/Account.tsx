import { useState } from 'react';
import { Link, Navigate, useLocation } from 'react-router';
import { useMirlAuth } from '../auth/MirlAuthContext.tsx';
import type { AccountUser } from '../auth/session-reach.ts';
import { signInPathWithReturn } from '../return-to.ts';
import { Button, buttonClass } from '../ui/Button.tsx';
import { useHasScreen } from '../ui/has-screen.ts';
import { Panel } from '../ui/Panel.tsx';
import { usePageMeta } from '../ui/use-page-meta.ts';
import styles from './Account.module.css';

/** Who is signed in here, and the way out. */
export default function Account() {
  usePageMeta({
    path: '/account',
    title: 'Your account — DUDAriva',
    description: 'Manage your DUDAriva account.',
  });
  const { loading, user, signOut } = useMirlAuth();
  const { pathname, search } = useLocation();
  const hasScreen = useHasScreen();
  if (loading) return <div className={styles.page} aria-busy="true" />;
  if (!user) return <Navigate to={signInPathWithReturn(pathname + search)} replace />;
  return (
    <div className={styles.page}>
      <header className={styles.head}>
        <h1>Your account</h1>
        {hasScreen('/app/chart') && (
          <Link to="/app/chart" className={buttonClass('filled')}>
            Open charts <span aria-hidden="true">→</span>
          </Link>
        )}
      </header>
      <Panel title="You">
        <dl className={styles.facts}>
          {factsOf(user).map(([label, value]) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      </Panel>
      <Panel title="Leaving">
        <SignOut usesGoogle={providersOf(user).includes('google')} signOut={signOut} />
      </Panel>
    </div>
  );
}

function SignOut({ usesGoogle, signOut }: { usesGoogle: boolean; signOut: () => Promise<void> }) {
  const [leaving, setLeaving] = useState(false);
  return (
    <>
      {usesGoogle && (
        <p className={styles.note}>
          Signing out of DUDAriva does not sign you out of Google in your web browser. On a shared
          computer, sign out of Google there too.
        </p>
      )}
      <Button
        look="outline"
        disabled={leaving}
        onClick={() => {
          setLeaving(true);
          signOut().finally(() => setLeaving(false));
        }}
      >
        Sign out
      </Button>
    </>
  );
}

function factsOf(user: AccountUser): [string, string][] {
  const { full_name: fullName, name } = user.user_metadata ?? {};
  const provider = String(user.app_metadata?.provider ?? 'email');
  const rows: [string, unknown][] = [
    ['Name', fullName || name],
    ['Email', user.email],
    [
      'Signed in with',
      provider === 'email' ? provider : provider.charAt(0).toUpperCase() + provider.slice(1),
    ],
  ];
  return rows.filter((row): row is [string, string] => typeof row[1] === 'string' && row[1] !== '');
}

function providersOf({ app_metadata: about = {} }: AccountUser): unknown[] {
  return [about.provider, ...(Array.isArray(about.providers) ? about.providers : [])];
}

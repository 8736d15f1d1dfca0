/*
 * Guards the crew page by session: a blank busy page while the session is being settled, a
 * redirect to sign-in without a user, and otherwise the crew view, whose code is imported
 * separately.
 */
import { Link, Navigate, useLocation } from 'react-router';
import { signInPathWithReturn } from '../addresses/return-to.ts';
import { SITE_ORIGIN } from '../addresses/site-links.ts';
import { useMirlAuth } from '../auth/MirlAuthContext.tsx';
import { loadedLater } from '../ui/loaded-later.tsx';
import { usePageMeta } from '../ui/use-page-meta.ts';
import styles from './Crew.module.css';

/**
 * loadedLater gets a function, so importing this page doesn't by itself import the crew view.
 */
const CrewSurface = loadedLater(() =>
  import('../crew/CrewSurface.tsx').then((module) => module.CrewSurface),
);

/** The signed-in user's own place for the people they sail with. */
export default function CrewPage() {
  usePageMeta({
    path: '/crew',
    title: 'Your crew — DUDAriva',
    description: 'The people you sail with, and the people who sail with you.',
  });
  const { loading, user } = useMirlAuth();
  const { pathname, search } = useLocation();
  // Has to come before the test for a user, or somebody whose session is still loading could be
  // sent to sign in.
  if (loading) return <div className={styles.page} aria-busy="true" />;
  // `replace` keeps this address out of the history, so Back doesn't lead into the same redirect
  // again.
  if (!user) return <Navigate to={signInPathWithReturn(pathname + search)} replace />;
  return (
    <div className={styles.page}>
      <h1>Your crew</h1>
      <p>
        Recording somebody as crew is a note in your logbook. They agree first, and either of you
        can end it — see <Link to="/account">your account</Link> for everything else.
      </p>
      <CrewSurface key={user.id} userId={user.id} origin={SITE_ORIGIN} />
    </div>
  );
}

/*
 * Shows the account page to a signed-in user and sends a visitor without one to the sign-in page.
 * The auth context decides between the two, after a busy placeholder while it is still loading.
 * The page is keyed by the user's id, so a change of user builds it anew with fresh state in its
 * sections. Five panels come from dynamic imports, apart from the page's own code, and the links
 * to the charts and the crew page appear only where hasScreen admits them.
 */
import { Link, Navigate, useLocation } from 'react-router';
import { signInPathWithReturn } from '../addresses/return-to.ts';
import { useMirlAuth } from '../auth/MirlAuthContext.tsx';
import type { AccountUser } from '../auth/session-reach.ts';
import { buttonClass } from '../ui/Button.tsx';
import { useHasScreen } from '../ui/has-screen.ts';
import { loadedLater } from '../ui/loaded-later.tsx';
import { TitledCard } from '../ui/TitledCard.tsx';
import { usePageMeta } from '../ui/use-page-meta.ts';
import styles from './Account.module.css';
import { AccountSection } from './AccountSection.tsx';
import { ACCOUNT_DATA_WORDS, ACCOUNT_WORDS as WORDS } from './account-words.ts';
import { LegalLinks } from './LegalLinks.tsx';
import { PrivacyMail } from './PrivacyMail.tsx';
import { SignOut } from './SignOut.tsx';
import { useHashScroll } from './use-hash-scroll.ts';

/**
 * Rendered only when the address asks for it, so other visits need not fetch its code. The import
 * gives a whole module, and the then step takes the named component out of it.
 */
const SyncDiagnostic = loadedLater(() =>
  import('./SyncDiagnostic.tsx').then((module) => module.SyncDiagnostic),
);
const BoatGarage = loadedLater(() =>
  import('../boats-panel/BoatGarage.tsx').then((module) => module.BoatGarage),
);
const RecordSyncCards = loadedLater(() =>
  import('./consent/RecordSyncCards.tsx').then((module) => module.RecordSyncCards),
);
const SettingsSyncConsent = loadedLater(() =>
  import('./consent/SettingsSyncConsent.tsx').then((module) => module.SettingsSyncConsent),
);
const MaintenanceLog = loadedLater(() =>
  import('../boats-panel/maintenance/MaintenanceLog.tsx').then((module) => module.MaintenanceLog),
);

/** Who is signed in here, what is kept of them and where, their boats, and the way out. */
export default function Account() {
  // This and the hooks below stand before the early returns, because React needs the same hooks in
  // the same order on each render, whether or not there is a user yet.
  usePageMeta({
    path: '/account',
    title: 'Your account — DUDAriva',
    description: 'Manage your DUDAriva account.',
  });
  const { loading, user, signOut } = useMirlAuth();
  const { pathname, search } = useLocation();
  const hasScreen = useHasScreen();
  // Turns true only when the sections are rendered. Before that, the ids that a hash could point
  // to are not in the document.
  useHashScroll(!loading && user !== null);
  // Has to come before the check for a user: while the session is still loading, a missing user
  // doesn't mean signed out, and the redirect would send away somebody who is signed in.
  if (loading) return <div className={styles.page} aria-busy="true" />;
  // The query goes along, so /account?sync=1 is still asked for after the sign-in. Replacing the
  // history entry keeps the Back button from landing here and being redirected again.
  if (!user) return <Navigate to={signInPathWithReturn(pathname + search)} replace />;
  return (
    // Another tab may sign in somebody else: nothing that was read or asked for one person stays for the next.
    <div key={user.id} className={styles.page}>
      <header className={styles.head}>
        <h1>{WORDS.title}</h1>
        {hasScreen('/app/chart') && (
          <Link to="/app/chart" className={buttonClass('filled')}>
            {WORDS.openCharts} <span aria-hidden="true">→</span>
          </Link>
        )}
      </header>
      <AccountSection id="you">
        <dl className={styles.facts}>
          {factsOf(user).map(([label, value]) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      </AccountSection>
      <AccountSection id="data">
        <TitledCard title={ACCOUNT_DATA_WORDS.heading}>
          {ACCOUNT_DATA_WORDS.headline().map((paragraph) => (
            <p key={paragraph}>{paragraph}</p>
          ))}
          <p className={styles.note}>{ACCOUNT_DATA_WORDS.durability}</p>
          {syncDiagnosticRequested(search) && <SyncDiagnostic key={user.id} />}
        </TitledCard>
        <RecordSyncCards />
        <SettingsSyncConsent userId={user.id} />
      </AccountSection>
      <AccountSection id="boat">
        <section id="garage">
          <BoatGarage signedIn userId={user.id} />
        </section>
        <section id="maintenance">
          <MaintenanceLog signedIn userId={user.id} />
        </section>
      </AccountSection>
      {hasScreen('/crew') && (
        <AccountSection id="crew">
          <TitledCard title={WORDS.crewLink}>
            <p>{WORDS.crewNote}</p>
            <Link to="/crew" className={buttonClass('outline')}>
              {WORDS.crewLink}
            </Link>
          </TitledCard>
        </AccountSection>
      )}
      <AccountSection id="leaving">
        <SignOut user={user} signOut={signOut} />
        <TitledCard title={WORDS.deletingTitle}>
          <p>{WORDS.deletingNote}</p>
          <Link to="/account/delete" className={buttonClass('outline')}>
            {WORDS.deletingLink}
          </Link>
          <p className={styles.note}>{ACCOUNT_DATA_WORDS.deletionLocalNote}</p>
          <p className={styles.note}>
            {WORDS.cannotSignIn.before} <PrivacyMail /> {WORDS.cannotSignIn.after}
          </p>
        </TitledCard>
      </AccountSection>
      <LegalLinks />
    </div>
  );
}

/**
 * Only the exact value 1 counts: ?sync=1 gives true, while ?sync=true, or no such parameter, gives
 * false.
 */
const syncDiagnosticRequested = (search: string): boolean =>
  new URLSearchParams(search).get('sync') === '1';

/**
 * Builds the rows first, with values of unknown type, and then drops those that have nothing to
 * show. A user with only an id gets a single row, "Signed in with: email".
 */
function factsOf(user: AccountUser): [string, string][] {
  // The metadata may be missing altogether, and the empty object keeps the destructuring from
  // throwing.
  const { full_name: fullName, name } = user.user_metadata ?? {};
  // An account that names no provider counts as one that signed in by email.
  const provider = String(user.app_metadata?.provider ?? 'email');
  // An empty full name falls through to the other name, because || also passes over empty strings.
  // A provider gets a capital, as "google" becomes "Google", but "email" stays in lower case.
  const rows: [string, unknown][] = [
    ['Name', fullName || name],
    ['Email', user.email],
    [
      'Signed in with',
      provider === 'email' ? provider : provider.charAt(0).toUpperCase() + provider.slice(1),
    ],
  ];
  // The type guard turns the unknown values into strings for the return type, so both of its
  // checks have to stay in step with what it promises.
  return rows.filter((row): row is [string, string] => typeof row[1] === 'string' && row[1] !== '');
}

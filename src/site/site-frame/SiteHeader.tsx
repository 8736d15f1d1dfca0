import { useEffect, useRef, useState } from 'react';
import { Link, useLocation } from 'react-router';
import {
  initialsOf,
  type SignedInIdentity,
  useSignedInIdentity,
} from '../auth/signed-in-identity.ts';
import { isUnderPath, SITE_NAV, type SiteLinkRow, SURFACES } from '../pages/common/site-map.ts';
import { HeaderTideChip } from '../tides/HeaderTideChip.tsx';
import { LogoMark, Wordmark } from '../ui/BrandMarks.tsx';
import { classes } from '../ui/classes.ts';
import { MenuGlyph } from '../ui/glyphs.tsx';
import { useHasScreen } from '../ui/has-screen.ts';
import { RemoteImage } from '../ui/RemoteImage.tsx';
import styles from './SiteHeader.module.css';
import { SurfacesMenu } from './SurfacesMenu.tsx';
import { useScrolledPast } from './use-scrolled-past.ts';

export function SiteHeader() {
  const { pathname } = useLocation();
  const identity = useSignedInIdentity();
  const hasScreen = useHasScreen();
  const nav = SITE_NAV.filter(({ to }) => hasScreen(to));
  const sentinel = useRef<HTMLDivElement>(null);
  const scrolled = useScrolledPast(sentinel);
  const menuButton = useRef<HTMLButtonElement>(null);
  const [menuOpen, setMenuOpen] = useState(false);
  const [menuPath, setMenuPath] = useState(pathname);
  if (menuPath !== pathname) {
    // Going to another page closes the menu, and coming back does not open it again.
    setMenuPath(pathname);
    setMenuOpen(false);
  }

  useEffect(() => {
    if (!menuOpen) return;
    const closeOnEscape = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      setMenuOpen(false);
      menuButton.current?.focus();
    };
    document.addEventListener('keydown', closeOnEscape);
    return () => document.removeEventListener('keydown', closeOnEscape);
  }, [menuOpen]);

  return (
    <>
      <div ref={sentinel} className={styles.sentinel} aria-hidden="true" />
      <header className={classes(styles.header, (scrolled || menuOpen) && styles.raised)}>
        <a className={styles.skip} href="#main">
          Skip to content
        </a>
        <div className={styles.bar}>
          <div className={styles.leading}>
            <Link to="/" aria-label="ZAVO — home" className={styles.home}>
              <LogoMark size={28} />
              <Wordmark height={18} />
            </Link>
            <HeaderTideChip />
          </div>
          {nav.length > 0 && (
            <nav aria-label="Primary" className={styles.wideNav}>
              {nav.map(({ to, label }) =>
                to === '/mirl' ? (
                  <SurfacesMenu key={to} current={isUnderPath(pathname, to)} />
                ) : (
                  <Link key={to} to={to} {...currentMarks(pathname, to)}>
                    {label}
                  </Link>
                ),
              )}
            </nav>
          )}
          <div className={styles.account}>
            {identity ? <AccountChip identity={identity} /> : <SignInLinks />}
          </div>
          {nav.length > 0 && (
            <button
              ref={menuButton}
              type="button"
              className={styles.menuButton}
              aria-label={menuOpen ? 'Close menu' : 'Open menu'}
              aria-expanded={menuOpen}
              aria-controls="site-nav-mobile"
              onClick={() => setMenuOpen(!menuOpen)}
            >
              <MenuGlyph open={menuOpen} />
            </button>
          )}
        </div>
        {menuOpen && <NarrowMenu path={pathname} nav={nav} />}
      </header>
    </>
  );
}

function NarrowMenu({ path, nav }: { path: string; nav: readonly SiteLinkRow[] }) {
  const hasScreen = useHasScreen();
  return (
    <nav id="site-nav-mobile" aria-label="Primary" className={styles.narrowNav}>
      {nav.map(({ to, label }) => (
        <div key={to}>
          <Link to={to} {...currentMarks(path, to)}>
            {label}
          </Link>
          {to === '/mirl' && (
            <ul>
              {SURFACES.filter((surface) => hasScreen(surface.path)).map((surface) => (
                <li key={surface.path}>
                  <Link
                    to={surface.path}
                    aria-current={path === surface.path ? 'page' : undefined}
                    className={classes(styles.navLink, path === surface.path && styles.currentLink)}
                  >
                    {surface.name} <small>{surface.short}</small>
                  </Link>
                </li>
              ))}
            </ul>
          )}
        </div>
      ))}
    </nav>
  );
}

/** A section is marked for the eye; only its own page is announced as the current one. */
const currentMarks = (path: string, to: string) => ({
  className: classes(styles.navLink, isUnderPath(path, to) && styles.currentLink),
  'aria-current': path === to ? ('page' as const) : undefined,
});

function AccountChip({ identity }: { identity: SignedInIdentity }) {
  // Until there is a chart, the account is where somebody who is signed in goes on.
  const onward = useHasScreen()('/app/chart') ? '/app/chart' : '/account';
  const who = identity.name ?? identity.email ?? 'your account';
  return (
    <Link to={onward} className={styles.chip}>
      <span className={styles.badge} aria-hidden="true">
        {initialsOf(identity) ?? <LogoMark size={14} />}
        {identity.avatarUrl && <RemoteImage src={identity.avatarUrl} />}
      </span>
      VEVErer<span className="mirl-hidden"> — signed in as {who}</span>
    </Link>
  );
}

const SignInLinks = () => (
  <>
    <Link to="/signin" className={styles.navLink}>
      Log in
    </Link>
    <Link to="/signup" className={styles.signUp}>
      Sign up
    </Link>
  </>
);

/*
 * Lays out a sign-in page: artwork, brand and product text on one side, and the caller's title,
 * content and footer in the main column. The artwork and home link are drawn twice, in an aside
 * and in a strip, and the safety notice has two places too. Nothing here chooses between them, so
 * any switching by width has to come from the stylesheet.
 */
import type { ReactNode } from 'react';
import { Link } from 'react-router';
import { LogoMark, Wordmark } from '../../ui/BrandMarks.tsx';
import { useHasScreen } from '../../ui/has-screen.ts';
import { AuthChartArt } from './AuthChartArt.tsx';
import styles from './AuthLayout.module.css';

/**
 * Candidates only: each is linked if the site has a screen at its path.
 */
const LEGAL = [
  { to: '/privacy', label: 'Privacy' },
  { to: '/terms', label: 'Terms' },
];

/**
 * The label gives the link one spoken name in place of its two graphics. The sizes are props
 * because the strip uses smaller ones than the aside.
 */
const HomeLink = ({ mark, word }: { mark: number; word: number }) => (
  <Link to="/" aria-label="ZAVO — home" className={styles.home}>
    <LogoMark size={mark} />
    <Wordmark height={word} />
  </Link>
);

/** The frame of every page on which somebody signs in, or comes back from doing so. */
export function AuthLayout({
  title,
  subtitle,
  footer,
  children,
}: {
  title: string;
  subtitle?: string;
  footer?: ReactNode;
  children: ReactNode;
}) {
  const hasScreen = useHasScreen();
  // Filtered before it is drawn, so that the separator goes by position among the links that
  // remain. If only Terms is left it has index 0 and gets no leading dot, and with none left the
  // paragraph is dropped.
  const legal = LEGAL.filter(({ to }) => hasScreen(to));
  return (
    <div className={styles.page}>
      <aside className={styles.aside}>
        <AuthChartArt />
        <HomeLink mark={30} word={19} />
        <div className={styles.product}>
          <p className={styles.eyebrow}>DUDAriva</p>
          <p className={styles.headline}>
            Your waypoints and <span>routes —</span> on every device you sail with.
          </p>
          <p>
            Syncing is off until you switch it on, one kind of data at a time. A new account uploads
            none of your sailing data.
          </p>
        </div>
        <p className={styles.safety}>
          Situational awareness only. Not an ECDIS, not SOLAS-compliant, not for primary navigation.
        </p>
      </aside>
      <div className={styles.strip}>
        <AuthChartArt />
        <HomeLink mark={24} word={15} />
      </div>
      <main className={styles.main}>
        <div className={styles.column}>
          <header>
            <h1>{title}</h1>
            {subtitle && <p className={styles.subtitle}>{subtitle}</p>}
          </header>
          {children}
          {footer && <div className={styles.footer}>{footer}</div>}
          <p className={styles.narrowSafety}>
            DUDAriva provides situational awareness only. Not an ECDIS, not SOLAS-compliant, not for
            primary navigation.
          </p>
          {legal.length > 0 && (
            <p className={styles.legal}>
              {legal.map(({ to, label }, index) => (
                <span key={to}>
                  {index > 0 && ' · '}
                  <Link to={to}>{label}</Link>
                </span>
              ))}
            </p>
          )}
        </div>
      </main>
    </div>
  );
}

/*
 * Renders the links to the legal pages that this build has a screen for, with a dot between them,
 * or nothing at all when there are none.
 */
import { Link } from 'react-router';
import { useHasScreen } from '../ui/has-screen.ts';
import styles from './Account.module.css';

const LINKS = [
  { to: '/privacy', label: 'Privacy' },
  { to: '/terms', label: 'Terms' },
];

export function LegalLinks() {
  const hasScreen = useHasScreen();
  const links = LINKS.filter(({ to }) => hasScreen(to));
  // Without this an empty paragraph would still take its place on the page.
  if (links.length === 0) return null;
  return (
    <p className={styles.legal}>
      {links.map(({ to, label }, index) => (
        <span key={to}>
          {index > 0 && ' · '}
          <Link to={to}>{label}</Link>
        </span>
      ))}
    </p>
  );
}

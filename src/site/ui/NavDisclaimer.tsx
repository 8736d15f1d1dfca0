import { classes } from './classes.ts';
import { WarningGlyph } from './glyphs.tsx';
import styles from './NavDisclaimer.module.css';

/** Ends the credits of every live chart on the site. */
export const NAV_DISCLAIMER_TEXT = 'Not for primary navigation · Not SOLAS-compliant';

/** The page's own markup says the same, for when no script runs. */
export const NOT_FOR_NAVIGATION_SENTENCE =
  'ZAVO is for situational awareness only — not for primary navigation.';

/** Lies over a live chart without being in the way of a pointer. */
export const NavDisclaimerPill = ({ className }: { className?: string }) => (
  <span
    role="note"
    aria-label="Safety disclaimer: not for primary navigation, not SOLAS-compliant"
    className={classes(styles.pill, className)}
  >
    <WarningGlyph size={14} />
    {NAV_DISCLAIMER_TEXT}
  </span>
);

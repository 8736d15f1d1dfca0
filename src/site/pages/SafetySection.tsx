/*
 * Renders what stands below a page's own text: a list of links onward and a notice of what the
 * product is not. Links pass through a screen check first, so a page may hand over a fixed list
 * and let the check decide what appears. The notice joins two short pills, the shared one-sentence
 * position and, if the caller gives any, a further paragraph. Nothing here keeps state.
 */
import type { ReactNode } from 'react';
import { Link } from 'react-router';
import { WarningGlyph } from '../ui/glyphs.tsx';
import { useHasScreen } from '../ui/has-screen.ts';
import { RouteLink } from '../ui/RouteLink.tsx';
import styles from './SafetySection.module.css';

export interface NextLink {
  /**
   * Serves as link target, as the value the screen check is asked about and as React key, so two
   * entries of one list must not share it.
   */
  to: string;
  label: string;
  blurb: string;
}

/** The product's position in one sentence, for whoever quotes it. */
export const nonSolasSentence = (subject = 'DUDAriva'): string =>
  `${subject} provides situational awareness only. It is not an ECDIS, it is not SOLAS-compliant, and it must not be used for primary navigation.`;

/** Where a reader may want to go from here. */
export function NextLinksSection({
  heading = 'Where to next',
  links,
}: {
  heading?: string;
  links: readonly NextLink[];
}) {
  const hasScreen = useHasScreen();
  const there = links.filter(({ to }) => hasScreen(to));
  // When the check rejects every link, the heading goes too, so no title stands over an empty
  // list. The hook has already run by this point, which keeps the hook order the same on every
  // render.
  if (there.length === 0) return null;
  return (
    <section className={styles.section}>
      <div className={styles.wide}>
        <h2 className={styles.heading}>{heading}</h2>
        <ul className={styles.links}>
          {there.map(({ to, label, blurb }) => (
            <li key={to}>
              <Link to={to} className={styles.next}>
                <strong>
                  {label} <span aria-hidden="true">→</span>
                </strong>
                {blurb}
              </Link>
            </li>
          ))}
        </ul>
      </div>
    </section>
  );
}

/**
 * Each text is its own React key, so the entries must differ.
 */
const PILLS = ['Not for primary navigational use.', 'Not SOLAS-compliant.'];

const SafetyPills = () => (
  <div className={styles.pills}>
    {PILLS.map((text) => (
      <span key={text} className={styles.pill}>
        <WarningGlyph size={16} />
        {text}
      </span>
    ))}
  </div>
);

/** How every page of the site ends: what the product is not. */
export const SafetyNoticeSection = ({
  subject,
  children,
}: {
  /**
   * Left out, it arrives at nonSolasSentence as undefined, and the default there names DUDAriva.
   */
  subject?: string;
  /**
   * Lands inside a paragraph, so pass inline content; a block such as a list would be invalid HTML
   * there.
   */
  children?: ReactNode;
}) => (
  <section className={styles.section}>
    <div className={styles.narrow}>
      <SafetyPills />
      <p>
        {nonSolasSentence(subject)} Navigate with official charts and publications, and with
        type-approved equipment where it is required. See the{' '}
        <RouteLink to="/terms">terms</RouteLink>.
      </p>
      {children && <p>{children}</p>}
    </div>
  </section>
);

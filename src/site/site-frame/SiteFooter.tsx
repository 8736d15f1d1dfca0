import { Link } from 'react-router';
import { CONTACT_EMAIL, SOCIAL_LINKS } from '../addresses/site-links.ts';
import { BUILD_SETTINGS } from '../build-settings.ts';
import { FOOTER_GROUPS } from '../pages/common/site-map.ts';
import { LogoMark } from '../ui/BrandMarks.tsx';
import { useHasScreen } from '../ui/has-screen.ts';
import styles from './SiteFooter.module.css';
import { SocialGlyph } from './SocialGlyph.tsx';

export function SiteFooter() {
  const hasScreen = useHasScreen();
  const groups = FOOTER_GROUPS.map(({ title, links }) => ({
    title,
    links: links.filter(({ to }) => hasScreen(to)),
  })).filter(({ links }) => links.length > 0);
  return (
    <footer className={styles.footer}>
      <div className={styles.columns}>
        <div className={styles.maker}>
          <LogoMark size={24} />
          <p>Software and data infrastructure for maritime. It starts with the charts.</p>
          <div className={styles.reach}>
            <a href={`mailto:${CONTACT_EMAIL}`}>Contact</a>
            {SOCIAL_LINKS.map(({ name, href }) => (
              <a key={name} href={href} aria-label={name} target="_blank" rel="noopener noreferrer">
                <SocialGlyph name={name} />
              </a>
            ))}
          </div>
        </div>
        {groups.length > 0 && (
          <nav aria-label="Footer" className={styles.groups}>
            {groups.map(({ title, links }) => (
              <div key={title}>
                <h2>{title}</h2>
                <ul>
                  {links.map(({ to, label, note }) => (
                    <li key={to}>
                      <Link to={to}>
                        {label}
                        {note && <small>{note}</small>}
                      </Link>
                    </li>
                  ))}
                </ul>
              </div>
            ))}
          </nav>
        )}
      </div>
      <div className={styles.statement}>
        <p>
          DUDAriva provides situational awareness only. It is not an ECDIS, it is not
          SOLAS-compliant, and it must not be used for primary navigation. Chart data is reproduced
          from official hydrographic office sources; source, edition and update number are carried
          through unmodified.
        </p>
        <p>
          © {new Date().getFullYear()} {BUILD_SETTINGS.makerName.replace(/\.$/, '')}. All rights
          reserved.
        </p>
      </div>
    </footer>
  );
}

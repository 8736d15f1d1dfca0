/*
 * Draws the surfaces as a row of cards, each a link except the one whose path equals `current`.
 * With fewer than two surfaces there is nothing to choose between, so the whole section is left
 * out.
 */
import type { ReactNode } from 'react';
import { Link } from 'react-router';
import { PageSection } from './SitePage.tsx';
import styles from './SurfaceNav.module.css';
import { SURFACES } from './site-map.ts';

/** What the product runs on, side by side. `current`: the one whose page this is. */
export const SurfaceNav = ({
  current,
  heading = 'Where DUDAriva runs',
  intro,
}: {
  /**
   * Compared exactly with a surface's path. Left out or unmatched, it makes every card a link.
   */
  current?: string;
  heading?: string;
  intro?: ReactNode;
}) =>
  SURFACES.length > 1 && (
    <PageSection heading={heading}>
      {intro && <p>{intro}</p>}
      <ul className={styles.surfaces}>
        {SURFACES.map(({ path, name, status }) => {
          const words = (
            <>
              <strong>{name}</strong>
              {status}
            </>
          );
          return (
            <li key={path}>
              {path === current ? (
                <div className={styles.card} aria-current="page">
                  {words}
                </div>
              ) : (
                <Link to={path} className={styles.card}>
                  {words}
                </Link>
              )}
            </li>
          );
        })}
      </ul>
    </PageSection>
  );

import type { ReactNode } from 'react';
import styles from './SitePage.module.css';

/** The sections of a page below an opening of its own, on the left edge of the whole site. */
export const PageBody = ({ children }: { children: ReactNode }) => (
  <div className={styles.page}>{children}</div>
);

/** A page of the public site: its headline, then its sections, on the left edge of the whole site. */
export const SitePage = ({
  eyebrow,
  title,
  lead,
  children,
}: {
  eyebrow?: string;
  title: string;
  lead?: ReactNode;
  children: ReactNode;
}) => (
  <div className={styles.page}>
    <header className={styles.head}>
      {eyebrow && <p className={styles.eyebrow}>{eyebrow}</p>}
      <h1>{title}</h1>
      {lead && <p className={styles.lead}>{lead}</p>}
    </header>
    {children}
  </div>
);

/** `id`: by which links lead to the section. */
export const PageSection = ({
  id,
  eyebrow,
  heading,
  children,
}: {
  id?: string;
  eyebrow?: string;
  heading: string;
  children: ReactNode;
}) => (
  <section id={id} className={styles.section}>
    <div className={styles.heading}>
      {eyebrow && <p className={styles.eyebrow}>{eyebrow}</p>}
      <h2>{heading}</h2>
    </div>
    {children}
  </section>
);

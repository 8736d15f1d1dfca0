import type { ReactNode } from 'react';
import styles from './SitePage.module.css';

/** The sections of a page below an opening of its own, on the left edge of the whole site. */
export const PageBody = ({ children }: { children: ReactNode }) => (
  <div className={styles.page}>{children}</div>
);

/** How a page opens: its only headline of the first rank, and where to go at once. */
export const PageHead = ({
  eyebrow,
  title,
  lead,
  note,
  children,
}: {
  eyebrow?: string;
  title: string;
  lead?: ReactNode;
  /** Stands small under the buttons. */
  note?: ReactNode;
  /** The buttons. */
  children?: ReactNode;
}) => (
  <header className={styles.head}>
    {eyebrow && <p className={styles.eyebrow}>{eyebrow}</p>}
    <h1>{title}</h1>
    {lead && <p className={styles.lead}>{lead}</p>}
    {children && <div className={styles.buttons}>{children}</div>}
    {note && <p className={styles.note}>{note}</p>}
  </header>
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
  <PageBody>
    <PageHead eyebrow={eyebrow} title={title} lead={lead} />
    {children}
  </PageBody>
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

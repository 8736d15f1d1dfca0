import type { ReactNode } from 'react';
import styles from './PolicyPage.module.css';

/** A text that people agree to: its version, what matters most, then numbered sections. */
export const PolicyPage = ({
  ready,
  title,
  version,
  effective,
  children,
}: {
  /** Names the page to the build, which keeps its text for readers without scripts. */
  ready: string;
  title: string;
  version: string;
  effective: string;
  children: ReactNode;
}) => (
  <article className={styles.page} data-prerender-ready={ready}>
    <header>
      <h1>{title}</h1>
      <p className={styles.version}>{`Version ${version} · Effective ${effective}`}</p>
    </header>
    {children}
  </article>
);

export const PolicySection = ({
  n,
  title,
  children,
}: {
  n: number;
  title: string;
  children: ReactNode;
}) => (
  <section id={`section-${n}`} className={styles.section}>
    <h2>{`${n}. ${title}`}</h2>
    {children}
  </section>
);

/** What nobody should miss, before the sections. */
export const PolicyBox = ({
  heading,
  warns,
  children,
}: {
  heading: string;
  warns?: boolean;
  children: ReactNode;
}) => (
  <section className={styles.box} data-warns={warns || undefined}>
    <h2>{heading}</h2>
    {children}
  </section>
);

export const MailTo = ({ address }: { address: string }) => (
  <a href={`mailto:${address}`}>{address}</a>
);

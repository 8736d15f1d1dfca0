import type { ReactNode } from 'react';
import styles from './Account.module.css';

/** The sections in the order of the page; other screens link to them by their ids. */
export const ACCOUNT_SECTIONS = {
  you: 'You',
  data: 'Your data',
  boat: 'Your boat',
  crew: 'Crew',
  leaving: 'Leaving',
} as const;

export function AccountSection({
  id,
  children,
}: {
  id: keyof typeof ACCOUNT_SECTIONS;
  children: ReactNode;
}) {
  const heading = `account-group-${id}`;
  return (
    <section id={id} className={styles.section} aria-labelledby={heading}>
      <h2 id={heading}>{ACCOUNT_SECTIONS[id]}</h2>
      {children}
    </section>
  );
}

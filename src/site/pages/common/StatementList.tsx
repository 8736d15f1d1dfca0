import type { ReactNode } from 'react';
import styles from './StatementList.module.css';

/** What is said of one subject, and why. */
export interface StatementRow {
  subject: string;
  says: ReactNode;
  why?: ReactNode;
}

/** Subjects down the side, what is said of each beside it. */
export const StatementList = ({ rows }: { rows: readonly StatementRow[] }) => (
  <dl className={styles.rows}>
    {rows.map(({ subject, says, why }) => (
      <div key={subject}>
        <dt>{subject}</dt>
        <dd>
          <p>{says}</p>
          {why && <p className={styles.why}>{why}</p>}
        </dd>
      </div>
    ))}
  </dl>
);

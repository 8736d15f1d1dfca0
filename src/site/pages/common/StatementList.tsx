import type { ReactNode } from 'react';
import { RouteLink } from '../../ui/RouteLink.tsx';
import styles from './StatementList.module.css';

/** What is said of one subject, and why. */
export interface StatementRow {
  subject: string;
  /** Where the subject leads: a path of the site, or a mail link. */
  to?: string;
  says: ReactNode;
  why?: ReactNode;
}

/** Subjects down the side, what is said of each beside it. */
export const StatementList = ({ rows }: { rows: readonly StatementRow[] }) => (
  <dl className={styles.rows}>
    {rows.map(({ subject, to, says, why }) => (
      <div key={subject}>
        <dt>{to ? linkTo(to, subject) : subject}</dt>
        <dd>
          <p>{says}</p>
          {why && <p className={styles.why}>{why}</p>}
        </dd>
      </div>
    ))}
  </dl>
);

const linkTo = (to: string, text: string) =>
  to.startsWith('/') ? <RouteLink to={to}>{text}</RouteLink> : <a href={to}>{text}</a>;

import { type ReactNode, Suspense } from 'react';
import { Progress } from '../ui/Progress.tsx';
import styles from './frame.module.css';

export const RouteSuspense = ({
  children,
  fallback = <BusyPage />,
}: {
  children: ReactNode;
  fallback?: ReactNode;
}) => <Suspense fallback={fallback}>{children}</Suspense>;

/** Keeps the height of a page while its code is on the way, so that nothing around it jumps. */
export const BusyPage = () => (
  <div className={styles.waiting} aria-busy="true" data-placeholder>
    <div className={styles.late}>
      <Progress label="Loading the page" />
    </div>
  </div>
);

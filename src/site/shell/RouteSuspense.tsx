import { type ReactNode, Suspense } from 'react';
import styles from './frame.module.css';

/** Keeps the height of a page while its code is on the way, so that nothing around it jumps. */
export const RouteSuspense = ({ children }: { children: ReactNode }) => (
  <Suspense fallback={<div className={styles.waiting} aria-busy="true" />}>{children}</Suspense>
);

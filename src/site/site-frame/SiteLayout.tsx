import type { ReactNode } from 'react';
import { Outlet } from 'react-router';
import styles from './frame.module.css';
import { SiteFooter } from './SiteFooter.tsx';
import { SiteHeader } from './SiteHeader.tsx';

export const SiteLayout = () => (
  <SiteFrame>
    <Outlet />
  </SiteFrame>
);

export const SiteFrame = ({ children }: { children: ReactNode }) => (
  <div className={styles.site}>
    <SiteHeader />
    <main id="main" className={styles.main}>
      {children}
    </main>
    <SiteFooter />
  </div>
);

import { Outlet } from 'react-router';
import styles from './frame.module.css';
import { SiteFooter } from './SiteFooter.tsx';
import { SiteHeader } from './SiteHeader.tsx';

export const SiteLayout = () => (
  <div className={styles.site}>
    <SiteHeader />
    <main id="main" className={styles.main}>
      <Outlet />
    </main>
    <SiteFooter />
  </div>
);

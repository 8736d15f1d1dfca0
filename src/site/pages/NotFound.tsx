import { Link, useLocation } from 'react-router';
import { LogoMark } from '../ui/BrandMarks.tsx';
import { buttonClass } from '../ui/Button.tsx';
import { usePageMeta } from '../ui/use-page-meta.ts';
import styles from './NotFound.module.css';

export default function NotFoundPage() {
  usePageMeta({
    path: useLocation().pathname,
    title: 'Page not found — DUDAriva',
    description: 'There is no page at this address.',
    isUnlisted: true,
  });
  return (
    <div className={styles.page}>
      <LogoMark size={32} />
      <h1>Page not found</h1>
      <p>That page doesn’t exist here.</p>
      <Link to="/" className={buttonClass('filled')}>
        Back to home
      </Link>
    </div>
  );
}

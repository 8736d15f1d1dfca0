import type { ReactNode } from 'react';
import styles from './WarningFigure.module.css';

/** A sentence of the product's own that must be read, and what it means. */
export const WarningFigure = ({
  quote,
  drawing,
  children,
}: {
  quote: string;
  drawing?: ReactNode;
  children: ReactNode;
}) => (
  <figure className={styles.figure}>
    <blockquote>{quote}</blockquote>
    {drawing}
    <figcaption>{children}</figcaption>
  </figure>
);

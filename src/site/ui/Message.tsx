import type { ReactNode } from 'react';
import { classes } from './classes.ts';
import styles from './Message.module.css';

/** Something went wrong; read out at once. Draws nothing without a text. */
export function Alert({ children }: { children?: ReactNode }) {
  if (!children) return null;
  return (
    <p role="alert" className={classes(styles.message, styles.alert)}>
      {children}
    </p>
  );
}

/** Something went well, or is worth knowing; read out when there is time. Draws nothing without a text. */
export function Notice({ children }: { children?: ReactNode }) {
  if (!children) return null;
  return (
    <p role="status" className={classes(styles.message, styles.notice)}>
      {children}
    </p>
  );
}

/*
 * Hands Card a generated id that the h2 carries too, so the title names the group and two panels
 * never share an id.
 */
import { type ReactNode, useId } from 'react';
import { Card } from './Card.tsx';
import styles from './Panel.module.css';

/** A titled group of things that belong together. */
export function Panel({ title, children }: { title: string; children: ReactNode }) {
  const id = useId();
  return (
    <Card className={styles.panel} aria-labelledby={id}>
      <h2 id={id} className={styles.title}>
        {title}
      </h2>
      {children}
    </Card>
  );
}

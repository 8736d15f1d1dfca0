/*
 * Wraps its children in a card that takes its accessible name from the title.
 */
import { type ReactNode, useId } from 'react';
import { Card } from '../ui/Card.tsx';
import styles from './TitledCard.module.css';

/** A titled group of things that belong together. */
export function TitledCard({ title, children }: { title: string; children: ReactNode }) {
  // Unique to each instance, so several cards on one page don't share a heading id.
  const id = useId();
  return (
    <Card className={styles.card} aria-labelledby={id}>
      <h2 id={id} className={styles.title}>
        {title}
      </h2>
      {children}
    </Card>
  );
}

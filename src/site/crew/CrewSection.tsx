/*
 * Frames one part of the crew page as a card with its heading, an optional badge and an urgent
 * look.
 */
import { type ReactNode, useId } from 'react';
import { Card } from '../ui/Card.tsx';
import { classes } from '../ui/classes.ts';
import styles from './crew.module.css';

/** One plate of the crew page. */
export function CrewSection({
  heading,
  badge,
  isUrgent,
  children,
}: {
  heading: string;
  badge?: string | null;
  /** Whether somebody waits for this user's answer. */
  isUrgent?: boolean;
  children: ReactNode;
}) {
  // Several sections share the page, so each heading needs an id of its own to name its card.
  const id = useId();
  return (
    <Card className={classes(styles.section, isUrgent && styles.urgent)} aria-labelledby={id}>
      <div className={styles.head}>
        <h2 id={id}>{heading}</h2>
        {badge && <span className={styles.badge}>{badge}</span>}
      </div>
      {children}
    </Card>
  );
}

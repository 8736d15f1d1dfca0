/*
 * Lays out a Card with a header above its content, where eyebrow and subtitle appear only when
 * they have text. The Card is labelled by the h3 alone, through an id that differs for each card
 * on the page.
 */
import { type ReactNode, useId } from 'react';
import { Card } from './Card.tsx';
import styles from './TitledCard.module.css';

/** A titled group of things that belong together. */
export function TitledCard({
  eyebrow,
  title,
  subtitle,
  children,
}: {
  eyebrow?: string;
  title: string;
  subtitle?: string;
  children: ReactNode;
}) {
  const id = useId();
  return (
    <Card className={styles.card} aria-labelledby={id}>
      <header>
        {eyebrow && <p className={styles.eyebrow}>{eyebrow}</p>}
        <h3 id={id} className={styles.title}>
          {title}
        </h3>
        {subtitle && <p className={styles.subtitle}>{subtitle}</p>}
      </header>
      {children}
    </Card>
  );
}

import { type ReactNode, useId } from 'react';
import { Card } from '../ui/Card.tsx';
import { BOAT_WORDS } from './boat-copy.ts';
import styles from './garage.module.css';

/** On a page the boats have a heading of their own; the chart's panel brings its title. */
export const GarageFrame = ({ inPanel, children }: { inPanel: boolean; children: ReactNode }) =>
  inPanel ? (
    <div className={styles.content}>{children}</div>
  ) : (
    <TitledCard words={BOAT_WORDS}>{children}</TitledCard>
  );

export function TitledCard({
  words,
  children,
}: {
  words: { eyebrow: string; title: string; subtitle: string };
  children: ReactNode;
}) {
  const id = useId();
  return (
    <Card className={styles.card} aria-labelledby={id}>
      <header>
        <p className={styles.eyebrow}>{words.eyebrow}</p>
        <h3 id={id}>{words.title}</h3>
        <p className={styles.note}>{words.subtitle}</p>
      </header>
      <div className={styles.content}>{children}</div>
    </Card>
  );
}

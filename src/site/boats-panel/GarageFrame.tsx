import type { ReactNode } from 'react';
import { TitledCard } from '../ui/TitledCard.tsx';
import { BOAT_WORDS } from './boat-words.ts';
import styles from './garage.module.css';

/** On a page the boats have a heading of their own; the chart's panel brings its title. */
export const GarageFrame = ({ inPanel, children }: { inPanel: boolean; children: ReactNode }) =>
  inPanel ? (
    <div className={styles.content}>{children}</div>
  ) : (
    <GarageCard words={BOAT_WORDS}>{children}</GarageCard>
  );

export const GarageCard = ({
  words: { eyebrow, title, subtitle },
  children,
}: {
  words: { eyebrow: string; title: string; subtitle: string };
  children: ReactNode;
}) => (
  <TitledCard eyebrow={eyebrow} title={title} subtitle={subtitle}>
    <div className={styles.content}>{children}</div>
  </TitledCard>
);

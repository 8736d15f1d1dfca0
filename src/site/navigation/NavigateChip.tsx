import { useId } from 'react';
import { nightWatchAttribute } from '../display/night-watch-visibility.ts';
import { cardClass } from '../ui/Card.tsx';
import { classes } from '../ui/classes.ts';
import { SfIcon } from '../ui/icons/SfIcon.tsx';
import type { NavigationLeg } from './leg.ts';
import styles from './Navigate.module.css';
import { navigateNote, NAVIGATE_WORDS as WORDS } from './navigate-words.ts';
import type { NavigationSolution } from './navigation-solution.ts';

export interface ShownLeg {
  leg: NavigationLeg;
  readings: NavigationSolution;
  figures: { bearing: string; distance: string };
  isLive: boolean;
}

/** The way to the target as a tab at the chart's edge. */
export function NavigateChip({
  leg,
  readings,
  figures,
  isLive,
  onExpand,
}: ShownLeg & { onExpand(): void }) {
  const note = useId();
  const { bearing, distance } = figures;
  const spoken = isLive ? `Bearing ${bearing}, distance ${distance}` : null;
  return (
    <button
      type="button"
      className={classes(cardClass(), styles.chip, 'mirl-chrome-interactive mirl-focus')}
      aria-label={WORDS.chip(leg.name, spoken, navigateNote(readings))}
      aria-describedby={note}
      aria-expanded={false}
      data-degraded={!isLive || undefined}
      data-testid="chart.navigateChip"
      onClick={onExpand}
      {...nightWatchAttribute('navigation')}
    >
      <span className={styles.chipCell}>
        {WORDS.bearing} <strong>{bearing}</strong>
      </span>
      <span className={styles.chipCell}>
        {WORDS.distance} <strong>{distance}</strong>
      </span>
      <SfIcon name="chevron.right" size={14} weight="semibold" />
      <span className={styles.unchecked}>{WORDS.unchecked}</span>
      <span id={note} hidden>
        {WORDS.uncheckedName}
      </span>
    </button>
  );
}

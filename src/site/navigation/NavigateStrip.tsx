import { nightWatchAttribute } from '../display/night-watch-visibility.ts';
import { liveStateLine } from '../position/words/stopped-bearing-words.ts';
import { Card } from '../ui/Card.tsx';
import styles from './Navigate.module.css';
import type { ShownLeg } from './NavigateChip.tsx';
import { NAVIGATE_WORDS as WORDS } from './navigate-words.ts';
import type { RouteFollower } from './route-following.ts';
import { StopNavigating, type StopQuestion } from './StopNavigatingConfirm.tsx';

/** The way to the target in one line, while an alarm or a person overboard needs the room. */
export function NavigateStrip({
  leg,
  readings,
  figures,
  isLive,
  follower,
  question,
}: ShownLeg & { follower: RouteFollower | null; question: StopQuestion }) {
  const stopped = liveStateLine(readings.live);
  return (
    <Card
      className={`mirl-chrome-interactive ${styles.strip}`}
      aria-label={WORDS.panel(leg.name)}
      data-degraded={!isLive || undefined}
      data-leads
      data-testid="chart.navigateStrip"
      {...nightWatchAttribute('navigation')}
    >
      {!question.isAsking && (
        <p>
          <span className={styles.chipCell}>
            {WORDS.bearing} <strong>{figures.bearing}</strong>
          </span>{' '}
          <span className={styles.chipCell}>
            {WORDS.distance} <strong>{figures.distance}</strong>
          </span>
          {stopped ? (
            <span className={styles.unchecked}>{stopped}</span>
          ) : (
            <span role="img" aria-label={WORDS.uncheckedName} className={styles.unchecked}>
              {WORDS.unchecked}
            </span>
          )}
        </p>
      )}
      <StopNavigating leg={leg} isRoute={follower !== null} question={question} isShort />
    </Card>
  );
}

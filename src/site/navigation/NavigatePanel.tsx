import { NO_VALUE } from '../../instruments/position-fix/position-formats.ts';
import type { DistanceUnits } from '../../lib/units.ts';
import { ReadoutTile } from '../chart-frame/controls/ReadoutTile.tsx';
import { nightWatchAttribute } from '../display/night-watch-visibility.ts';
import { liveStateLine, liveStateSentence } from '../position/words/stopped-bearing-words.ts';
import { Button } from '../ui/Button.tsx';
import { Card } from '../ui/Card.tsx';
import { IconButton } from '../ui/IconButton.tsx';
import { SfIcon } from '../ui/icons/SfIcon.tsx';
import { useShrinkToFit } from '../ui/use-shrink-to-fit.ts';
import type { MarkDrift } from './leg.ts';
import styles from './Navigate.module.css';
import type { ShownLeg } from './NavigateChip.tsx';
import {
  crossTrackSpoken,
  crossTrackText,
  DRIFT_WORDS,
  formatTimeToGo,
  navigateNote,
  NAVIGATE_WORDS as WORDS,
} from './navigate-words.ts';
import type { RouteFollower } from './route-following.ts';
import { StopNavigating, type StopQuestion } from './StopNavigatingConfirm.tsx';
import { useNavigator } from './use-navigator.ts';

/** The way to the target: where, how far, when, and how far off the line. */
export function NavigatePanel({
  isTight,
  units,
  drift,
  follower,
  question,
  onCollapse,
  ...shown
}: ShownLeg & {
  /** There is just room for the figures and the way out. */
  isTight: boolean;
  units: DistanceUnits;
  drift: MarkDrift | null;
  follower: RouteFollower | null;
  question: StopQuestion;
  onCollapse(): void;
}) {
  const { leg, readings, isLive } = shown;
  const navigator = useNavigator();
  const note = navigateNote(readings);
  const stopped = liveStateLine(readings.live);
  const { redrop, collapse } = WORDS;
  return (
    <Card
      className={`mirl-chrome-interactive ${styles.panel}`}
      aria-label={WORDS.panel(leg.name)}
      data-tight={isTight || undefined}
      data-leads
      data-testid="chart.navigate"
      {...nightWatchAttribute('navigation')}
    >
      <header className={styles.head}>
        <div className={styles.target}>
          <span className={styles.eyebrow}>{WORDS.heading}</span>
          {follower ? <LegStepper {...follower} /> : <TargetName name={leg.name} />}
        </div>
        {isLive && (
          <Button
            look="outline"
            aria-label={redrop.name}
            title={redrop.hint}
            onClick={() => navigator.redrop()}
          >
            {redrop.action}
          </Button>
        )}
        <IconButton
          icon="xmark"
          label={collapse.name}
          title={collapse.hint}
          aria-expanded
          data-testid="chart.navigateCollapse"
          onClick={onCollapse}
        />
      </header>
      {follower && (
        <p>
          {follower.routeName} {WORDS.legPath(leg.originName, leg.name)}
        </p>
      )}
      <Figures {...shown} units={units} note={note} />
      <div className={styles.notes}>
        <strong role="img" aria-label={WORDS.uncheckedName} className={styles.unchecked}>
          {WORDS.unchecked}
        </strong>
        {note && <p className={styles.note}>{note}</p>}
        {stopped && (
          <p className={styles.stopped}>
            <SfIcon name="exclamationmark.triangle.fill" size={16} />
            {stopped}
          </p>
        )}
        {drift && <p>{DRIFT_WORDS[drift]}</p>}
        {WORDS.caveats.map((sentence) => (
          <p key={sentence}>{sentence}</p>
        ))}
      </div>
      <StopNavigating leg={leg} isRoute={follower !== null} question={question} />
    </Card>
  );
}

function TargetName({ name }: { name: string }) {
  const { ref, style } = useShrinkToFit<HTMLElement>(0.6, [name]);
  return (
    <strong ref={ref} style={style} className={styles.name}>
      {name}
    </strong>
  );
}

function LegStepper({ legIndex, legCount, previous, next }: RouteFollower) {
  const number = legIndex + 1;
  const step = (
    icon: 'chevron.left' | 'chevron.right',
    words: typeof WORDS.nextLeg | typeof WORDS.previousLeg,
    go: () => void,
  ) => <IconButton icon={icon} label={words.name} title={words.hint} onClick={go} />;
  return (
    <span className={styles.stepper}>
      {number > 1 && step('chevron.left', WORDS.previousLeg, previous)}
      <strong>{WORDS.leg(number, legCount)}</strong>
      {number < legCount && step('chevron.right', WORDS.nextLeg, next)}
    </span>
  );
}

function Figures({
  leg,
  readings,
  figures,
  isLive,
  units,
  note,
}: ShownLeg & { units: DistanceUnits; note: string | null }) {
  const { timeToWaypoint, crossTrackMeters, isOffCourse, live } = readings;
  const time = timeToWaypoint.kind === 'value' ? formatTimeToGo(timeToWaypoint.seconds) : NO_VALUE;
  const spoken = (what: string, value: string) =>
    isLive
      ? `${what} to ${leg.name} ${value}`
      : `${what} to ${leg.name}, no value. ${liveStateSentence(live)}`;
  const spokenTime = `Time to waypoint at current speed ${time === NO_VALUE ? 'unknown' : time}.`;
  const look = { tint: '--mirl-foreground', degraded: !isLive };
  return (
    <div className={styles.figures}>
      <ReadoutTile
        label={WORDS.bearing}
        value={figures.bearing}
        {...look}
        assistiveLabel={spoken('Bearing', figures.bearing)}
        testId="chart.btw"
      />
      <ReadoutTile
        label={WORDS.distance}
        value={figures.distance}
        {...look}
        assistiveLabel={spoken('Distance', figures.distance)}
        testId="chart.dtw"
      />
      <ReadoutTile
        label={WORDS.time}
        value={time}
        {...look}
        tint={isOffCourse ? '--mirl-muted' : look.tint}
        assistiveLabel={note ? `${spokenTime} ${note}` : spokenTime}
        testId="chart.ttw"
      />
      <ReadoutTile
        label={WORDS.crossTrack}
        value={crossTrackText(crossTrackMeters, units)}
        {...look}
        assistiveLabel={crossTrackSpoken(crossTrackMeters, units)}
        testId="chart.xte"
      />
    </div>
  );
}

/*
 * Shows the standing mark as a card, from the moment there is one until it is cleared. The mark
 * and the way back to it are read at the top and handed down, so that the tiles, the warnings and
 * the card's spoken label rest on the same values. Clearing takes two steps: the button puts a
 * question in place of the header, and the answer to that clears the mark. Figures that are no
 * longer live stay in view but are marked as degraded.
 */
import { type ReactNode, useRef, useState } from 'react';
import type { MobMark, MobSolution } from '../../instruments/position-fix/live-bearing.ts';
import {
  formatBearingTrue,
  formatDurationWords,
  formatElapsedClock,
  formatRange,
  NO_VALUE,
} from '../../instruments/position-fix/position-formats.ts';
import { clockTime } from '../../lib/clock-time.ts';
import { ReadoutTile } from '../chart-frame/controls/ReadoutTile.tsx';
import { liveStateLine, liveStateSentence } from '../position/words/stopped-bearing-words.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { Button } from '../ui/Button.tsx';
import { Card } from '../ui/Card.tsx';
import { SfIcon } from '../ui/icons/SfIcon.tsx';
import { Question } from '../ui/Question.tsx';
import styles from './MobCard.module.css';
import {
  markPosition,
  mobLimitLines,
  mobLimitNotes,
  mobSummary,
  MOB_WORDS as WORDS,
} from './mob-words.ts';
import { useManOverboard, useWayBack } from './use-man-overboard.ts';

/** While a person is over board: the way back, the time since, and what the mark is worth. */
export function MobCard() {
  // Split from the card below so that the hooks there run with a mark at hand; they could not be
  // called after an early return here.
  const { mark, clear } = useManOverboard();
  return mark && <StandingCard mark={mark} onClear={clear} />;
}

function StandingCard({ mark, onClear }: { mark: MobMark; onClear(): void }) {
  // One solution for the whole card: range, bearing, elapsed time and live state belong to the
  // same moment.
  const way = useWayBack(mark);
  const [units] = usePreference(PREFERENCES.distanceUnits);
  // Swaps the header for the question and adds the note on clearing. The way back stays in view
  // meanwhile.
  const [isClearing, setClearing] = useState(false);
  // The button is unmounted while the question stands, so the question gets the ref itself, which
  // is filled again when the header returns.
  const clearButton = useRef<HTMLButtonElement>(null);
  // Empty when there is nothing to say, and then no warning is drawn.
  const stopped = liveStateLine(way.live);
  const position = markPosition(mark);
  return (
    <Card
      isRaised
      className={`mirl-chrome-interactive ${styles.card}`}
      aria-label={mobSummary(mark, way, units)}
      data-testid="chart.mobCard"
    >
      {isClearing ? (
        <Question
          title={WORDS.clearQuestion}
          keep={WORDS.keep}
          act={WORDS.clear}
          onKeep={() => setClearing(false)}
          onAct={onClear}
          asker={clearButton}
        />
      ) : (
        <header className={styles.head}>
          <SfIcon name="figure.wave" size={20} weight="semibold" />
          <h2>{WORDS.title}</h2>
          <Button
            ref={clearButton}
            look="outline"
            aria-label={WORDS.clearName}
            onClick={() => setClearing(true)}
          >
            {WORDS.clear}
          </Button>
        </header>
      )}
      <WayBack way={way} range={formatRange(way.distanceMeters, units)} />
      {stopped && <Warning testId="chart.mobStopped">{stopped}</Warning>}
      {mobLimitLines(mark, units).map((line) => (
        <Warning key={line} testId="chart.mobLimit">
          {line}
        </Warning>
      ))}
      {isClearing && <p>{WORDS.clearNote}</p>}
      <Times mark={mark} seconds={way.elapsedSeconds} />
      {position && (
        <p>
          <span className={styles.label}>{WORDS.position}</span> <strong>{position}</strong>
        </p>
      )}
      <div className={styles.notes}>
        {mark.kind === 'positioned' ? (
          mobLimitNotes(mark, units).map((note) => <p key={note}>{note}</p>)
        ) : (
          <>
            <strong>{WORDS.noPosition}</strong>
            <p>{WORDS.noPositionNote}</p>
          </>
        )}
        <p>{WORDS.measuredFrom}</p>
        <p>{WORDS.caveat}</p>
      </div>
    </Card>
  );
}

/**
 * Shared by the notice of a stopped bearing and the limits of the mark, which differ in their test
 * id.
 */
function Warning({ testId, children }: { testId: string; children: ReactNode }) {
  return (
    <p className={styles.warning} data-needed data-testid={testId}>
      <SfIcon name="exclamationmark.triangle.fill" size={16} />
      {children}
    </p>
  );
}

/** What the helmsman steers by. */
function WayBack({ way, range }: { way: MobSolution; range: string }) {
  // Decides both how the tiles look and what they say aloud.
  const isLive = way.live.kind === 'live';
  const bearing = formatBearingTrue(way.bearingDegreesTrue);
  // Figure and unit are shown apart: '120 m' becomes 120 and M. A text without a space leaves
  // `unit` undefined, so the tile gets none.
  const [figure = NO_VALUE, unit] = range.split(' ');
  // Sight and speech differ when the way is not live: the tile still gets its figure, but a
  // listener hears that there is no value, and why. A stale figure read aloud would sound like a
  // current one.
  const spoken = (what: string, value: string) =>
    isLive ? `${what} ${value}` : `${what}, no value. ${liveStateSentence(way.live)}`;
  // Given to both tiles, so that bearing and range cannot differ in how fresh they look.
  const live = { tint: '--mirl-foreground', degraded: !isLive };
  return (
    <div className={`${styles.tiles} ${styles.way}`} data-needed>
      <ReadoutTile
        label={WORDS.bearing}
        value={bearing}
        {...live}
        assistiveLabel={spoken('Bearing to the mark', bearing)}
        testId="chart.mobBearing"
      />
      <ReadoutTile
        label={WORDS.range}
        value={figure}
        unit={unit?.toUpperCase()}
        {...live}
        assistiveLabel={spoken('Range to the mark', range)}
        testId="chart.mobRange"
      />
    </div>
  );
}

/**
 * Neither tile is ever degraded here, in contrast to the way back.
 */
function Times({ mark, seconds }: { mark: MobMark; seconds: number }) {
  // Formatted once, so that the tile shows and speaks the same time.
  const dropped = timeOfDay(mark.droppedAt);
  return (
    <div className={styles.tiles}>
      <ReadoutTile
        label={WORDS.elapsed}
        value={formatElapsedClock(seconds)}
        tint="--mirl-foreground"
        assistiveLabel={`Elapsed ${formatDurationWords(seconds)} since the mark was dropped`}
        testId="chart.mobElapsed"
      />
      <ReadoutTile
        label={WORDS.dropped}
        value={dropped}
        tint="--mirl-foreground"
        assistiveLabel={`Mark dropped at ${dropped}`}
        testId="chart.mobDropped"
      />
    </div>
  );
}

/**
 * A date out of range has NaN as its time, as with NaN itself or anything beyond 8.64e15 ms. Such
 * a mark shows the sign for no value instead of reaching `clockTime`.
 */
const timeOfDay = (at: number): string =>
  Number.isNaN(new Date(at).getTime()) ? NO_VALUE : clockTime(at);

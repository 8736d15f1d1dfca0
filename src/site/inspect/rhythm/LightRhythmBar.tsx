/*
 * Shows a light's lamp and characteristic above a bar whose segments are its phases. One hook runs
 * the clock: it hands out the current phase, which lights the lamp, and the start time, from which
 * the playhead sets its own animation, so both run on one time base. A start time of null means
 * that nothing moves; the bar then stays static and the caption is written out below it.
 */
import { useEffect, useRef, useState } from 'react';
import type { LightPhase } from '../../../portrayal/aids/signal-sequence.ts';
import { useReducedMotion } from '../../ui/use-reduced-motion.ts';
import './lamp-colours.css';
import styles from './LightRhythmBar.module.css';
import {
  lampColour,
  periodOf,
  phaseAt,
  playheadKeyframes,
  rhythmCaption,
  rhythmSegmentWidths,
} from './rhythm-bar.ts';

/** A light as it is seen at night, and its rhythm along a bar. */
export function LightRhythmBar({
  phases,
  characteristic,
  colours,
}: {
  phases: readonly LightPhase[];
  characteristic: string;
  /** Such as "WR". */
  colours: string | null;
}) {
  const { phase, startedAt } = useFlashRhythm(phases);
  const shares = rhythmSegmentWidths(phases);
  const caption = rhythmCaption(phases);
  // In a dark phase, and while nothing moves, the lamp takes the colour of the first lit phase, so
  // that it never loses its colour.
  const shown = phase?.isOn ? phase : phases.find(({ isOn }) => isOn);
  return (
    <div className={styles.rhythm}>
      <div className={styles.light}>
        <span
          className={styles.lamp}
          data-lit={phase?.isOn ?? true}
          style={{ color: lampColour(shown?.colour ?? null) }}
        />
        <strong>{characteristic}</strong>
        {colours && <span className={styles.colours}>{colours}</span>}
      </div>
      <div
        className={styles.bar}
        role="img"
        aria-label={`Flash rhythm, ${caption}`}
        aria-roledescription={startedAt === null ? 'static' : 'flashing'}
      >
        {phases.map(({ isOn, colour }, index) => (
          <span
            key={index}
            style={{
              flexGrow: shares[index] ?? 1,
              background: isOn ? lampColour(colour) : undefined,
            }}
          />
        ))}
        {startedAt !== null && <RhythmPlayhead phases={phases} startedAt={startedAt} />}
      </div>
      {startedAt === null && caption && <p className={styles.caption}>{caption}</p>}
    </div>
  );
}

/** The phase that the light is in now; none while it doesn't move. */
function useFlashRhythm(phases: readonly LightPhase[]) {
  // Written as a negation so that a period of NaN counts as still, just as 0 does.
  const isStill = useReducedMotion() || !(periodOf(phases) > 0);
  const [phase, setPhase] = useState<LightPhase | undefined>();
  const [startedAt, setStartedAt] = useState<number | null>(null);
  useEffect(() => {
    if (isStill) return;
    const start = performance.now();
    setStartedAt(start);
    let frame = requestAnimationFrame(function show(now) {
      // A frame's timestamp can lie slightly before the start that was read in the effect; without
      // the floor the time would be negative. phaseAt returns an element of the array itself, so
      // frames within one phase set the same object again.
      setPhase(phaseAt(phases, Math.max(0, now - start) / 1000));
      frame = requestAnimationFrame(show);
    });
    // Back to the static look when motion is reduced or the phases change; a new phases array
    // starts the rhythm afresh, even with equal contents.
    return () => {
      cancelAnimationFrame(frame);
      setPhase(undefined);
      setStartedAt(null);
    };
  }, [phases, isStill]);
  return { phase, startedAt };
}

/** Crosses the bar once in each period, in step with the lamp. */
function RhythmPlayhead({
  phases,
  startedAt,
}: {
  phases: readonly LightPhase[];
  startedAt: number;
}) {
  const line = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    const path = playheadKeyframes(phases);
    const duration = periodOf(phases) * 1000;
    // Where the element has no animate function the line just stays without an animation.
    const animation = line.current?.animate?.(
      path.map(({ time, x }) => ({ offset: time, left: `${(x * 100).toFixed(4)}%` })),
      { duration, iterations: Number.POSITIVE_INFINITY },
    );
    // Catches up with the lamp, which began before this effect ran: with a period of 2 s and a
    // start 4500 ms ago, the animation enters at 500 ms.
    if (animation) animation.currentTime = Math.max(0, performance.now() - startedAt) % duration;
    return () => animation?.cancel();
  }, [phases, startedAt]);
  return <span ref={line} className={styles.playhead} aria-hidden="true" />;
}

import { formatCourse, formatKnots } from '../../../instruments/position-fix/position-formats.ts';
import { ReadoutTile } from '../../chart-frame/controls/ReadoutTile.tsx';
import { currentFix } from '../position-reading.ts';
import { usePositionReading } from '../use-boat-position.ts';
import { marksUncertain } from '../words/position-words.ts';
import { MOTION_WORDS as WORDS } from './readout-words.ts';

/** Speed and course as the source states them; neither is ever worked out from positions. */
export function MotionReadout() {
  const reading = usePositionReading();
  const { state, quality, stale } = reading;
  if (state.kind !== 'fixed') return null;
  const { speedMps = null, courseDegreesTrue = null } = currentFix(reading) ?? {};
  const degraded = stale || (quality !== null && marksUncertain(quality.tier));
  return (
    <>
      <ReadoutTile
        label={WORDS.speed}
        value={formatKnots(speedMps)}
        unit={WORDS.speedUnit}
        tint="--mirl-foreground"
        degraded={degraded}
        assistiveLabel={WORDS.spokenSpeed(speedMps)}
        testId="chart.sog"
      />
      <ReadoutTile
        label={WORDS.course}
        value={formatCourse(courseDegreesTrue)}
        unit={WORDS.courseUnit}
        tint="--mirl-course"
        degraded={degraded}
        assistiveLabel={WORDS.spokenCourse(courseDegreesTrue)}
        testId="chart.cog"
      />
    </>
  );
}

import { makesWay } from '../../instruments/ais/encounter.ts';
import type { FixQuality } from '../../instruments/position-fix/fix-quality.ts';
import type { FixSample } from '../../instruments/position-fix/fix-sample.ts';
import type { PositionState } from '../../instruments/position-fix/position-state.ts';
import { KNOTS_PER_MPS } from '../../lib/geodesy.ts';
import type { GateNotice } from './words/disbelieved-fix-words.ts';
import { showsPosition } from './words/position-words.ts';
import type { SourceVoice } from './words/source-voice.ts';

/** Where the boat is, as far as it can be believed: what the whole chart screen works from. */
export interface PositionReading {
  state: PositionState;
  /** The quality of the last accepted fix. */
  quality: FixQuality | null;
  gate: GateNotice | null;
  /** The last accepted fix, also after the source has lost its position or was stopped. */
  sample: FixSample | null;
  /** Fixes have stopped arriving. */
  stale: boolean;
  running: boolean;
  voice: SourceVoice;
  /** What the chart's own source says, while a phone's position stands in its place. */
  replaced?: PositionReading;
}

/** The fix that may be shown, followed and copied. It may be stale. */
export const usableFix = ({ state, quality, gate }: PositionReading): FixSample | null =>
  state.kind === 'fixed' && quality && showsPosition(quality.tier, gate?.kind === 'held')
    ? state.sample
    : null;

/** Where the boat was when it was last known for sure, however long ago. */
export const lastKnownFix = ({ sample, quality }: PositionReading): FixSample | null =>
  quality && showsPosition(quality.tier) ? sample : null;

/** The usable fix, as long as fixes keep arriving. */
export const currentFix = (reading: PositionReading): FixSample | null =>
  reading.running && !reading.stale ? usableFix(reading) : null;

/** From where a bearing and range is measured, and whether it holds now. */
export const measuringPoint = (reading: PositionReading) => ({
  fix: lastKnownFix(reading),
  locating: reading.running,
  current: currentFix(reading) !== null,
});

/**
 * What a course-up chart turns to. A fix that is held back does not make the chart turn away, nor does a
 * boat at rest, whose course is that of the waves.
 */
export function courseUpBearing({ state, quality }: PositionReading): number | null {
  if (state.kind !== 'fixed' || !quality || !showsPosition(quality.tier)) return null;
  const { courseDegreesTrue, speedMps } = state.sample;
  if (speedMps !== null && !isFast(speedMps)) return null;
  return Number.isFinite(courseDegreesTrue) ? courseDegreesTrue : null;
}

/** Whether the boat was making way when she was last heard. */
export const isUnderWay = (reading: PositionReading): boolean =>
  isFast(lastKnownFix(reading)?.speedMps ?? 0);

const isFast = (speedMps: number): boolean => makesWay({ sogKnots: speedMps * KNOTS_PER_MPS });

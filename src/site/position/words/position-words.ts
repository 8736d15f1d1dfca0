/*
 * Chooses the notice row, the source line and the full explanation for a position. Row and body
 * test the same things in the same order (no fix, stale, gate, quality), so with equal arguments
 * the explanation belongs to the notice that was pressed. The source line ignores staleness and
 * gate and tells only the origin and the stated accuracy. The order has to be changed in both
 * functions together.
 */
import type { FixQuality } from '../../../instruments/position-fix/fix-quality.ts';
import type { QualityTier } from '../../../instruments/position-fix/fix-sample.ts';
import type { PositionState } from '../../../instruments/position-fix/position-state.ts';
import type { DistanceUnits } from '../../../lib/units.ts';
import { accuracyBody, distanceCaps, tooWideRow, uncertainRow } from './accuracy-words.ts';
import { browserVoice } from './browser-voice.ts';
import { type GateNotice, gateNoticeBody, gateRow } from './disbelieved-fix-words.ts';
import {
  NO_POSITION_WORDS,
  noPositionWords,
  POSITION_NOT_UPDATING,
  POSITIONS_STOPPED_BODY,
} from './silent-gps-words.ts';
import { type SourceVoice, unchanged } from './source-voice.ts';

export const COMPASS_NOTE = 'COMPASS · NO HEADING ON THIS CLIENT';

/** Whether coordinates, speed and course are shown at all. */
export const showsPosition = (tier: QualityTier, held = false): boolean =>
  !held && tier !== 'unusable';

/**
 * True for 'unusable' too, a tier for which showsPosition already hides the figures.
 */
export const marksUncertain = (tier: QualityTier): boolean => tier !== 'ordinary';

/** The short notice over the chart; null when there is nothing to notice. */
export function positionNoticeRow(
  state: PositionState,
  quality: FixQuality | null,
  stale: boolean,
  units: DistanceUnits,
  gate: GateNotice | null = null,
  voice: SourceVoice = browserVoice,
): string | null {
  // Must come first: noPositionWords does not accept a fixed state, and this test narrows the type
  // for the lines below.
  if (state.kind !== 'fixed') return noPositionWords(state, voice).row;
  // Goes before the gate, so a held position that has also gone stale is told as not updating.
  if (stale) return POSITION_NOT_UPDATING;
  if (gate) return gateRow(gate, units);
  if (quality?.tier === 'unusable') return tooWideRow(quality, units);
  // An ordinary or still unknown quality gives no notice, though positionNoticeBody has a text for
  // both.
  return quality?.tier === 'degraded' ? uncertainRow(quality, units) : null;
}

/** Where the position comes from and how good it says it is. */
export function positionSourceLine(
  state: PositionState,
  quality: FixQuality | null,
  units: DistanceUnits,
  voice: SourceVoice = browserVoice,
): string {
  if (state.kind !== 'fixed') return noPositionWords(state, voice).sourceLine;
  // A fix can be there before its quality is. The line is then the shared 'POSITION · WAITING FOR
  // A FIX', whatever the voice.
  if (!quality) return NO_POSITION_WORDS.sourceLines.acquiring;
  // Compared with null, so an accuracy of 0 still counts as stated.
  return quality.accuracyM === null
    ? 'POSITION · NO STATED ACCURACY'
    : `POSITION · STATES ±${distanceCaps(quality.accuracyM, units)}`;
}

/** The full explanation that a press on the notice opens. */
export function positionNoticeBody(
  state: PositionState,
  quality: FixQuality | null,
  stale: boolean,
  units: DistanceUnits,
  gate: GateNotice | null = null,
  voice: SourceVoice = browserVoice,
): string {
  if (state.kind !== 'fixed') return noPositionWords(state, voice).body;
  if (stale) return POSITIONS_STOPPED_BODY;
  // The gate's explanation takes no voice: it reads the same for every source.
  if (gate) return gateNoticeBody(gate, units);
  return quality ? accuracyBody(quality, units, voice) : unchanged('Waiting for a position.');
}

/**
 * A reading without a voice passes undefined on, and positionSourceLine then falls back to
 * browserVoice.
 */
export const positionSourceText = (
  reading: { state: PositionState; quality: FixQuality | null; voice?: SourceVoice },
  units: DistanceUnits,
): string =>
  `${positionSourceLine(reading.state, reading.quality, units, reading.voice)} · ${COMPASS_NOTE}`;

/*
 * Supplies the wording for positions that an instrument sends without vouching that they were
 * measured: a notice row, a source line and a body for each reason. The Signal K voice carries the
 * table as its notAFix, and notAFixWordsFor looks an entry up by the reason held in the position
 * state. Each body is built by unchanged, so it ends by saying that the chart itself is not
 * affected.
 */
import type { NotMeasured } from '../../../instruments/position-fix/fix-sample.ts';
import { type NoPositionWords, unchanged } from './source-voice.ts';

/**
 * Shared by simulated, estimated and manual. The bare entry does without it, because there the
 * instrument has not said that its position is no fix.
 */
const NOT_DRAWN =
  'DUDAriva does not draw a position its own instrument says is not a fix, so the boat is not shown.';

/**
 * Keyed by the whole NotMeasured type, so a new reason without words here is a type error.
 */
export const NOT_A_FIX_WORDS: Readonly<Record<NotMeasured, NoPositionWords>> = {
  simulated: {
    row: 'NO POSITION · INSTRUMENT SAYS SIMULATED',
    sourceLine: 'POSITION · STATED AS SIMULATED',
    body: unchanged(
      'The instrument is sending a position and saying it is simulated — the output of a simulator or demonstration mode, not a measurement of where the boat is.',
      NOT_DRAWN,
      'A simulator is switched off on the instrument, or on whatever feeds it — not in DUDAriva.',
    ),
  },
  estimated: {
    row: 'NO POSITION · INSTRUMENT SAYS DEAD RECKONING',
    sourceLine: 'POSITION · STATED AS DEAD RECKONING',
    body: unchanged(
      'The instrument is sending a position and saying it is dead reckoning — carried forward from an earlier fix rather than measured.',
      NOT_DRAWN,
    ),
  },
  bare: {
    row: 'NO POSITION · INSTRUMENT SENDS NEITHER RMC NOR GGA',
    sourceLine: 'POSITION · RMC OR GGA IS MISSING',
    body: unchanged(
      'The instrument sends positions in sentences that do not tell how good they are, such as GLL alone, so the boat is not shown.',
      'DUDAriva needs RMC or GGA: switch on one of them in the output settings of the instrument, or of the multiplexer behind it.',
    ),
  },
  manual: {
    row: 'NO POSITION · INSTRUMENT SAYS ENTERED BY HAND',
    sourceLine: 'POSITION · STATED AS ENTERED BY HAND',
    body: unchanged(
      'The instrument is sending a position and saying it was entered by hand — typed in, not measured.',
      NOT_DRAWN,
    ),
  },
};

import { FIX_QUALITY_TUNING, type FixQualityTuning } from '../position-fix/fix-quality.ts';

/** How often a reading that rests on an instrument is judged anew. */
export const NMEA_TICK_MS = 1000;

/** For instruments, which send at least once a second: six seconds of silence always mean something. */
export const NMEA_FIX_QUALITY_TUNING: FixQualityTuning = {
  ...FIX_QUALITY_TUNING,
  staleAfterMs: 6000,
  staleMinimumFixes: 1,
  staleMinimumStreamMs: 0,
  discountHiddenTime: false,
};

import { FIX_QUALITY_TUNING, type FixQualityTuning } from '../position-fix/fix-quality.ts';
import { SILENT_AFTER_MS } from '../silent-after.ts';

/** How often a reading that rests on an instrument is judged anew. */
export const NMEA_TICK_MS = 1000;

export const NMEA_FIX_QUALITY_TUNING: FixQualityTuning = {
  ...FIX_QUALITY_TUNING,
  staleAfterMs: SILENT_AFTER_MS,
  staleMinimumFixes: 1,
  staleMinimumStreamMs: 0,
  discountHiddenTime: false,
};

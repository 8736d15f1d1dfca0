import { BEACON_SYMBOLS } from './points-aids-beacons.ts';
import { BUOY_SYMBOLS } from './points-aids-buoys.ts';
import { DAYMARK_BOARD_SYMBOLS } from './points-aids-daymarks.ts';
import { LIGHT_AND_SIGNAL_SYMBOLS } from './points-aids-lights-signals.ts';
import { TOPMARK_SYMBOLS } from './points-aids-topmarks.ts';
import { ANCHORAGE_AND_AREA_SYMBOLS } from './points-anchorages-areas.ts';
import { DANGER_SYMBOLS } from './points-dangers.ts';
import { HARBOUR_SYMBOLS } from './points-harbour.ts';
import { LANDMARK_SYMBOLS } from './points-landmarks.ts';
import { TARGET_AND_NOTE_SYMBOLS } from './points-targets-notes.ts';

/** The drawing of every point symbol, by the name that chart styles use. */
export const POINT_SYMBOL_SVGS: Readonly<Record<string, string>> = {
  ...ANCHORAGE_AND_AREA_SYMBOLS,
  ...BEACON_SYMBOLS,
  ...BUOY_SYMBOLS,
  ...DANGER_SYMBOLS,
  ...DAYMARK_BOARD_SYMBOLS,
  ...HARBOUR_SYMBOLS,
  ...LANDMARK_SYMBOLS,
  ...LIGHT_AND_SIGNAL_SYMBOLS,
  ...TARGET_AND_NOTE_SYMBOLS,
  ...TOPMARK_SYMBOLS,
};

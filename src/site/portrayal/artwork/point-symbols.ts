import { BEACON_SYMBOLS } from './points-aids-beacons.ts';
import { BUOY_SYMBOLS } from './points-aids-buoys.ts';
import { DAYMARK_BOARD_SYMBOLS } from './points-aids-daymarks.ts';
import { LIGHT_AND_SIGNAL_SYMBOLS } from './points-aids-lights-signals.ts';
import { TOPMARK_SYMBOLS } from './points-aids-topmarks.ts';

/** The drawing of every point symbol, by the name that chart styles use. */
export const POINT_SYMBOL_SVGS: Readonly<Record<string, string>> = {
  ...BEACON_SYMBOLS,
  ...BUOY_SYMBOLS,
  ...DAYMARK_BOARD_SYMBOLS,
  ...LIGHT_AND_SIGNAL_SYMBOLS,
  ...TOPMARK_SYMBOLS,
};

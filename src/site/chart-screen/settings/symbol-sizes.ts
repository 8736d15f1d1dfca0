import {
  clampSymbolScale,
  SYMBOL_SCALE_LIMITS,
} from '../../../portrayal/style/symbol-scale-limits.ts';
import { PREFERENCES } from '../../preferences/table.ts';

/** What can be drawn larger or smaller, in the order of the settings. */
export const SYMBOL_SIZES = [
  { name: 'landLabels', label: 'Land labels', preference: PREFERENCES.landLabelScale },
  { name: 'waterLabels', label: 'Water labels', preference: PREFERENCES.waterLabelScale },
  { name: 'depthNumbers', label: 'Depth numbers', preference: PREFERENCES.depthNumberScale },
  { name: 'waypoints', label: 'Waypoints', preference: PREFERENCES.waypointScale },
  { name: 'chartIcons', label: 'Chart icons', preference: PREFERENCES.chartIconScale },
] as const;

export type SymbolSize = (typeof SYMBOL_SIZES)[number];

/** What a press on the button with the minus or the plus makes of a size. */
export const stepSymbolScale = (percent: number, steps: number): number =>
  clampSymbolScale(percent + steps * SYMBOL_SCALE_LIMITS.buttonStep);

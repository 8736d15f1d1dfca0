import type { ScreenPoint } from '../../lib/map/screen-view.ts';

/** How long and how far presses and drags go, in milliseconds and CSS pixels. */

export type PointerRegime = 'coarse' | 'fine';

export const pointerRegimeOf = (event: { pointerType: string }): PointerRegime =>
  event.pointerType === 'mouse' ? 'fine' : 'coarse';

export const PRESS_TIMINGS = {
  inspectMs: 1100,
  mobMs: 1000,
  /** The longest press that still counts as a tap. */
  copyFormatMs: 500,
  mobMoveTolerance: { coarse: 40, fine: 64 },
  moveTolerance: { coarse: 10, fine: 16 },
} as const;

export const DRAG_TUNING = {
  /** Also the most that a tap may travel. */
  thresholdPx: 12,
  reorderThresholdPx: 6,
  captureOnlyAfterThreshold: true,
  /** How long a click waits for a second one. */
  doubleClickGraceMs: 300,
} as const;

export const pointerDistance = (a: ScreenPoint, b: ScreenPoint): number =>
  Math.hypot(a.x - b.x, a.y - b.y);

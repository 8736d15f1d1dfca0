import type { ScreenPoint } from '../../../lib/map/screen-view.ts';

/** Where each arrow key leads on the screen. */
export const ARROWS: Readonly<Record<string, ScreenPoint>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};

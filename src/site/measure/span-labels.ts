import type { ScreenPoint } from '../../lib/map/screen-view.ts';

/** As much of a span's figures as there is room for. */
export type SpanLabel = 'both' | 'distance' | 'none';

export interface SpanOnScreen {
  lengthPx: number;
  /** Null while it can't be seen. */
  middle: ScreenPoint | null;
}

const BOTH_FROM_PX = 76;
const DISTANCE_FROM_PX = 40;
const APART_PX = 64;
const BESIDE_LINE_PX = 20;

/** Earlier spans come first where two stand close together. */
export function placeSpanLabels(spans: readonly SpanOnScreen[]): SpanLabel[] {
  const taken: ScreenPoint[] = [];
  return spans.map(({ lengthPx, middle }) => {
    if (!middle || !(lengthPx >= DISTANCE_FROM_PX)) return 'none';
    if (taken.some(({ x, y }) => Math.hypot(x - middle.x, y - middle.y) < APART_PX)) return 'none';
    taken.push(middle);
    return lengthPx >= BOTH_FROM_PX ? 'both' : 'distance';
  });
}

/** Where a label stands: beside the middle of the line, on its upper side. */
export function spanLabelAnchor(
  start: ScreenPoint,
  end: ScreenPoint,
  middle: ScreenPoint,
): ScreenPoint {
  const [dx, dy] = [end.x - start.x, end.y - start.y];
  const length = Math.hypot(dx, dy);
  const side = length > 0.001 ? { x: dy / length, y: -dx / length } : { x: 0, y: -1 };
  const sign = side.y > 0 ? -1 : 1;
  return {
    x: middle.x + sign * side.x * BESIDE_LINE_PX,
    y: middle.y + sign * side.y * BESIDE_LINE_PX,
  };
}

import type { ScreenPoint } from '../../../lib/map/screen-view.ts';

/** How far outside the chart a mark's button is visible, and how far it stays in the page. */
const SHOWN_PX = 160;
const KEPT_LEAST_PX = 320;

export interface LayerSize {
  width: number;
  height: number;
}

export const isShown = (at: ScreenPoint, size: LayerSize): boolean =>
  isWithin(at, size, SHOWN_PX, SHOWN_PX);

const isKept = (at: ScreenPoint, size: LayerSize): boolean =>
  isWithin(at, size, Math.max(size.width, KEPT_LEAST_PX), Math.max(size.height, KEPT_LEAST_PX));

const isWithin = ({ x, y }: ScreenPoint, size: LayerSize, across: number, down: number): boolean =>
  x >= -across && y >= -down && x <= size.width + across && y <= size.height + down;

/**
 * The marks that have a button in the page: those near the chart, and those in use. The same set as
 * before when nothing has changed; null, for all marks, while the chart has no size.
 */
export function keptMarks(
  before: ReadonlySet<string> | null,
  marks: readonly { id: string }[],
  points: readonly (ScreenPoint | null)[],
  size: LayerSize,
  inUse: readonly (string | null | undefined)[],
): ReadonlySet<string> | null {
  if (size.width === 0) return before;
  const kept = new Set<string>();
  for (const [index, { id }] of marks.entries()) {
    const at = points[index];
    if ((at && isKept(at, size)) || inUse.includes(id)) kept.add(id);
  }
  const isSame = before?.size === kept.size && [...kept].every((id) => before.has(id));
  return isSame ? before : kept;
}

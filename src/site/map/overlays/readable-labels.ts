import type { ScreenPoint } from '../../../lib/map/screen-view.ts';

export interface LabelBox {
  x: number;
  y: number;
  width: number;
  height: number;
}

const MARK_RADIUS_PX = 5;

/**
 * The labels that lie over no mark and no earlier label: in a full harbour, all of them would hide
 * the vessels and the chart.
 */
export function readableLabels<Item extends { at: ScreenPoint; label: LabelBox | null }>(
  items: readonly Item[],
): Item[] {
  const taken = items.map(({ at }) => boxAround(at));
  return items.filter(({ label }) => {
    if (!label || taken.some((box) => overlap(box, label))) return false;
    taken.push(label);
    return true;
  });
}

const boxAround = ({ x, y }: ScreenPoint): LabelBox => ({
  x: x - MARK_RADIUS_PX,
  y: y - MARK_RADIUS_PX,
  width: 2 * MARK_RADIUS_PX,
  height: 2 * MARK_RADIUS_PX,
});

const overlap = (a: LabelBox, b: LabelBox): boolean =>
  a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;

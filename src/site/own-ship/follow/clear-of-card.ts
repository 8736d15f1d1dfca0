import type { ScreenPoint } from '../../../lib/map/screen-view.ts';

export interface Box {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** How far around its point a mark is drawn, in pixels. */
export interface MarkSize {
  aside: number;
  above: number;
  below: number;
}

export const boxAround = ({ x, y }: ScreenPoint, { aside, above, below }: MarkSize): Box => ({
  left: x - aside,
  right: x + aside,
  top: y - above,
  bottom: y + below,
});

/**
 * The shortest way for a mark out from under a card, within the ground that nothing else covers. Null
 * where the card doesn't lie over it, or leaves it no room.
 */
export function wayOutFromUnder(card: Box, mark: Box, ground: Box): ScreenPoint | null {
  const isApart =
    mark.right <= card.left ||
    mark.left >= card.right ||
    mark.bottom <= card.top ||
    mark.top >= card.bottom;
  if (isApart) return null;
  const [up, down] = [card.top - mark.bottom, card.bottom - mark.top];
  const [before, after] = [card.left - mark.right, card.right - mark.left];
  const ways = [
    ...(mark.top + up >= ground.top ? [{ x: 0, y: up }] : []),
    ...(mark.bottom + down <= ground.bottom ? [{ x: 0, y: down }] : []),
    ...(mark.left + before >= ground.left ? [{ x: before, y: 0 }] : []),
    ...(mark.right + after <= ground.right ? [{ x: after, y: 0 }] : []),
  ];
  return ways.sort((a, b) => Math.hypot(a.x, a.y) - Math.hypot(b.x, b.y))[0] ?? null;
}

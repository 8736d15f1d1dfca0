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

/**
 * How much nearer to the boat a mark has to come on the screen to be clear of a card, where the boat stays
 * in her place: the part of its distance that is left. Null where the card doesn't lie over it, or where
 * there is no such part.
 */
export function partInSight(
  card: Box,
  mark: ScreenPoint,
  size: MarkSize,
  boat: ScreenPoint,
): number | null {
  const { left, right, top, bottom } = boxAround(mark, size);
  if (right <= card.left || left >= card.right || bottom <= card.top || top >= card.bottom)
    return null;
  const parts = [
    (card.top - size.below - boat.y) / (mark.y - boat.y),
    (card.bottom + size.above - boat.y) / (mark.y - boat.y),
    (card.left - size.aside - boat.x) / (mark.x - boat.x),
    (card.right + size.aside - boat.x) / (mark.x - boat.x),
  ].filter((part) => part >= LEAST_PART && part < 1);
  return parts.length > 0 ? Math.max(...parts) : null;
}

/** With less, the chart around the boat could no longer be read. */
const LEAST_PART = 0.25;

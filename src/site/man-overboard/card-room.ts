import type { ScreenPoint } from '../../lib/map/screen-view.ts';
import { type Box, boxAround } from '../own-ship/follow/clear-of-card.ts';

/** What is free between the other things on the chart, in pixels. */
export interface Surroundings {
  width: number;
  height: number;
  /** The width that the column of controls takes. */
  controls: number;
  /** The heights that the controls above and below the card take. */
  top: number;
  bottom: number;
  /** The rail stands in the lower corner of the leading side. */
  railWidth: number;
  railHeight: number;
  /** The height of what lies below the rail. */
  railFoot: number;
}

export interface CardRoom {
  left: number;
  top: number;
  width: number;
  /** The greatest height that the card may take. */
  height: number;
}

const EDGE_PX = 12;
const GAP_PX = 8;
const WIDTH_PX = { least: 160, most: 432 };
const STEP_PX = 16;

/** How high a card of some width is, in pixels. */
export interface CardHeights {
  /** With its head and the way back, which always show. */
  least: number;
  /** With the times and the position, too, which a call for help needs. */
  facts: number;
  whole: number;
}

/** What is drawn around the tip of the boat, who mostly goes up on the screen, and of the pin. */
const BOAT = { aside: 24, above: 24, below: 44 };
export const PIN = { aside: 28, above: 62, below: 6 };

/**
 * Where a card hides neither the boat nor the person that she is steered to, and shows all of its text
 * if it can. It stays where it is until it is in the way: nobody should have to look for the bearing.
 * Null where not even the way back has room.
 */
export function roomForCard(
  around: Surroundings,
  { boat, pin }: { boat: ScreenPoint | null; pin: ScreenPoint | null },
  heightsAt: (width: number) => CardHeights,
  before: CardRoom | null,
): CardRoom | null {
  const { width, height, controls, top, bottom, railWidth, railHeight, railFoot } = around;
  const ground: Box = {
    left: EDGE_PX,
    right: width - controls,
    top: top + GAP_PX,
    bottom: height - bottom - GAP_PX,
  };
  const railTop = height - railFoot - GAP_PX - railHeight;
  const rail = { left: 0, right: railWidth + GAP_PX, top: railTop - GAP_PX, bottom: height };
  const taken: Box[] = [
    rail,
    ...(boat ? [boxAround(boat, BOAT)] : []),
    ...(pin ? [boxAround(pin, PIN)] : []),
  ];
  const kept = before && belowTop(before, ground, taken);
  const rooms = freeRooms(ground, taken);
  const showing =
    (part: keyof CardHeights) =>
    ({ width, height }: CardRoom) =>
      height >= heightsAt(width)[part];
  for (const part of ['whole', 'facts', 'least'] as const) {
    const room = [...(kept ? [kept] : []), ...rooms].find(showing(part));
    if (room) return room;
  }
  // Where there is no such room, the bearing matters more than what lies below it, but nothing else does.
  const room = freeRooms(ground, [rail]).find(showing('least'));
  return room ? { ...room, height: heightsAt(room.width).least } : null;
}

/** Where nothing else is left, the card lies over notices and small print, and as a last resort over all. */
export function lastResort(
  around: Surroundings,
  heightsAt: (width: number) => CardHeights,
): CardRoom {
  const room = roomForCard({ ...around, bottom: 0 }, { boat: null, pin: null }, heightsAt, null);
  const { left, top, width } = room ?? {
    left: EDGE_PX,
    top: around.top + GAP_PX,
    width: Math.min(WIDTH_PX.most, around.width - around.controls - EDGE_PX),
  };
  const { least } = heightsAt(width);
  // Its end would lie below the screen.
  return { left, top: Math.max(0, Math.min(top, around.height - least)), width, height: least };
}

/** The free rectangles between the sides of what is taken, the largest first. */
function freeRooms(ground: Box, taken: readonly Box[]): CardRoom[] {
  const lefts = [ground.left, ...taken.map(({ right }) => right)];
  const rights = [ground.right, ...taken.map(({ left }) => left)];
  const tops = [ground.top, ...taken.map(({ bottom }) => bottom)];
  const rooms = rights.flatMap((right) =>
    lefts.flatMap((left) => {
      // In steps, so that the card doesn't change with every wave that moves the boat.
      const width = Math.min(WIDTH_PX.most, Math.floor((right - left) / STEP_PX) * STEP_PX);
      if (left < ground.left || right > ground.right || width < WIDTH_PX.least) return [];
      return tops.flatMap((top) => {
        const room = belowTop({ left: right - width, top, width }, ground, taken);
        return room ?? [];
      });
    }),
  );
  return rooms.sort((a, b) => b.width * b.height - a.width * a.height);
}

/** How far down a card may reach from there; null where its upper edge is in the way. */
function belowTop(
  { left, top, width }: Omit<CardRoom, 'height'>,
  ground: Box,
  taken: readonly Box[],
): CardRoom | null {
  if (left < ground.left || left + width > ground.right) return null;
  if (top < ground.top || top >= ground.bottom) return null;
  const below = taken.filter(
    (box) => box.left < left + width && left < box.right && box.bottom > top,
  );
  const end = Math.min(ground.bottom, ...below.map((box) => box.top));
  return end > top ? { left, top, width, height: end - top } : null;
}

import type { ScreenPoint } from '../../lib/map/screen-view.ts';
import type { RailClaim } from '../chart-frame/rail-room.ts';
import { type MeasureCardPlacement, part } from '../preferences/card-placement.ts';

interface Size {
  width: number;
  height: number;
}

/** The room in which the card may be moved. */
export interface CardBounds {
  chart: Size;
  card: Size;
  /** The width of the column of controls; the scale stands in it, too. */
  controls: number;
  /** What stands above and below the chart, in pixels. */
  topReserve: number;
  bottomReserve: number;
  /** Where the chart's leading side is free from. */
  leadingTop: number;
}

export const MARGIN_PX = 12;
const HANDLE_RADIUS_PX = 22;
const DOCK_WITHIN_PX = 32;

export function cardCornerAt({ at, x, y }: MeasureCardPlacement, room: CardBounds): ScreenPoint {
  const { chart, card, topReserve } = room;
  if (at === 'float') return keepInRoom({ x: x * chart.width, y: y * chart.height }, room);
  const top = Math.round(topReserve + MARGIN_PX);
  // A new measurement lies across the middle: on a low screen, the card stands aside. On an upright
  // phone, the way back to who fell over board may have its place.
  const isInTheWay =
    room.leadingTop > top || top + card.height + HANDLE_RADIUS_PX > chart.height / 2;
  if (isInTheWay) return { x: MARGIN_PX, y: Math.round(room.leadingTop) };
  const beforeScale = chart.width - room.controls - card.width;
  const beside = Math.min((chart.width - card.width) / 2, Math.max(MARGIN_PX, beforeScale));
  return { x: Math.round(beside), y: top };
}

/** How high a card may be that stands there without lying over a new measurement. */
export function heightAboveLine({ x, y }: ScreenPoint, { chart, card }: CardBounds): number {
  const isBeside = x + card.width < chart.width / 2;
  return isBeside ? Number.POSITIVE_INFINITY : chart.height / 2 - HANDLE_RADIUS_PX - y;
}

/** The widest that the rail on the leading side gets, with its margin. */
const RAIL_PX = 364;
/** The card's head, with the figures that it is there for. */
const FIGURES_PX = 76;

/**
 * What a card that stands in its own place needs of the rail, whose band begins at `railTop`: the
 * figures before all else, which take more with large letters.
 */
export function railGroundFor(
  { x, y }: ScreenPoint,
  cardHeight: number,
  railTop: number,
  figuresHeight = 0,
): RailClaim {
  if (x >= RAIL_PX) return [];
  const down = (height: number) => Math.max(0, Math.round(y + height - railTop));
  const figures = Math.max(FIGURES_PX, figuresHeight);
  return [
    { rank: 'opened', least: down(figures) },
    { rank: 'result', least: down(Math.max(figures, cardHeight)) },
  ];
}

export function keepInRoom({ x, y }: ScreenPoint, room: CardBounds): ScreenPoint {
  const { chart, card, controls, bottomReserve } = room;
  return {
    x: between(x, chart.width - controls - card.width),
    y: between(y, chart.height - bottomReserve - card.height - MARGIN_PX),
  };
}

const between = (value: number, most: number): number =>
  Math.round(Math.min(Math.max(MARGIN_PX, most), Math.max(MARGIN_PX, value)));

/** Whether a card that is let go there docks; both are distances from the chart's leading edge. */
export const docksAt = (cardX: number, pointerX: number): boolean =>
  cardX <= DOCK_WITHIN_PX || pointerX <= DOCK_WITHIN_PX;

export const placedAt = ({ x, y }: ScreenPoint, { chart }: CardBounds): MeasureCardPlacement => ({
  at: 'float',
  x: part(x / chart.width),
  y: part(y / chart.height),
  docked: false,
});

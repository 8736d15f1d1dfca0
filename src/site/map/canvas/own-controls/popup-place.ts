import type { PopupOptions } from 'maplibre-gl';
import type { ScreenPoint } from '../../../../lib/map/screen-view.ts';

const NEAR_TOP_PX = 340;
const NEAR_SIDE_PX = 180;
const OFFSET_PX = 8;
/** The room for the popup's tip, and some air at the edge of the map. */
const AROUND_PX = 24;

/** Lets a popup open towards the middle of a map of that width. */
export function popupPlace(
  { x, y }: ScreenPoint,
  width: number,
): Pick<PopupOptions, 'anchor' | 'offset'> {
  const side = x > width - NEAR_SIDE_PX ? 'right' : x < NEAR_SIDE_PX ? 'left' : null;
  const edge = opensDown(y) ? 'top' : 'bottom';
  const anchor = side ? (`${edge}-${side}` as const) : edge;
  return { anchor, offset: [0, edge === 'top' ? OFFSET_PX : -OFFSET_PX] };
}

/** How tall a popup may be there before the edge of a map of that height cuts it off. */
export const popupRoom = (y: number, height: number): number =>
  (opensDown(y) ? height - y : y) - AROUND_PX;

const opensDown = (y: number): boolean => y < NEAR_TOP_PX;

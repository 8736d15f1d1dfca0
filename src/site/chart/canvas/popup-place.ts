import type { PopupOptions } from 'maplibre-gl';

const NEAR_TOP_PX = 340;
const NEAR_SIDE_PX = 180;
const OFFSET_PX = 8;

/** Lets a popup open towards the middle of a map of that width. */
export function popupPlace(
  { x, y }: { x: number; y: number },
  width: number,
): Pick<PopupOptions, 'anchor' | 'offset'> {
  const side = x > width - NEAR_SIDE_PX ? 'right' : x < NEAR_SIDE_PX ? 'left' : null;
  const edge = y < NEAR_TOP_PX ? 'top' : 'bottom';
  const anchor = side ? (`${edge}-${side}` as const) : edge;
  return { anchor, offset: [0, edge === 'top' ? OFFSET_PX : -OFFSET_PX] };
}

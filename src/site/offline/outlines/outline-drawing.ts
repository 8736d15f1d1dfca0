import { ringsHold } from '../../../lib/plane-shapes.ts';
import type { RegionOutline } from '../service/outline-format.ts';

/** One region's outline as the chart shows it. */
export interface OutlineDrawing {
  outline: RegionOutline;
  /** Whether this build is on the device. */
  held: boolean;
  focused: boolean;
  selected: boolean;
  /** Whether a click on the outline picks the region. */
  pickable: boolean;
  /** The id that a pick reports. */
  pickId: string;
}

/** The drawings from the lowest to the highest. */
export const inDrawOrder = (drawings: readonly OutlineDrawing[]): OutlineDrawing[] =>
  [...drawings].sort((one, other) => rankOf(one) - rankOf(other));

const rankOf = ({ selected, focused }: OutlineDrawing): number =>
  (selected ? 2 : 0) + (focused ? 1 : 0);

/** Holes and polygons that lie over each other cancel out. */
export function pointInOutline(
  { bbox, polygons }: RegionOutline,
  longitude: number,
  latitude: number,
): boolean {
  if (bbox) {
    const [west, south, east, north] = bbox;
    const isNear = longitude >= west && longitude <= east && latitude >= south && latitude <= north;
    if (!isNear) return false;
  }
  return ringsHold(polygons.flat(), longitude, latitude);
}

/** The topmost outline that may be picked there. */
export const pickOutline = (
  drawOrder: readonly OutlineDrawing[],
  longitude: number,
  latitude: number,
): OutlineDrawing | null =>
  drawOrder.findLast(
    ({ pickable, outline }) => pickable && pointInOutline(outline, longitude, latitude),
  ) ?? null;

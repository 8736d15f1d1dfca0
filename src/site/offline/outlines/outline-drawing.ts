import { ringsHold } from '../../../lib/plane-shapes.ts';
import type { RegionOutline } from '../service/outline-format.ts';

/** One region's outline as the chart shows it. */
export interface OutlineDrawing {
  outline: RegionOutline;
  /** This build is on the device. */
  held: boolean;
  focused: boolean;
  selected: boolean;
  /** A click on it picks it. */
  pickable: boolean;
  /** What a pick tells. */
  pickId: string;
}

/** The last one lies on top. */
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

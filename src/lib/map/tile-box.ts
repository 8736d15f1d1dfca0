import type { TilePlace } from './renderer-internals.ts';

/** In degrees. */
export interface TileBox {
  west: number;
  north: number;
  east: number;
  south: number;
}

/** Longitudes and latitudes, the first one again at the end. */
export type Ring = readonly (readonly number[])[];

/** Tiles round positions to this part of their width. */
const ROUNDING = 1 / 4096;

export function boxOfTile({ z, x, y }: TilePlace): TileBox {
  const count = 2 ** z;
  const longitude = (column: number) => (column / count) * 360 - 180;
  const latitude = (row: number) =>
    (Math.atan(Math.sinh(Math.PI * (1 - (2 * row) / count))) * 180) / Math.PI;
  return {
    west: longitude(x),
    north: latitude(y),
    east: longitude(x + 1),
    south: latitude(y + 1),
  };
}

/** Whether an area holds a tile whole: none of its edges passes through, and the middle is inside. */
export function coversTile(ring: Ring, place: TilePlace): boolean {
  const { west, north, east, south } = boxOfTile(place);
  const [slackX, slackY] = [(east - west) * ROUNDING, (north - south) * ROUNDING];
  const [middleX, middleY] = [(west + east) / 2, (north + south) / 2];
  let isInside = false;
  for (let index = 1; index < ring.length; index += 1) {
    const [x1 = 0, y1 = 0] = ring[index - 1]!;
    const [x2 = 0, y2 = 0] = ring[index]!;
    const passesBy =
      Math.max(x1, x2) <= west + slackX ||
      Math.min(x1, x2) >= east - slackX ||
      Math.max(y1, y2) <= south + slackY ||
      Math.min(y1, y2) >= north - slackY;
    if (!passesBy) return false;
    if (y1 > middleY !== y2 > middleY) {
      const crossing = x1 + ((middleY - y1) / (y2 - y1)) * (x2 - x1);
      if (crossing > middleX) isInside = !isInside;
    }
  }
  return isInside;
}

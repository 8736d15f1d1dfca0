/*
 * Turns a tile's place in the grid into bounds in degrees, and those into a closed ring.
 */
import type { Position } from 'geojson';
import type { TilePlace } from './tile-place.ts';

/** In degrees. */
export interface TileBox {
  west: number;
  north: number;
  east: number;
  south: number;
}

export function boxOfTile({ z, x, y }: TilePlace): TileBox {
  const count = 2 ** z;
  const longitude = (column: number) => (column / count) * 360 - 180;
  // Undoes the Mercator projection. Rows count from the north: row 0 gives about 85.05 degrees,
  // and row count / 2 gives sinh(0), the equator.
  const latitude = (row: number) =>
    (Math.atan(Math.sinh(Math.PI * (1 - (2 * row) / count))) * 180) / Math.PI;
  return {
    west: longitude(x),
    north: latitude(y),
    east: longitude(x + 1),
    south: latitude(y + 1),
  };
}

/** A tile's corners as a closed ring. */
export function ringOfTile(place: TilePlace): Position[] {
  const { west, north, east, south } = boxOfTile(place);
  return [
    [west, north],
    [east, north],
    [east, south],
    [west, south],
    [west, north],
  ];
}

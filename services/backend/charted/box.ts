/*
 * Computes with rectangles of longitude and latitude: the bounds of a geometry, unions,
 * containment, nearness and what remains after cutting others away. The functions are pure and
 * return new boxes. `uncovered` does its work by applying `without` once per covering box to all
 * the pieces left so far.
 */
import type { Position } from 'geojson';
import type { ChartFeature } from '../../../tiling/feature-files.ts';

/** West, south, east and north, in degrees. */
export type Box = readonly [number, number, number, number];

/**
 * Without positions the result stays inverted, from Infinity to -Infinity. Such a box holds no
 * point and changes nothing in `unionOf`.
 */
export function boxOf(geometry: ChartFeature['geometry']): Box {
  let [west, south, east, north] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const [lon = 0, lat = 0] of positionsOf(geometry.coordinates)) {
    west = Math.min(west, lon);
    south = Math.min(south, lat);
    east = Math.max(east, lon);
    north = Math.max(north, lat);
  }
  return [west, south, east, north];
}

type Nested = Position | Nested[];

/**
 * Descends until an array starts with a number, so one function serves points, lines and polygons
 * of any nesting.
 */
function* positionsOf(coordinates: Nested): Generator<Position> {
  if (typeof coordinates[0] === 'number') yield coordinates as Position;
  else for (const inner of coordinates as Nested[]) yield* positionsOf(inner);
}

export const unionOf = (one: Box, other: Box): Box => [
  Math.min(one[0], other[0]),
  Math.min(one[1], other[1]),
  Math.max(one[2], other[2]),
  Math.max(one[3], other[3]),
];

export const holds = ([west, south, east, north]: Box, lon: number, lat: number): boolean =>
  lon >= west && lon <= east && lat >= south && lat <= north;

/** Whether two boxes touch or come nearer to each other than `margin` degrees. */
export const meets = (one: Box, other: Box, margin = 0): boolean =>
  one[0] <= other[2] + margin &&
  other[0] <= one[2] + margin &&
  one[1] <= other[3] + margin &&
  other[1] <= one[3] + margin;

/** What is left of a box where none of the others lies over it. */
export function uncovered(box: Box, others: readonly Box[]): Box[] {
  return others.reduce<Box[]>((left, other) => left.flatMap((part) => without(part, other)), [box]);
}

/**
 * Cutting [4, 4, 6, 6] from [0, 0, 10, 10] leaves [0, 0, 4, 10], [6, 0, 10, 10], [4, 0, 6, 4] and
 * [4, 6, 6, 10], which don't overlap.
 */
function without(box: Box, hole: Box): Box[] {
  const [west, south, east, north] = box;
  const inner: Box = [
    Math.max(west, hole[0]),
    Math.max(south, hole[1]),
    Math.min(east, hole[2]),
    Math.min(north, hole[3]),
  ];
  // Boxes that merely touch share no area, so the box stays whole.
  if (inner[0] >= inner[2] || inner[1] >= inner[3]) return [box];
  const around: Box[] = [
    [west, south, inner[0], north],
    [inner[2], south, east, north],
    [inner[0], south, inner[2], inner[1]],
    [inner[0], inner[3], inner[2], north],
  ];
  // Drops strips without width or height; a hole over the whole box leaves none.
  return around.filter((part) => part[0] < part[2] && part[1] < part[3]);
}

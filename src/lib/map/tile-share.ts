import type { Position } from 'geojson';
import type { TilePlace } from './tile-place.ts';

type Point = readonly [x: number, y: number];

/** How much of a tile a polygon covers, from 0 to 1. */
export function shareOfTile([outer = [], ...holes]: readonly Position[][], place: TilePlace) {
  const part = (ring: Position[]) =>
    Math.abs(areaOf(withinUnitSquare(ring.map((position) => pointInTile(position, place)))));
  return holes.reduce((share, hole) => share - part(hole), part(outer));
}

/** From the tile's north-west corner, in widths of the tile. */
export function pointInTile(
  [longitude = 0, latitude = 0]: Position,
  { z, x, y }: TilePlace,
): Point {
  const sine = Math.sin((latitude * Math.PI) / 180);
  const row = 0.5 - Math.log((1 + sine) / (1 - sine)) / (4 * Math.PI);
  return [((longitude + 180) / 360) * 2 ** z - x, row * 2 ** z - y];
}

/** Cuts a ring off at each side of the square in turn. */
function withinUnitSquare(ring: Point[]): Point[] {
  const sides = [
    ([x]: Point) => x,
    ([x]: Point) => 1 - x,
    ([, y]: Point) => y,
    ([, y]: Point) => 1 - y,
  ];
  return sides.reduce(cutOff, ring);
}

/** Keeps what lies on the inner side of a line, where the distance is positive. */
function cutOff(ring: Point[], inward: (point: Point) => number): Point[] {
  return ring.flatMap((point, index) => {
    const before = ring.at(index - 1)!;
    const [from, to] = [inward(before), inward(point)];
    const kept = to >= 0 ? [point] : [];
    if (from >= 0 === to >= 0) return kept;
    const part = from / (from - to);
    const [[x1, y1], [x2, y2]] = [before, point];
    return [[x1 + part * (x2 - x1), y1 + part * (y2 - y1)] as const, ...kept];
  });
}

function areaOf(ring: readonly Point[]): number {
  const doubled = ring.reduce((sum, [x2, y2], index) => {
    const [x1, y1] = ring.at(index - 1)!;
    return sum + x1 * y2 - x2 * y1;
  }, 0);
  return doubled / 2;
}

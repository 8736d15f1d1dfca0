import { ringsHold } from '../src/lib/plane-shapes.ts';
import type { Point } from './frame.ts';

/** The area of a closed ring, positive when it runs anticlockwise. */
export function ringArea(ring: readonly Point[]): number {
  let sum = 0;
  for (let i = 1; i < ring.length; i++) {
    sum += ring[i - 1]![0] * ring[i]![1] - ring[i]![0] * ring[i - 1]![1];
  }
  return sum / 2;
}

export const ringHolds = (ring: readonly Point[], x: number, y: number): boolean =>
  ringsHold([ring], x, y);

/** The lines (by their place in the list) that cross themselves or one another between their ends. */
export function crossingLines(lines: readonly (readonly Point[])[], cell: number): Set<number> {
  const squares = new Map<number, number[]>();
  const crossing = new Set<number>();
  const segments: [number, Point, Point][] = [];
  lines.forEach((line, of) => {
    for (let i = 1; i < line.length; i++) segments.push([of, line[i - 1]!, line[i]!]);
  });
  segments.forEach(([of, a, b], at) => {
    const seen = new Set<number>();
    const west = Math.floor(Math.min(a[0], b[0]) / cell);
    const east = Math.floor(Math.max(a[0], b[0]) / cell);
    const south = Math.floor(Math.min(a[1], b[1]) / cell);
    const north = Math.floor(Math.max(a[1], b[1]) / cell);
    for (let i = west; i <= east; i++) {
      for (let j = south; j <= north; j++) {
        const square = i * 1_000_003 + j;
        const others = squares.get(square);
        if (!others) {
          squares.set(square, [at]);
          continue;
        }
        for (const other of others) {
          if (seen.has(other)) continue;
          seen.add(other);
          const [otherOf, c, d] = segments[other]!;
          if (!cross(a, b, c, d)) continue;
          crossing.add(of);
          crossing.add(otherOf);
        }
        others.push(at);
      }
    }
  });
  return crossing;
}

/** Whether two segments share a point that is not an end of both. */
function cross(a: Point, b: Point, c: Point, d: Point): boolean {
  if (same(a, c) || same(a, d) || same(b, c) || same(b, d)) {
    return (same(a, c) && same(b, d)) || (same(a, d) && same(b, c));
  }
  const apart = [0, 1].some(
    (axis) =>
      Math.max(a[axis]!, b[axis]!) < Math.min(c[axis]!, d[axis]!) ||
      Math.max(c[axis]!, d[axis]!) < Math.min(a[axis]!, b[axis]!),
  );
  if (apart) return false;
  return side(a, b, c) * side(a, b, d) <= 0 && side(c, d, a) * side(c, d, b) <= 0;
}

function same(p: Point, q: Point): boolean {
  return p[0] === q[0] && p[1] === q[1];
}

/** On which side of the line from p to q the point r lies. */
function side(p: Point, q: Point, r: Point): number {
  return Math.sign((q[0] - p[0]) * (r[1] - p[1]) - (q[1] - p[1]) * (r[0] - p[0]));
}

import { crossesEdge } from '../src/lib/plane-shapes.ts';
import { ahead, bearing, distance, type Point } from './frame.ts';
import { chance, noise } from './noise.ts';

/** A closed outline and the box around it. */
export interface Outline {
  points: readonly Point[];
  west: number;
  south: number;
  east: number;
  north: number;
}

export function outline(points: readonly Point[]): Outline {
  return {
    points,
    west: Math.min(...points.map((p) => p[0])),
    south: Math.min(...points.map((p) => p[1])),
    east: Math.max(...points.map((p) => p[0])),
    north: Math.max(...points.map((p) => p[1])),
  };
}

/** Metres to the edge of the shape, positive inside. Farther than `reach` outside, only roughly. */
export function depthInside(shape: Outline, x: number, y: number, reach = 1e9): number {
  const outX = Math.max(shape.west - x, x - shape.east, 0);
  const outY = Math.max(shape.south - y, y - shape.north, 0);
  if (outX > reach || outY > reach) return -Math.max(outX, outY);
  const { points } = shape;
  let nearest = Number.POSITIVE_INFINITY;
  let inside = false;
  let [ax, ay] = points[points.length - 1]!;
  for (const [bx, by] of points) {
    nearest = Math.min(nearest, squaredToSegment(x, y, ax, ay, bx, by));
    if (crossesEdge(x, y, ax, ay, bx, by)) inside = !inside;
    ax = bx;
    ay = by;
  }
  return inside ? Math.sqrt(nearest) : -Math.sqrt(nearest);
}

/** Metres to the bank of a winding water whose half width is given at each bend; positive inside. */
export function depthInsideRibbon(
  bends: readonly (readonly [x: number, y: number, halfWidth: number])[],
  x: number,
  y: number,
): number {
  let best = Number.NEGATIVE_INFINITY;
  for (let i = 1; i < bends.length; i++) {
    const [ax, ay, aw] = bends[i - 1]!;
    const [bx, by, bw] = bends[i]!;
    const t = alongSegment(x, y, ax, ay, bx, by);
    const gap = Math.hypot(x - ax - t * (bx - ax), y - ay - t * (by - ay));
    best = Math.max(best, aw + t * (bw - aw) - gap);
  }
  return best;
}

/** The outline of a band of even width along a line, with mitred bends. */
export function band(line: readonly Point[], width: number): Point[] {
  const half = width / 2;
  const left: Point[] = [];
  const right: Point[] = [];
  line.forEach((point, i) => {
    const before = bearing(line[i - 1] ?? point, i > 0 ? point : line[i + 1]!);
    const after = i < line.length - 1 ? bearing(point, line[i + 1]!) : before;
    const turn = ((after - before + 540) % 360) - 180;
    const middle = before + turn / 2;
    const reach = half / Math.cos((turn / 2) * (Math.PI / 180));
    left.push(ahead(point, middle - 90, reach));
    right.push(ahead(point, middle + 90, reach));
  });
  return [...left, ...right.reverse()];
}

/** A rectangle by its middle, length along `degreesTrue`, and width across. */
export function box(middle: Point, degreesTrue: number, length: number, width: number): Point[] {
  const tail = ahead(middle, degreesTrue + 180, length / 2);
  return band([tail, ahead(tail, degreesTrue, length)], width);
}

export function circle(middle: Point, radius: number, corners = 40): Point[] {
  return Array.from({ length: corners }, (_, i) => ahead(middle, (i * 360) / corners, radius));
}

/** An irregular round shape, the same for the same `salt`. */
export function blob(middle: Point, radius: number, salt: number, corners = 26): Point[] {
  return Array.from({ length: corners }, (_, i) => {
    const angle = (i * 360) / corners;
    const turn = (angle * Math.PI) / 180;
    const uneven = noise(salt * 9.7 + Math.cos(turn) * 1.3, salt * 3.1 + Math.sin(turn) * 1.3);
    return ahead(middle, angle, radius * (1 + 0.6 * uneven));
  });
}

/** The outline with its long edges set back in steps, as the last streets and yards of a town end. */
export function inBlocks(shape: Outline, salt: number): Point[] {
  const corner = 130;
  return shape.points.flatMap((from, i) => {
    const to = shape.points[(i + 1) % shape.points.length]!;
    const course = bearing(from, to);
    const middle = ahead(from, course, distance(from, to) / 2);
    const inward = depthInside(shape, ...ahead(middle, course - 90, 5)) > 0 ? -90 : 90;
    const long = distance(from, to) - 2 * corner;
    const blocks = Math.max(0, Math.round(long / 230));
    const steps = Array.from({ length: blocks }, (_, block) => {
      const back = 110 * chance(i, block, salt);
      return [block, block + 1].map((end) =>
        ahead(ahead(from, course, corner + (long * end) / blocks), course + inward, back),
      );
    });
    return [from, ...steps.flat()];
  });
}

function alongSegment(
  x: number,
  y: number,
  ax: number,
  ay: number,
  bx: number,
  by: number,
): number {
  const dx = bx - ax;
  const dy = by - ay;
  const t = ((x - ax) * dx + (y - ay) * dy) / (dx * dx + dy * dy || 1);
  return Math.min(Math.max(t, 0), 1);
}

function squaredToSegment(
  x: number,
  y: number,
  ax: number,
  ay: number,
  bx: number,
  by: number,
): number {
  const t = alongSegment(x, y, ax, ay, bx, by);
  const ex = x - ax - t * (bx - ax);
  const ey = y - ay - t * (by - ay);
  return ex * ex + ey * ey;
}

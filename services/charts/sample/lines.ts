import type { Point } from './frame.ts';

/** The line with every bend left out that strays less than `tolerance`; its ends stay. */
export function simplify(line: readonly Point[], tolerance: number, stretch: number): Point[] {
  const last = line.length - 1;
  const keep = new Uint8Array(line.length);
  keep[0] = 1;
  keep[last] = 1;
  /** A closed line has no chord of its own: it is held at the point farthest from its start. */
  const closed = line[0]![0] === line[last]![0] && line[0]![1] === line[last]![1];
  const open: [number, number][] = [];
  if (closed && last > 2) {
    const far = farthestFrom(line, stretch);
    keep[far] = 1;
    open.push([0, far], [far, last]);
  } else {
    open.push([0, last]);
  }
  for (let span = open.pop(); span; span = open.pop()) {
    const [from, to] = span;
    const worst = worstBend(line, from, to, stretch);
    if (worst.strays <= tolerance) continue;
    keep[worst.at] = 1;
    open.push([from, worst.at], [worst.at, to]);
  }
  return line.filter((_, i) => keep[i]);
}

function farthestFrom(line: readonly Point[], stretch: number): number {
  let best = 1;
  let most = 0;
  for (let i = 1; i < line.length - 1; i++) {
    const away = Math.hypot((line[i]![0] - line[0]![0]) * stretch, line[i]![1] - line[0]![1]);
    if (away <= most) continue;
    most = away;
    best = i;
  }
  return best;
}

function worstBend(
  line: readonly Point[],
  from: number,
  to: number,
  stretch: number,
): { at: number; strays: number } {
  const ax = line[from]![0] * stretch;
  const ay = line[from]![1];
  const dx = line[to]![0] * stretch - ax;
  const dy = line[to]![1] - ay;
  const length = dx * dx + dy * dy;
  let at = from;
  let strays = 0;
  for (let i = from + 1; i < to; i++) {
    const px = line[i]![0] * stretch - ax;
    const py = line[i]![1] - ay;
    const t = length === 0 ? 0 : Math.min(Math.max((px * dx + py * dy) / length, 0), 1);
    const away = (px - t * dx) ** 2 + (py - t * dy) ** 2;
    if (away <= strays) continue;
    strays = away;
    at = i;
  }
  return { at, strays: Math.sqrt(strays) };
}

/** Twice nothing, half everything: the area of a closed ring, positive when it runs anticlockwise. */
export function ringArea(ring: readonly Point[]): number {
  let sum = 0;
  for (let i = 1; i < ring.length; i++) {
    sum += ring[i - 1]![0] * ring[i]![1] - ring[i]![0] * ring[i - 1]![1];
  }
  return sum / 2;
}

export function ringHolds(ring: readonly Point[], x: number, y: number): boolean {
  let inside = false;
  for (let i = 1; i < ring.length; i++) {
    const [ax, ay] = ring[i - 1]!;
    const [bx, by] = ring[i]!;
    if (by > y !== ay > y && x < ((ax - bx) * (y - by)) / (ay - by) + bx) inside = !inside;
  }
  return inside;
}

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

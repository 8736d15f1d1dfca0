type Point = readonly [number, number];

/**
 * The line with every bend left out that strays less than `tolerance`; its ends stay. `stretch` is how
 * much longer a unit of the first coordinate is than one of the second.
 */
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

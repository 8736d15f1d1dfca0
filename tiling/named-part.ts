import { holds, type Ring, twiceArea } from './area-overlay.ts';

/**
 * The renderer writes a name on each part of a feature. Answers the part that the name stands on, and
 * the others, which go without.
 */
export function splitNamedPart(
  shape: 2 | 3,
  parts: readonly Ring[],
  at: readonly [x: number, y: number],
): { named: readonly Ring[]; others: readonly Ring[] } {
  const groups = shape === 3 ? polygonsOf(parts) : parts.map((line) => [line]);
  const distance = (line: Ring) => Math.hypot(line[0]! - at[0], line[1]! - at[1]);
  const named =
    shape === 3
      ? (groups.find(([rim]) => rim && holds(rim, at)) ?? groups[0])
      : groups.reduce((a, b) => (distance(b[0]!) < distance(a[0]!) ? b : a));
  return { named: named ?? [], others: groups.filter((group) => group !== named).flat() };
}

/** Each rim with its holes, which run the other way. */
function polygonsOf(rings: readonly Ring[]): Ring[][] {
  const polygons: Ring[][] = [];
  const way = Math.sign(twiceArea(rings[0] ?? []));
  for (const ring of rings) {
    if (Math.sign(twiceArea(ring)) === way) polygons.push([ring]);
    else polygons.at(-1)?.push(ring);
  }
  return polygons;
}

/** Whether points lie inside outlines, on any flat ground: degrees, metres or pixels. */

type PlanePoint = readonly number[];

/** Whether the edge from a to b is crossed on the way from (x, y) towards growing x. */
export const crossesEdge = (
  x: number,
  y: number,
  ax: number,
  ay: number,
  bx: number,
  by: number,
): boolean => by > y !== ay > y && x < ((ax - bx) * (y - by)) / (ay - by) + bx;

/** Whether closed rings hold a point; a point in a hole is outside. */
export function ringsHold(
  rings: readonly (readonly PlanePoint[])[],
  x: number,
  y: number,
): boolean {
  let inside = false;
  for (const ring of rings) {
    for (let i = 1; i < ring.length; i++) {
      const [ax = 0, ay = 0] = ring[i - 1]!;
      const [bx = 0, by = 0] = ring[i]!;
      if (crossesEdge(x, y, ax, ay, bx, by)) inside = !inside;
    }
  }
  return inside;
}

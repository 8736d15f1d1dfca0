/** West, south, east, north in degrees. */
export type Box = readonly [west: number, south: number, east: number, north: number];

type Nested = readonly (number | Nested)[];

export function boxOf(coordinates: Nested): Box {
  const box: [number, number, number, number] = [180, 90, -180, -90];
  widen(box, coordinates);
  return box;
}

/** Apart, since every cut of every shape begins with its box. */
function widen(box: [number, number, number, number], part: Nested): void {
  const [lon, lat] = part;
  if (typeof lon === 'number' && typeof lat === 'number') {
    if (lon < box[0]) box[0] = lon;
    if (lat < box[1]) box[1] = lat;
    if (lon > box[2]) box[2] = lon;
    if (lat > box[3]) box[3] = lat;
    return;
  }
  for (const inner of part as readonly Nested[]) widen(box, inner);
}

/** Boxes that only touch don't overlap, but a point lies in the box around it. */
export function overlap(a: Box, b: Box): boolean {
  return a[0] <= b[2] && b[0] <= a[2] && a[1] <= b[3] && b[1] <= a[3];
}

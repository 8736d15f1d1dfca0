/** West, south, east, north in degrees. */
export type Box = readonly [west: number, south: number, east: number, north: number];

type Nested = readonly (number | Nested)[];

export function boxOf(coordinates: Nested): Box {
  let [west, south, east, north] = [180, 90, -180, -90];
  const visit = (part: Nested) => {
    const [lon, lat] = part;
    if (typeof lon === 'number' && typeof lat === 'number') {
      west = Math.min(west, lon);
      south = Math.min(south, lat);
      east = Math.max(east, lon);
      north = Math.max(north, lat);
    } else {
      for (const inner of part as readonly Nested[]) visit(inner);
    }
  };
  visit(coordinates);
  return [west, south, east, north];
}

/** Boxes that only touch don't overlap, but a point lies in the box around it. */
export function overlap(a: Box, b: Box): boolean {
  return a[0] <= b[2] && b[0] <= a[2] && a[1] <= b[3] && b[1] <= a[3];
}

/** Metres east and north of the harbour's centre, to and from longitude and latitude. */

export type Point = readonly [number, number];

const CENTRE = { lon: -71.05, lat: 42.36 } as const;

const METRES_PER_DEGREE_LAT = 111_132;
const METRES_PER_DEGREE_LON = 111_320 * Math.cos((CENTRE.lat * Math.PI) / 180);

export const toX = (lon: number): number => (lon - CENTRE.lon) * METRES_PER_DEGREE_LON;
export const toY = (lat: number): number => (lat - CENTRE.lat) * METRES_PER_DEGREE_LAT;
export const toLon = (x: number): number => CENTRE.lon + x / METRES_PER_DEGREE_LON;
export const toLat = (y: number): number => CENTRE.lat + y / METRES_PER_DEGREE_LAT;

/** Degrees true from one point to another, both in metres. */
export function bearing(from: Point, to: Point): number {
  const degrees = (Math.atan2(to[0] - from[0], to[1] - from[1]) * 180) / Math.PI;
  return (degrees + 360) % 360;
}

/** The point reached from `from` after `metres` on a true bearing. */
export function ahead(from: Point, degreesTrue: number, metres: number): Point {
  const angle = (degreesTrue * Math.PI) / 180;
  return [from[0] + Math.sin(angle) * metres, from[1] + Math.cos(angle) * metres];
}

export function distance(a: Point, b: Point): number {
  return Math.hypot(a[0] - b[0], a[1] - b[1]);
}

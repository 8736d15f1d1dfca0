/** Distances and directions on a sphere. Degrees everywhere, directions from true north. */

export interface Position {
  latitude: number;
  longitude: number;
}

/** A place as marks, links and files name it. */
export interface LatLon {
  lat: number;
  lon: number;
}

export const positionOf = ({ lat, lon }: LatLon): Position => ({ latitude: lat, longitude: lon });

export interface DistanceAndBearing {
  distanceMeters: number;
  /** From 0 up to, but not including, 360. */
  initialBearingDegreesTrue: number;
}

export const EARTH_RADIUS_M = 6_371_008.8;
/** Passages, the horizon and the reach of soundings are measured on this sphere, so that kept figures stay comparable. */
export const ROUNDED_EARTH_RADIUS_M = 6_371_000;
export const METRES_PER_NM = 1852;
export const FEET_PER_METRE = 3.280839895;
export const KNOTS_PER_MPS = 3600 / METRES_PER_NM;

export const toRadians = (degrees: number): number => (degrees * Math.PI) / 180;
export const toDegrees = (radians: number): number => (radians * 180) / Math.PI;

/** Into 0 up to, but not including, 360. */
export function normalizeDegrees(degrees: number): number {
  const turned = ((degrees % 360) + 360) % 360;
  // Adding a whole turn to the smallest negative angles rounds up to it.
  return turned === 360 ? 0 : turned;
}

/** Into -180 up to, but not including, 180. */
export const normalizeLongitude = (degrees: number): number =>
  normalizeDegrees(degrees + 180) - 180;

/** The same meridian, past 180° where it is nearer to another one there. */
export const longitudeNear = (degrees: number, other: number): number =>
  degrees + 360 * Math.round((other - degrees) / 360);

/** The haversine distance; a radius of its own serves figures that were made on another sphere. */
export function haversineMetres(from: Position, to: Position, radiusM = EARTH_RADIUS_M): number {
  const halfLatitude = Math.sin(toRadians(to.latitude - from.latitude) / 2);
  const halfLongitude = Math.sin(toRadians(to.longitude - from.longitude) / 2);
  const cosines = Math.cos(toRadians(from.latitude)) * Math.cos(toRadians(to.latitude));
  const h = halfLatitude ** 2 + cosines * halfLongitude ** 2;
  return 2 * radiusM * Math.asin(Math.min(1, Math.sqrt(h)));
}

export function initialBearing(from: Position, to: Position): number {
  const [lat1, lat2] = [toRadians(from.latitude), toRadians(to.latitude)];
  const turn = toRadians(to.longitude - from.longitude);
  const east = Math.sin(turn) * Math.cos(lat2);
  const north = Math.cos(lat1) * Math.sin(lat2) - Math.sin(lat1) * Math.cos(lat2) * Math.cos(turn);
  return normalizeDegrees(toDegrees(Math.atan2(east, north)));
}

export const distanceAndBearing = (
  latitude1: number,
  longitude1: number,
  latitude2: number,
  longitude2: number,
): DistanceAndBearing => {
  const from = { latitude: latitude1, longitude: longitude1 };
  const to = { latitude: latitude2, longitude: longitude2 };
  return {
    distanceMeters: haversineMetres(from, to),
    initialBearingDegreesTrue: initialBearing(from, to),
  };
};

/** Where a great circle leads; the longitude is that of the start plus the turn, from -180 to 180. */
export function destinationPoint(
  start: Position,
  bearingDegreesTrue: number,
  distanceMeters: number,
): Position {
  const angle = distanceMeters / EARTH_RADIUS_M;
  const bearing = toRadians(bearingDegreesTrue);
  const lat1 = toRadians(start.latitude);
  const sine =
    Math.sin(lat1) * Math.cos(angle) + Math.cos(lat1) * Math.sin(angle) * Math.cos(bearing);
  const lat2 = Math.asin(Math.max(-1, Math.min(1, sine)));
  const turn = Math.atan2(
    Math.sin(bearing) * Math.sin(angle) * Math.cos(lat1),
    Math.cos(angle) - Math.sin(lat1) * Math.sin(lat2),
  );
  return {
    latitude: toDegrees(lat2),
    longitude: normalizeLongitude(start.longitude + toDegrees(turn)),
  };
}

/** The points that part a great circle into equal segments, both ends among them, unchanged. */
export function sampleGreatCircle(from: Position, to: Position, segments: number): Position[] {
  const angle = haversineMetres(from, to, 1);
  const bearing = initialBearing(from, to);
  const between = Array.from({ length: Math.max(0, segments - 1) }, (_, index) =>
    destinationPoint(from, bearing, ((angle * (index + 1)) / segments) * EARTH_RADIUS_M),
  );
  return [from, ...between, to];
}

/** Lets longitudes run on past 180°, so that a line across the date line stays one line. */
export function unwrapLongitudes<Point extends Position>(points: readonly Point[]): Point[] {
  let previous: number | null = null;
  return points.map((point) => {
    const longitude = longitudeNear(point.longitude, previous ?? point.longitude);
    previous = longitude;
    return { ...point, longitude };
  });
}

const METRES_PER_DEGREE = toRadians(1) * EARTH_RADIUS_M;

/** Metres to the east and north of an origin, on a plane that serves for some miles around it. */
export function planeAround(
  origin: Position,
): (position: Position) => { east: number; north: number } {
  const metresPerLongitude = METRES_PER_DEGREE * Math.cos(toRadians(origin.latitude));
  return ({ latitude, longitude }) => ({
    east: normalizeLongitude(longitude - origin.longitude) * metresPerLongitude,
    north: (latitude - origin.latitude) * METRES_PER_DEGREE,
  });
}

/**
 * How far a point lies from the great circle through two others, in metres: above 0 to its right, below
 * 0 to its left. Null when the two are one.
 */
export function crossTrackMetres(from: Position, to: Position, point: Position): number | null {
  if (!(haversineMetres(from, to) > 0)) return null;
  const turn = toRadians(initialBearing(from, point) - initialBearing(from, to));
  const sine = Math.sin(haversineMetres(from, point, 1)) * Math.sin(turn);
  const metres = Math.asin(Math.max(-1, Math.min(1, sine))) * EARTH_RADIUS_M;
  return Number.isFinite(metres) ? metres : null;
}

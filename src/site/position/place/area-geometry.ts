import { normalizeDegrees, type Position, planeAround, toDegrees } from '../../../lib/geodesy.ts';
import { crossesEdge } from '../../../lib/plane-shapes.ts';

/** In metres to the east and north of the boat. */
interface PlanePoint {
  east: number;
  north: number;
}

/** An outline; the last point is joined to the first. */
export type Ring = readonly PlanePoint[];

/** The outlines of a charted area, as the boat sees them. */
export function polygonRings(boat: Position, geometry: GeoJSON.Geometry): Ring[] {
  const place = planeAround(boat);
  const rings =
    geometry.type === 'Polygon'
      ? geometry.coordinates
      : geometry.type === 'MultiPolygon'
        ? geometry.coordinates.flat()
        : [];
  return rings.map((ring) =>
    ring.flatMap(([longitude, latitude]) =>
      longitude === undefined || latitude === undefined ? [] : [place({ latitude, longitude })],
    ),
  );
}

/** Holes count: the boat is inside when a line to the east crosses an odd number of edges. */
export const insideRings = (rings: readonly Ring[]): boolean =>
  rings
    .flatMap(edgesOf)
    .filter(([from, to]) => crossesEdge(0, 0, from.east, from.north, to.east, to.north)).length %
    2 ===
  1;

export const largestRingArea = (rings: readonly Ring[]): number =>
  Math.max(
    0,
    ...rings.map((ring) =>
      Math.abs(
        edgesOf(ring).reduce(
          (sum, [from, to]) => sum + (from.east * to.north - to.east * from.north) / 2,
          0,
        ),
      ),
    ),
  );

/** Closer than this, an edge lies in no direction. */
const AT_EDGE_M = 1;

/** How far off the nearest edge is, and where; null without one. */
export function nearestRingEdge(
  rings: readonly Ring[],
): { distanceM: number; bearingDeg: number | null } | null {
  let nearest: { distanceM: number; bearingDeg: number | null } | null = null;
  for (const [from, to] of rings.flatMap(edgesOf)) {
    const { east, north } = nearestOnEdge(from, to);
    const distanceM = Math.hypot(east, north);
    if (nearest && nearest.distanceM <= distanceM) continue;
    const bearing = normalizeDegrees(toDegrees(Math.atan2(east, north)));
    nearest = { distanceM, bearingDeg: distanceM < AT_EDGE_M ? null : bearing };
  }
  return nearest;
}

const edgesOf = (ring: Ring): [PlanePoint, PlanePoint][] =>
  ring.map((point, index) => [point, ring[(index + 1) % ring.length]!]);

function nearestOnEdge(from: PlanePoint, to: PlanePoint): PlanePoint {
  const [east, north] = [to.east - from.east, to.north - from.north];
  const length = east ** 2 + north ** 2;
  const along = length === 0 ? 0 : -(from.east * east + from.north * north) / length;
  const part = Math.min(1, Math.max(0, along));
  return { east: from.east + east * part, north: from.north + north * part };
}

import { asRecord, isFiniteNumber, isRecord, membersOf } from '../../../src/lib/unknown-values.ts';
import { courseName } from '../../../src/site/navigation/published-course.ts';
import { type CourseRoute, MOST_POINTS } from '../../../src/site/navigation/pushed-route.ts';

/** A route as phones send and read it: a line of GeoJSON with a name for each point. */

export const routeResource = ({ name, points }: CourseRoute) => ({
  name,
  feature: {
    type: 'Feature',
    geometry: {
      type: 'LineString',
      coordinates: points.map(({ longitude, latitude }) => [longitude, latitude]),
    },
    properties: { coordinatesMeta: points.map((point) => ({ name: point.name })) },
  },
});

export function asPushedRoute(body: unknown): CourseRoute | null {
  const { feature, name = '' } = membersOf(body);
  const { type, geometry, properties } = membersOf(feature);
  const { type: shape, coordinates } = membersOf(geometry);
  const { coordinatesMeta = [] } = membersOf(properties);
  if (type !== 'Feature' || shape !== 'LineString' || typeof name !== 'string') return null;
  if (!Array.isArray(coordinates) || !Array.isArray(coordinatesMeta)) return null;
  if (coordinates.length < 1 || coordinates.length > MOST_POINTS) return null;
  const points = coordinates.map((coordinate, at) => asPoint(coordinate, coordinatesMeta[at], at));
  return points.every((point) => point !== null) ? { name: courseName(name), points } : null;
}

function asPoint(coordinate: unknown, meta: unknown, at: number) {
  if (!Array.isArray(coordinate) || (meta !== undefined && !isRecord(meta))) return null;
  const [longitude, latitude] = coordinate as unknown[];
  const { name = `WP${at + 1}` } = asRecord(meta) ?? {};
  const isPoint =
    isFiniteNumber(longitude) &&
    isFiniteNumber(latitude) &&
    Math.abs(longitude) <= 180 &&
    Math.abs(latitude) <= 90;
  return isPoint && typeof name === 'string'
    ? { name: courseName(name), latitude, longitude }
    : null;
}

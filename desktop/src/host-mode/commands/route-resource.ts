import * as v from 'valibot';
import { place, readerOf, record } from '../../../../src/lib/schema.ts';
import { membersOf } from '../../../../src/lib/unknown-values.ts';
import { courseName } from '../../../../src/site/navigation/published-course.ts';
import { type CourseRoute, MOST_POINTS } from '../../../../src/site/navigation/pushed-route.ts';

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

const ROUTE_RESOURCE = record({
  name: v.optional(v.string(), ''),
  feature: record({
    type: v.literal('Feature'),
    geometry: record({
      type: v.literal('LineString'),
      coordinates: v.pipe(
        v.array(v.tuple([place.longitude, place.latitude])),
        v.minLength(1),
        v.maxLength(MOST_POINTS),
      ),
    }),
    properties: v.optional(v.unknown()),
  }),
});

const readResource = readerOf(ROUTE_RESOURCE);
const readNames = readerOf(v.array(v.optional(record({ name: v.optional(v.string()) }))));

export function asPushedRoute(body: unknown): CourseRoute | null {
  const { name = '', feature } = readResource(body) ?? {};
  if (!feature) return null;
  const { coordinates } = feature.geometry;
  const { coordinatesMeta = [] } = membersOf(feature.properties);
  // A phone may describe more points than it sends.
  const described = Array.isArray(coordinatesMeta) && coordinatesMeta.slice(0, coordinates.length);
  const names = readNames(described);
  if (!names) return null;
  const points = coordinates.map(([longitude, latitude], at) => ({
    name: courseName(names[at]?.name ?? `WP${at + 1}`),
    latitude,
    longitude,
  }));
  return { name: courseName(name), points };
}

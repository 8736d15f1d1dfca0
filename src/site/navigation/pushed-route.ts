import * as v from 'valibot';
import { isValidPosition } from '../../instruments/position-fix/live-bearing.ts';
import { count, finite, readerOf, record } from '../../lib/schema.ts';
import type { NamedPlace, NavigationLeg } from './leg.ts';

export const LONGEST_NAME = 64;
export const MOST_POINTS = 100;

export const courseNameText = v.pipe(v.string(), v.maxLength(LONGEST_NAME));

export const coursePlace = v.pipe(
  record({ name: courseNameText, latitude: finite, longitude: finite }),
  v.check((at) => isValidPosition(at)),
);

export const courseRoute = record({
  name: courseNameText,
  points: v.pipe(v.array(coursePlace), v.nonEmpty(), v.maxLength(MOST_POINTS)),
});

/** A route as it travels between the chart and paired devices. */
export type CourseRoute = v.InferOutput<typeof courseRoute>;

export const pushedId = v.pipe(v.string(), v.regex(/^r\d{1,9}$/));

/** Refuses anything that isn't such a route from its first to its last point. */
export const pushedFollow = v.pipe(
  record({
    pushedId,
    route: courseRoute,
    reverse: v.boolean(),
    pointIndex: count,
  }),
  v.check(({ route, pointIndex }) => pointIndex < route.points.length),
  v.transform(({ pointIndex, ...pushed }) => ({ ...pushed, index: pointIndex })),
);

/**
 * A route that a paired device sent, and how far it has come: `index` is the place of the next point,
 * counted in the order of travel.
 */
export type PushedRoute = v.InferOutput<typeof pushedFollow>;

export const parsePushedFollow = readerOf(pushedFollow);

export const pushedPointsInOrder = ({ route, reverse }: PushedRoute): readonly NamedPlace[] =>
  reverse ? route.points.toReversed() : route.points;

/** Whether the boat goes to the point that the pushed route has come to. */
export function isPushedLeg(
  leg: NavigationLeg | null,
  pushed: PushedRoute | null,
): pushed is PushedRoute {
  const point = pushed && pushedPointsInOrder(pushed)[pushed.index];
  return (
    point != null &&
    leg?.markId === null &&
    leg.name === point.name &&
    leg.latitude === point.latitude &&
    leg.longitude === point.longitude
  );
}

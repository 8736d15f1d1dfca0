/*
 * Defines the course message for paired devices and builds it from the current leg. The builder
 * tries the pushed route first, then the route followed on this device, and falls back to a lone
 * target. Either route counts only while the leg still leads to its current point.
 */
import * as v from 'valibot';
import { count, finite, place, record } from '../../lib/schema.ts';
import { legKey, type NamedPlace, type NavigationLeg } from './leg.ts';
import {
  courseNameText,
  coursePlace,
  courseRoute,
  isPushedLeg,
  LONGEST_NAME,
  MOST_POINTS,
  type PushedRoute,
  pushedId,
} from './pushed-route.ts';
import type { RoutePlan } from './route-plan.ts';

const LONGEST_KEY = 256;

const previousPoint = v.union([
  record({ kind: v.literal('fix'), ...place }),
  record({ kind: v.literal('mark'), name: courseNameText, ...place }),
]);
type PreviousPoint = v.InferOutput<typeof previousPoint>;

/**
 * Shared by both kinds that have a target; each adds its own route fields.
 */
const leg = {
  v: v.literal(1),
  key: v.pipe(v.string(), v.nonEmpty(), v.maxLength(LONGEST_KEY)),
  legStartedAt: v.pipe(finite, v.gtValue(0)),
  next: coursePlace,
  previous: v.nullable(previousPoint),
};

/** What paired devices are told of the boat's course. The same key is the same course. */
export const publishedCourse = v.union([
  record({ v: v.literal(1), kind: v.literal('none') }),
  record({
    ...leg,
    kind: v.literal('goto'),
    route: v.null(),
    pointIndex: v.null(),
    reverse: v.optional(v.literal(false), false),
    pushedId: v.optional(v.null(), null),
  }),
  v.pipe(
    record({
      ...leg,
      kind: v.literal('route'),
      route: courseRoute,
      pointIndex: count,
      reverse: v.optional(v.boolean(), false),
      pushedId: v.optional(v.nullable(pushedId), null),
    }),
    v.check(({ route, pointIndex }) => pointIndex < route.points.length),
  ),
]);
export type PublishedCourse = v.InferOutput<typeof publishedCourse>;

export function buildPublishedCourse(
  leg: NavigationLeg | null,
  pushed: PushedRoute | null,
  followed: { plan: RoutePlan; legIndex: number } | null,
): PublishedCourse {
  if (!leg) return { v: 1, kind: 'none' };
  const { startedAt: legStartedAt } = leg;
  const ends = { next: coursePoint(leg), previous: publishedPrevious(leg) };
  if (isPushedLeg(leg, pushed)) {
    // The index counts in the order of travel, while the points go out as they came. With points
    // A, B, C and reverse true, index 0 means C, so a reader needs reverse to find the target.
    const { pushedId, route, reverse, index: pointIndex } = pushed;
    const key = `pushed:${pushedId}`;
    return {
      v: 1,
      kind: 'route',
      key,
      legStartedAt,
      route,
      pointIndex,
      reverse,
      pushedId,
      ...ends,
    };
  }
  // The const assertion keeps false and null as literal types, which the goto variant demands.
  const none = { reverse: false, pushedId: null } as const;
  const { plan, legIndex = 0 } = followed ?? {};
  // Only the first 100 marks are sent, so a leg at index 100 would point past the end; it goes out
  // as a lone target instead.
  if (plan && legIndex < MOST_POINTS && leg.markId && plan.marks[legIndex]?.id === leg.markId) {
    const points = plan.marks.slice(0, MOST_POINTS).map(coursePoint);
    const route = { name: courseName(plan.name), points };
    // The key names the route and not the leg, so it stays the same from mark to mark.
    const key = `route:${plan.routeId}`;
    return {
      v: 1,
      kind: 'route',
      key,
      legStartedAt,
      route,
      pointIndex: legIndex,
      ...none,
      ...ends,
    };
  }
  const alone = { route: null, pointIndex: null, ...none };
  return { v: 1, kind: 'goto', key: legKey(leg), legStartedAt, ...alone, ...ends };
}

const coursePoint = ({ name, latitude, longitude }: NamedPlace): NamedPlace => ({
  name: courseName(name),
  latitude,
  longitude,
});

function publishedPrevious({
  origin,
  originKind,
  originName,
}: NavigationLeg): PreviousPoint | null {
  // A leg begun without a live fix has no origin until one arrives.
  if (!origin) return null;
  const { latitude, longitude } = origin;
  return originKind === 'fix'
    ? { kind: 'fix', latitude, longitude }
    : { kind: 'mark', name: courseName(originName ?? ''), latitude, longitude };
}

/** Shortens a name to what devices accept, without cutting a character in two. */
export function courseName(name: string): string {
  if (name.length <= LONGEST_NAME) return name;
  // Length counts UTF-16 units: 63 letters and an emoji make 65, the cut at 64 ends in half the
  // emoji, and that half is dropped to leave 63.
  const cut = name.slice(0, LONGEST_NAME);
  return /[\uD800-\uDBFF]$/.test(cut) ? cut.slice(0, -1) : cut;
}

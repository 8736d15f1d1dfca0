import type { Position } from '../../lib/geodesy.ts';
import { boundsOfTrack } from '../logbook/track-drawing.ts';
import type { WaypointRecord } from '../marks/waypoint-model.ts';
import { markLookup, planRoute, type RoutePlan, routeLength } from '../navigation/route-plan.ts';
import type { RouteRecord } from './route-model.ts';

/** A route with what its marks make of it. */
export interface ResolvedRoute {
  route: RouteRecord;
  /** Its marks, apart from those just deleted here: the account may not know of that yet. */
  entries: readonly string[];
  plan: RoutePlan;
  lengthM: number;
}

export function planRoutes(
  routes: readonly RouteRecord[],
  {
    records: marks,
    deletedIds,
  }: { records: readonly WaypointRecord[]; deletedIds: ReadonlySet<string> },
): ResolvedRoute[] {
  const lookup = markLookup(marks);
  return routes.map((route) => {
    const plan = planRoute(route, lookup);
    const entries = route.waypointIds.filter((id) => !deletedIds.has(id));
    return { route, entries, plan, lengthM: routeLength(plan) };
  });
}

/** The place among all entries of a leg, which counts only the marks that are on this device. */
export function entryOfLeg({ route, plan }: ResolvedRoute, leg: number): number {
  const missing = new Set(plan.unresolved.map(({ index }) => index));
  const present = route.waypointIds.flatMap((_, index) => (missing.has(index) ? [] : index));
  return present[leg] ?? -1;
}

const LEAST_SPAN_DEGREES = 0.04;

/** The box that the chart is fitted to; a single place still gets some room. */
export function marksBounds(marks: readonly Position[]): [number, number, number, number] | null {
  const bounds = boundsOfTrack(marks);
  if (!bounds) return null;
  const [west, south, east, north] = bounds;
  const across = west === east ? LEAST_SPAN_DEGREES / 2 : 0;
  const up = south === north ? LEAST_SPAN_DEGREES / 2 : 0;
  return [west - across, south - up, east + across, north + up];
}

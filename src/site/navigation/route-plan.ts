import { haversineMetres, initialBearing } from '../../lib/geodesy.ts';
import type { NamedPlace, SavedMark } from './leg.ts';

/** A route as its record has it. */
export interface SavedRoute {
  id: string;
  name: string;
  waypointIds: readonly string[];
}

export interface PlanMark extends NamedPlace {
  id: string;
}

/** A route over the marks that are on this device. */
export interface RoutePlan {
  routeId: string;
  name: string;
  marks: PlanMark[];
  /** The marks that are not, by their place in the route. */
  unresolved: { index: number; waypointId: string }[];
  /** From each mark to the next. */
  hopMeters: number[];
}

export function markLookup(marks: readonly SavedMark[]): (id: string) => PlanMark | undefined {
  const known = new Map(
    marks.map(({ id, name, lat, lon }) => [id, { id, name, latitude: lat, longitude: lon }]),
  );
  return (id) => known.get(id);
}

export function planRoute(
  { id, name, waypointIds }: SavedRoute,
  lookup: (id: string) => PlanMark | undefined,
): RoutePlan {
  const marks = waypointIds.flatMap((waypointId) => lookup(waypointId) ?? []);
  const unresolved = waypointIds.flatMap((waypointId, index) =>
    lookup(waypointId) ? [] : [{ index, waypointId }],
  );
  const hopMeters = marks.slice(1).map((mark, index) => haversineMetres(marks[index]!, mark) || 0);
  return { routeId: id, name, marks, unresolved, hopMeters };
}

export const routeLength = ({ hopMeters }: RoutePlan): number =>
  hopMeters.reduce((sum, metres) => sum + metres, 0);

/** A leg of a plan; the first one has nothing before it. */
export interface RouteLeg {
  index: number;
  from: PlanMark | null;
  to: PlanMark;
  distanceMeters: number | null;
  bearingDegreesTrue: number | null;
}

export function routeLeg({ marks }: RoutePlan, index: number): RouteLeg | null {
  const [from = null, to] = [marks[index - 1], marks[index]];
  if (!to) return null;
  return {
    index,
    from,
    to,
    distanceMeters: from && finite(haversineMetres(from, to)),
    bearingDegreesTrue: from && finite(initialBearing(from, to)),
  };
}

const finite = (value: number): number | null => (Number.isFinite(value) ? value : null);

import { createLocalWaypoints } from '../../marks/waypoint-actions.ts';
import { normaliseName } from '../../records/name-rules.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import { mintRowId } from '../../storage/uuid.ts';
import { createLocalRoute } from '../route-actions.ts';
import type { GpxNote, GpxPoint, GpxReading, GpxRefusedPoint, GpxRefusedRoute } from './parse.ts';

/** A file's points become marks of the user's own, since a route is a list of marks. */

export interface PlannedMark {
  /** Links routes to marks within the plan, and goes nowhere else. */
  id: string;
  name: string;
  lat: number;
  lon: number;
  note: string | null;
  /** The file gave it no name, so the application made one. */
  namedForYou: boolean;
}

export interface PlannedRoute {
  name: string;
  markIds: string[];
}

export interface ImportPlan {
  marks: PlannedMark[];
  routes: PlannedRoute[];
  refusedRoutes: GpxRefusedRoute[];
  refusedMarks: GpxRefusedPoint[];
  notes: GpxNote[];
  marksAddedForRoutes: number;
  marksReused: number;
  creator: string | null;
}

export interface ImportOutcome {
  marksWritten: number;
  routesWritten: number;
  /** One text for each mark or route that was not saved. */
  failures: string[];
}

export function planImport(reading: GpxReading, mintId: () => string = mintRowId): ImportPlan {
  const marks = new MarkPlan(mintId);
  for (const [index, point] of reading.waypoints.entries()) {
    marks.add(point, `Imported mark ${index + 1}`);
  }
  let marksAddedForRoutes = 0;
  let marksReused = 0;
  const routes = reading.routes.map((route, index): PlannedRoute => {
    const name = normaliseName(route.name ?? '') || `Imported route ${index + 1}`;
    const markIds = route.points.map((point, place) => {
      const known = marks.findReusable(point);
      if (known) marksReused += 1;
      else marksAddedForRoutes += 1;
      return (known ?? marks.add(point, `${name} ${place + 1}`)).id;
    });
    return { name, markIds };
  });
  return {
    marks: marks.all,
    routes,
    refusedRoutes: reading.rejectedRoutes,
    refusedMarks: reading.rejectedWaypoints,
    notes: reading.notes,
    marksAddedForRoutes,
    marksReused,
    creator: reading.creator,
  };
}

class MarkPlan {
  readonly all: PlannedMark[] = [];
  readonly #byPlace = new Map<string, PlannedMark[]>();
  readonly #mintId: () => string;

  constructor(mintId: () => string) {
    this.#mintId = mintId;
  }

  add(point: GpxPoint, fallbackName: string): PlannedMark {
    const given = normaliseName(point.name ?? '');
    const mark: PlannedMark = {
      id: this.#mintId(),
      name: given || normaliseName(fallbackName) || 'Imported mark',
      lat: point.lat,
      lon: point.lon,
      note: point.note?.trim() || null,
      namedForYou: given === '',
    };
    this.all.push(mark);
    const key = placeKey(point);
    this.#byPlace.set(key, [...(this.#byPlace.get(key) ?? []), mark]);
    return mark;
  }

  /** A mark at the same place under the same name; a point without a name takes the first there. */
  findReusable(point: GpxPoint): PlannedMark | undefined {
    const there = this.#byPlace.get(placeKey(point)) ?? [];
    const name = normaliseName(point.name ?? '');
    return name === '' ? there[0] : there.find((mark) => mark.name === name);
  }
}

const placeKey = ({ lat, lon }: Pick<GpxPoint, 'lat' | 'lon'>): string =>
  `${Math.round(lat * 1e6)}:${Math.round(lon * 1e6)}`;

/** Writes every mark before any route; a route is made only when all its marks were saved. */
export async function commitImport(
  platform: HostPlatform,
  userId: string,
  plan: ImportPlan,
  now = Date.now(),
): Promise<ImportOutcome> {
  const saved = new Map<string, string>();
  const failures: string[] = [];
  const answers = await createLocalWaypoints(platform, userId, plan.marks, now);
  for (const [index, { id, name }] of plan.marks.entries()) {
    const answer = answers[index];
    if (answer?.ok) saved.set(id, answer.record.id);
    else if (answer) failures.push(`${name}: ${answer.rejection.kind}`);
  }
  let routesWritten = 0;
  for (const { name, markIds } of plan.routes) {
    const waypointIds = markIds.flatMap((id) => saved.get(id) ?? []);
    const missing = markIds.length - waypointIds.length;
    if (missing > 0) {
      failures.push(`${name}: ${missing} of its marks did not save`);
      continue;
    }
    const answer = await createLocalRoute(platform, userId, { name, waypointIds }, now);
    if (answer.ok) routesWritten += 1;
    else failures.push(`${name}: ${answer.rejection.kind}`);
  }
  return { marksWritten: saved.size, routesWritten, failures };
}

import { haversineMetres, positionOf } from '../../../lib/geodesy.ts';
import { createLocalWaypoints } from '../../marks/waypoint-actions.ts';
import type { WaypointRecord } from '../../marks/waypoint-model.ts';
import { normaliseName } from '../../records/name-rules.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import { mintRowId } from '../../storage/uuid.ts';
import { createLocalRoute } from '../route-actions.ts';
import type { RouteRecord } from '../route-model.ts';
import type { GpxNote, GpxPoint, GpxReading, GpxRefusedPoint, GpxRefusedRoute } from './parse.ts';
import { placeInFile } from './write.ts';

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
  /** The user's own mark that says the same already. */
  savedId?: string;
}

export interface PlannedRoute {
  name: string;
  markIds: string[];
  /** The user's own route over the same marks. */
  savedId?: string;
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
  /** The file's marks and routes as they are on this device now, whether or not they were new. */
  markIds: string[];
  routeIds: string[];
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

type Place = Pick<WaypointRecord, 'lat' | 'lon'>;

/** Blanks may have changed on the way through a file. */
const sameText = (text: string | null): string => (text ?? '').replace(/[\p{Cc}\s]+/gu, ' ').trim();

/** A note that repeats the name says nothing more; marks that were imported earlier may have one. */
const markKey = (mark: Place & { name: string; note: string | null }): string => {
  const [name, note] = [sameText(mark.name), sameText(mark.note)];
  return JSON.stringify([placeInFile(mark), name, note === name ? '' : note]);
};

const routeKey = (name: string, marks: readonly (Place & { name: string })[]): string =>
  JSON.stringify([
    sameText(name),
    ...marks.map((mark) => [placeInFile(mark), sameText(mark.name)]),
  ]);

/** Plotters keep whole metres, or thousandths of a minute. */
const SAME_PLACE_M = 2;

/** A mark that comes back from a plotter, at the place that the user's own of that name has. */
function asPlacedHere(mark: PlannedMark, namesakes: readonly WaypointRecord[]): PlannedMark {
  const near = namesakes.filter(
    (own) => haversineMetres(positionOf(own), positionOf(mark)) < SAME_PLACE_M,
  );
  const own = near.find((one) => placeInFile(one) === placeInFile(mark)) ?? near[0];
  return own ? { ...mark, lat: own.lat, lon: own.lon } : mark;
}

/** Finds what the user has already, so that a file read twice doubles nothing. */
export function recogniseSaved(
  plan: ImportPlan,
  saved: { marks: readonly WaypointRecord[]; routes: readonly RouteRecord[] },
): ImportPlan {
  // A file without a note says nothing that the user's own mark doesn't.
  const ownMarks = new Map(
    [...saved.marks.map((mark) => ({ ...mark, note: null })), ...saved.marks].map((mark) => [
      markKey(mark),
      mark.id,
    ]),
  );
  const byId = new Map(saved.marks.map((mark) => [mark.id, mark]));
  const ownRoutes = new Map(
    saved.routes.flatMap(({ id, name, waypointIds }) => {
      const marks = waypointIds.flatMap((markId) => byId.get(markId) ?? []);
      return marks.length === waypointIds.length ? [[routeKey(name, marks), id]] : [];
    }),
  );
  const withSaved = <Item extends object>(item: Item, savedId: string | undefined): Item =>
    savedId === undefined ? item : { ...item, savedId };
  const byName = new Map<string, WaypointRecord[]>();
  for (const mark of saved.marks) {
    const name = sameText(mark.name);
    byName.set(name, [...(byName.get(name) ?? []), mark]);
  }
  const marks = plan.marks.map((mark) => {
    const placed = asPlacedHere(mark, byName.get(sameText(mark.name)) ?? []);
    return withSaved(placed, ownMarks.get(markKey(placed)));
  });
  const planned = new Map(marks.map((mark) => [mark.id, mark]));
  const addedForRoutes = marks.slice(marks.length - plan.marksAddedForRoutes);
  return {
    ...plan,
    marks,
    routes: plan.routes.map((route) => {
      const key = routeKey(
        route.name,
        route.markIds.flatMap((id) => planned.get(id) ?? []),
      );
      return withSaved(route, ownRoutes.get(key));
    }),
    marksAddedForRoutes: addedForRoutes.filter(isNew).length,
  };
}

export const isNew = ({ savedId }: { savedId?: string }): boolean => savedId === undefined;

/** Writes every mark before any route; a route is made only when all its marks were saved. */
export async function commitImport(
  platform: HostPlatform,
  userId: string,
  plan: ImportPlan,
  now = Date.now(),
): Promise<ImportOutcome> {
  const saved = new Map(
    plan.marks.flatMap(({ id, savedId }) => (savedId === undefined ? [] : [[id, savedId]])),
  );
  const failures: string[] = [];
  const newMarks = plan.marks.filter(isNew);
  const answers = await createLocalWaypoints(platform, userId, newMarks, now);
  let marksWritten = 0;
  for (const [index, { id, name }] of newMarks.entries()) {
    const answer = answers[index];
    if (answer?.ok) {
      saved.set(id, answer.record.id);
      marksWritten += 1;
    } else if (answer) failures.push(`${name}: ${answer.rejection.kind}`);
  }
  const routeIds: string[] = [];
  let routesWritten = 0;
  for (const { name, markIds, savedId } of plan.routes) {
    if (savedId !== undefined) {
      routeIds.push(savedId);
      continue;
    }
    const waypointIds = markIds.flatMap((id) => saved.get(id) ?? []);
    const missing = markIds.length - waypointIds.length;
    if (missing > 0) {
      failures.push(`${name}: ${missing} of its marks did not save`);
      continue;
    }
    const answer = await createLocalRoute(platform, userId, { name, waypointIds }, now);
    if (answer.ok) {
      routeIds.push(answer.record.id);
      routesWritten += 1;
    } else failures.push(`${name}: ${answer.rejection.kind}`);
  }
  return { marksWritten, routesWritten, markIds: [...saved.values()], routeIds, failures };
}

import { listLocalWaypoints } from '../marks/waypoint-actions.ts';
import { visibleWaypoints } from '../marks/waypoint-model.ts';
import { waypointStore } from '../marks/waypoint-store.ts';
import { inTurn } from '../storage/in-turn.ts';
import type { HostPlatform } from '../storage/platform.ts';
import {
  EXPORT_PRIVACY,
  failureText,
  IMPORTED_ROUTE_CAVEAT,
  importNotes,
  NOTHING_IN_FILE,
  savedBeforeText,
} from './gpx/gpx-words.ts';
import { parseGpx } from './gpx/parse.ts';
import { commitImport, planImport, recogniseSaved } from './gpx/transfer.ts';
import { GPX_MIME, gpxFilename, writeGpx } from './gpx/write.ts';
import { listLocalRoutes } from './route-actions.ts';
import { GPX_FILE_WORDS as WORDS } from './routes-words.ts';

/** What came of a file, line by line, and what of it is on this device now. */
export interface GpxImport {
  lines: readonly string[];
  markIds: readonly string[];
  routeIds: readonly string[];
}

/** Makes marks and routes of a file. */
export async function importGpx(
  platform: HostPlatform,
  userId: string,
  text: string,
): Promise<GpxImport> {
  const parsed = parseGpx(text);
  if (!parsed.ok) return { lines: [failureText(parsed.failure)], markIds: [], routeIds: [] };
  // Files that come together may hold the same: each has to see what the last one has made.
  const { plan, outcome } = await inTurn(`dudariva.gpx:${userId}`, async () => {
    const plan = recogniseSaved(planImport(parsed.reading), await listSaved(platform, userId));
    return { plan, outcome: await commitImport(platform, userId, plan) };
  });
  const { marksWritten, routesWritten, markIds, routeIds } = outcome;
  const { marks, routes, refusedMarks, refusedRoutes } = plan;
  const isEmpty = [marks, routes, refusedMarks, refusedRoutes].every(({ length }) => length === 0);
  const lines = [
    WORDS.imported(marksWritten, routesWritten),
    ...savedBeforeText(plan),
    ...(isEmpty ? [NOTHING_IN_FILE] : []),
    ...(routesWritten > 0 ? [IMPORTED_ROUTE_CAVEAT] : []),
    ...importNotes(plan, outcome),
  ];
  return { lines, markIds, routeIds };
}

export async function exportAllGpx(platform: HostPlatform, userId: string, title: string) {
  const waypoints = await listLocalWaypoints(platform, userId);
  const marks = new Map(waypoints.map((mark) => [mark.id, mark]));
  const routes = (await listLocalRoutes(platform, userId)).map(({ name, waypointIds }) => ({
    name,
    points: waypointIds.flatMap((id) => marks.get(id) ?? []),
  }));
  const text = writeGpx({ title, waypoints, routes });
  return { text, type: GPX_MIME, filename: gpxFilename(title) };
}

/** A route is never written without some of its marks. */
export async function exportGpx(
  platform: HostPlatform,
  userId: string,
  routeId: string,
): Promise<
  | { ok: true; text: string; type: string; filename: string; notice: string }
  | { ok: false; failure: string }
> {
  const saved = await listSaved(platform, userId);
  const route = saved.routes.find(({ id }) => id === routeId);
  if (!route) return { ok: false, failure: WORDS.routeGone };
  const marks = new Map(saved.marks.map((mark) => [mark.id, mark]));
  const points = route.waypointIds.flatMap((id) => marks.get(id) ?? []);
  const missing = route.waypointIds.length - points.length;
  if (missing > 0) return { ok: false, failure: WORDS.marksMissing(missing) };
  const { name } = route;
  return {
    ok: true,
    text: writeGpx({ title: name, routes: [{ name, points }] }),
    type: GPX_MIME,
    filename: gpxFilename(name),
    notice: EXPORT_PRIVACY,
  };
}

/** As the user sees them: a mark that was just deleted may still stand in its routes. */
async function listSaved(platform: HostPlatform, userId: string) {
  const marks = await waypointStore(platform).list(userId);
  const deleted = new Set(marks.flatMap(({ id, deletedAt }) => (deletedAt === null ? [] : id)));
  const routes = await listLocalRoutes(platform, userId);
  return {
    marks: visibleWaypoints(marks),
    routes: routes.map((route) => ({
      ...route,
      waypointIds: route.waypointIds.filter((id) => !deleted.has(id)),
    })),
  };
}

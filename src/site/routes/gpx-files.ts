import { listLocalWaypoints } from '../marks/waypoint-actions.ts';
import type { HostPlatform } from '../storage/platform.ts';
import {
  EXPORT_PRIVACY,
  failureText,
  IMPORTED_ROUTE_CAVEAT,
  importNotes,
  NOTHING_IN_FILE,
} from './gpx/gpx-words.ts';
import { parseGpx } from './gpx/parse.ts';
import { commitImport, planImport } from './gpx/transfer.ts';
import { gpxFilename, writeGpx } from './gpx/write.ts';
import { routeStore } from './route-store.ts';
import { GPX_FILE_WORDS as WORDS } from './routes-words.ts';

/** Makes marks and routes of a file; answers what came of it, line by line. */
export async function importGpx(
  platform: HostPlatform,
  userId: string,
  text: string,
): Promise<string[]> {
  const parsed = parseGpx(text);
  if (!parsed.ok) return [failureText(parsed.failure)];
  const plan = planImport(parsed.reading);
  const outcome = await commitImport(platform, userId, plan);
  const { marksWritten, routesWritten } = outcome;
  const { marks, routes, refusedMarks, refusedRoutes } = plan;
  const isEmpty = [marks, routes, refusedMarks, refusedRoutes].every(({ length }) => length === 0);
  return [
    WORDS.imported(marksWritten, routesWritten),
    ...(isEmpty ? [NOTHING_IN_FILE] : []),
    ...(routesWritten > 0 ? [IMPORTED_ROUTE_CAVEAT] : []),
    ...importNotes(plan, outcome),
  ];
}

/** A route is never written without some of its marks. */
export async function exportGpx(
  platform: HostPlatform,
  userId: string,
  routeId: string,
): Promise<
  { ok: true; text: string; filename: string; notice: string } | { ok: false; failure: string }
> {
  const route = await routeStore(platform).get(userId, routeId);
  if (!route || route.deletedAt !== null) return { ok: false, failure: WORDS.routeGone };
  const marks = new Map(
    (await listLocalWaypoints(platform, userId)).map((mark) => [mark.id, mark]),
  );
  const points = route.waypointIds.flatMap((id) => marks.get(id) ?? []);
  const missing = route.waypointIds.length - points.length;
  if (missing > 0) return { ok: false, failure: WORDS.marksMissing(missing) };
  const { name } = route;
  return {
    ok: true,
    text: writeGpx({ title: name, routes: [{ name, points }] }),
    filename: gpxFilename(name),
    notice: EXPORT_PRIVACY,
  };
}

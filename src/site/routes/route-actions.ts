/*
 * Creates, edits, copies, lists and deletes one user's routes in the device's record store. Edits
 * of a name or of marks go through `change`, which refuses deleted routes and stamps the result
 * with a writer; edits of marks reach it by way of `changeMarks`, which tells a new list from a
 * refusal. Deleting and pruning go to the store directly. What a user can get wrong comes back as
 * a refusal with a `kind`, not as an exception. Mark ids are compared in lower case, so what is
 * written here has to be lower-cased first.
 */
import type { NotFound } from '../records/account-records.ts';
import { type ActionResult, refused } from '../records/action-result.ts';
import { normaliseName } from '../records/name-rules.ts';
import {
  adjust,
  isUnsynced,
  newRecord,
  revise,
  tombstone,
  writerOf,
} from '../records/synced-record.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { mintRowId } from '../storage/uuid.ts';
import { ROUTE_MAX_MARKS } from './route-columns.ts';
import {
  appendMarkId,
  insertMarkId,
  isMarkIndex,
  moveMarkId,
  nextVariantName,
  type RouteRecord,
  removeMarkAt,
  visibleRoutes,
  withoutMarkId,
} from './route-model.ts';
import { routeStore } from './route-store.ts';

type EmptyName = { kind: 'empty-name' };
type Full = { kind: 'full'; max: typeof ROUTE_MAX_MARKS };
type NoSuchIndex = { kind: 'no-such-index' };
type Ids = readonly string[];

const FULL: Full = { kind: 'full', max: ROUTE_MAX_MARKS };

/**
 * Both checks come before an id is minted or anything is stored, so a refused route leaves no
 * trace. A route without marks is allowed.
 */
export async function createLocalRoute(
  platform: HostPlatform,
  userId: string,
  fields: { name: string; waypointIds?: Ids },
  now = Date.now(),
): Promise<ActionResult<RouteRecord, EmptyName | Full>> {
  const name = normaliseName(fields.name);
  if (name === '') return refused({ kind: 'empty-name' });
  // Later searches lower-case only the id they look for, so an id stored with capitals would not
  // be found by them.
  const waypointIds = (fields.waypointIds ?? []).map((id) => id.toLowerCase());
  if (waypointIds.length > ROUTE_MAX_MARKS) return refused(FULL);
  const synced = newRecord(mintRowId(), await writerOf(platform, now));
  const record: RouteRecord = { ...synced, name, waypointIds };
  await routeStore(platform).put(userId, record);
  return { ok: true, record };
}

export async function renameLocalRoute(
  platform: HostPlatform,
  userId: string,
  routeId: string,
  newName: string,
  now = Date.now(),
): Promise<ActionResult<RouteRecord, EmptyName | NotFound>> {
  const name = normaliseName(newName);
  if (name === '') return refused({ kind: 'empty-name' });
  return change(platform, userId, routeId, now, () => ({ ok: true, record: { name } }));
}

/**
 * `appendMarkId` answers null for a full route, which becomes the refusal here.
 */
export const appendMarkToRoute = (
  platform: HostPlatform,
  userId: string,
  routeId: string,
  markId: string,
  now = Date.now(),
) => changeMarks<Full>(platform, userId, routeId, now, (ids) => appendMarkId(ids, markId) ?? FULL);

/**
 * No index is refused: one below 0 lands at the front, one past the end at the end. Only a full
 * route turns the mark away.
 */
export const insertMarkInRoute = (
  platform: HostPlatform,
  userId: string,
  routeId: string,
  index: number,
  markId: string,
  now = Date.now(),
) =>
  changeMarks<Full>(
    platform,
    userId,
    routeId,
    now,
    (ids) => insertMarkId(ids, index, markId) ?? FULL,
  );

/**
 * The indexes are checked here because `moveMarkId` hands back the same list for a bad one, which
 * would pass for a successful change. `to` counts places after the mark was taken out: 0 to 2
 * turns "abcd" into "bcad".
 */
export const moveMarkInRoute = (
  platform: HostPlatform,
  userId: string,
  routeId: string,
  from: number,
  to: number,
  now = Date.now(),
) =>
  changeMarks<NoSuchIndex>(platform, userId, routeId, now, (ids) =>
    isMarkIndex(from, ids.length) && isMarkIndex(to, ids.length)
      ? moveMarkId(ids, from, to)
      : { kind: 'no-such-index' },
  );

export const removeMarkFromRoute = (
  platform: HostPlatform,
  userId: string,
  routeId: string,
  index: number,
  now = Date.now(),
) =>
  changeMarks<NoSuchIndex>(platform, userId, routeId, now, (ids) =>
    isMarkIndex(index, ids.length) ? removeMarkAt(ids, index) : { kind: 'no-such-index' },
  );

/**
 * Reversing has no refusal of its own, hence `never`; a deleted route is still answered with
 * `not-found`.
 */
export const reverseLocalRoute = (
  platform: HostPlatform,
  userId: string,
  routeId: string,
  now = Date.now(),
) => changeMarks<never>(platform, userId, routeId, now, (ids) => ids.toReversed());

/** The copy lists first, under a name of its own. */
export async function duplicateLocalRoute(
  platform: HostPlatform,
  userId: string,
  routeId: string,
  now = Date.now(),
): Promise<ActionResult<RouteRecord, NotFound | EmptyName | Full>> {
  // Only routes that are not deleted are listed, so a deleted one can't be copied, and its name is
  // free for a copy again.
  const routes = await listLocalRoutes(platform, userId);
  const source = routes.find(({ id }) => id === routeId);
  if (!source) return refused({ kind: 'not-found' });
  const names = routes.map(({ name }) => name);
  const name = nextVariantName(source.name, names, now);
  // The copy goes through the same checks as a new route and gets its own id; only the name and
  // the marks come from the source.
  return createLocalRoute(platform, userId, { name, waypointIds: source.waypointIds }, now);
}

export async function deleteLocalRoute(
  platform: HostPlatform,
  userId: string,
  routeId: string,
  now = Date.now(),
): Promise<ActionResult<RouteRecord, NotFound>> {
  // Awaited up front because the callback given to `edit` is synchronous; the other edits here do
  // the same.
  const writer = await writerOf(platform, now);
  // The route is written back as a tombstone and not dropped, and `visibleRoutes` then hides it.
  return routeStore(platform).edit<NotFound>(userId, routeId, (route) => ({
    ok: true,
    record: tombstone(route, writer),
  }));
}

export const listLocalRoutes = async (
  platform: HostPlatform,
  userId: string,
): Promise<RouteRecord[]> => visibleRoutes(await routeStore(platform).list(userId));

/**
 * Counts over the whole store and not over the visible routes, so a deleted route that is still
 * unsynced is counted too.
 */
export const countUnsyncedRoutes = async (
  platform: HostPlatform,
  userId: string,
): Promise<number> => (await routeStore(platform).list(userId)).filter(isUnsynced).length;

/** Takes marks out of every route; answers the ids of the routes that had one. */
export async function pruneRoutesForDeletedMark(
  platform: HostPlatform,
  userId: string,
  markIds: string | Ids,
  now = Date.now(),
): Promise<string[]> {
  const writer = await writerOf(platform, now);
  const naming = await routesNaming(platform, userId, markIds);
  // Turns a single id and a list of ids alike into a list.
  const gone = [markIds].flat();
  const answers = await routeStore(platform).editMany<NotFound>(
    userId,
    naming.map(({ routeId }) => routeId),
    (route) => {
      // Removes one id after another, each wherever it stands: without "a", the marks a, b, a
      // become b.
      const waypointIds = gone.reduce<Ids>((ids, id) => withoutMarkId(ids, id), route.waypointIds);
      // Another tab may have been here since.
      const isDone = waypointIds.length === route.waypointIds.length || route.deletedAt !== null;
      // `naming` was read before this edit, so the route is judged again as it is now. If the mark
      // is gone already or the route was deleted, the record is handed back as it is, without an
      // adjustment.
      return { ok: true, record: isDone ? route : adjust(route, writer, { waypointIds }) };
    },
  );
  return answers.flatMap((answer) => (answer.ok ? [answer.record.id] : []));
}

/** The routes that one of these marks stands in, and how often. */
export async function routesNaming(platform: HostPlatform, userId: string, markIds: string | Ids) {
  // A set, so a mark that is asked for twice is not counted twice.
  const wanted = new Set([markIds].flat().map((id) => id.toLowerCase()));
  return (await listLocalRoutes(platform, userId)).flatMap(({ id, name, waypointIds }) => {
    const occurrences = waypointIds.filter((each) => wanted.has(each)).length;
    return occurrences > 0 ? [{ routeId: id, name, occurrences }] : [];
  });
}

/**
 * The fields that an edit may set; the rest of the record is left to `revise`.
 */
type Content = Partial<Pick<RouteRecord, 'name' | 'waypointIds'>>;

const changeMarks = <Rejection extends { kind: string }>(
  platform: HostPlatform,
  userId: string,
  routeId: string,
  now: number,
  decide: (ids: Ids) => Ids | Rejection,
): Promise<ActionResult<RouteRecord, Rejection | NotFound>> =>
  change<Rejection>(platform, userId, routeId, now, ({ waypointIds }) => {
    const next = decide(waypointIds);
    // A list of ids has no `kind`, so that member alone marks a refusal. A rejection type without
    // it would be stored as marks.
    return 'kind' in next ? refused(next) : { ok: true, record: { waypointIds: next } };
  });

/** A deleted route is edited no more. */
async function change<Rejection extends { kind: string }>(
  platform: HostPlatform,
  userId: string,
  routeId: string,
  now: number,
  decide: (route: RouteRecord) => ActionResult<Content, Rejection>,
): Promise<ActionResult<RouteRecord, Rejection | NotFound>> {
  const writer = await writerOf(platform, now);
  return routeStore(platform).edit<Rejection | NotFound>(userId, routeId, (route) => {
    // Checked on the record that the edit hands in, not on an earlier reading, so a deletion that
    // came in between is noticed.
    if (route.deletedAt !== null) return refused({ kind: 'not-found' });
    const decision = decide(route);
    return decision.ok ? { ok: true, record: revise(route, writer, decision.record) } : decision;
  });
}

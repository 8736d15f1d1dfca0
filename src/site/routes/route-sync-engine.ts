import { isSameData } from '../../lib/same-data.ts';
import { waypointStore } from '../marks/waypoint-store.ts';
import { forgetSync, isUnsynced } from '../records/synced-record.ts';
import type { HostPlatform } from '../storage/platform.ts';
import {
  ROUTE_SLICE,
  readConsentFor,
  syncHeaders,
  WAYPOINT_SLICE,
} from '../sync/consent-records.ts';
import type { SyncOutcome } from '../sync/record-sync.ts';
import { isPushableRecord, isStorableText, rowsWith } from '../sync/row-forms.ts';
import { readCursor, writeCursor } from '../sync/sync-cursor.ts';
import { runExchange, stopped } from '../sync/sync-run.ts';
import type { SyncSession } from '../sync/sync-session.ts';
import type { SyncedKind } from '../sync/synced-kind.ts';
import { pruneRoutesForDeletedMark } from './route-actions.ts';
import { ROUTE_COLUMNS, ROUTE_MAX_MARKS } from './route-columns.ts';
import type { RouteRecord } from './route-model.ts';
import { routeStore } from './route-store.ts';

const CURSOR_KEY = ROUTE_SLICE.cursorKey;

/** One exchange of routes with the account. They are lists of marks, and travel only while marks do. */
export class RouteSyncEngine {
  readonly #platform: HostPlatform;

  constructor(platform: HostPlatform) {
    this.#platform = platform;
  }

  async sync(session: SyncSession, now = Date.now()): Promise<SyncOutcome> {
    const platform = this.#platform;
    const cursor = await readCursor(platform.kv, CURSOR_KEY, session.userId);
    const stop = (ok: boolean, reason: string) => stopped(ok, reason, cursor);
    const routes = await readConsentFor(ROUTE_SLICE, platform, session, now);
    if (routes.status === 'unreadable') return stop(false, 'consent-unreadable');
    const marks = await readConsentFor(WAYPOINT_SLICE, platform, session, now);
    if (marks.status === 'unreadable') return stop(false, 'consent-unreadable');
    if (routes.status !== 'on') return stop(true, 'route-sync-not-granted');
    if (marks.status !== 'on') {
      if (!cursor.mirrored) return stop(true, 'waypoint-sync-off');
      if (!(await this.#deleteAccountRoutes(session))) return stop(false, 'orphan-cleanup-failed');
      cursor.mirrored = false;
      await writeCursor(platform.kv, CURSOR_KEY, cursor);
      return stop(true, 'waypoint-sync-withdrawn');
    }
    const acts = [...routes.acts, ...marks.acts];
    const exchange = () =>
      runExchange(ROUTES, platform, session, { cursor, cursorKey: CURSOR_KEY, acts }, now);
    const deleted = await this.#deletedMarks(session);
    const outcome = await exchange();
    // Whoever deleted a mark may have changed its routes, too: now that is known.
    const mended =
      outcome.ok && deleted.length > 0
        ? await pruneRoutesForDeletedMark(platform, session.userId, deleted, now)
        : [];
    if (mended.length === 0) return outcome;
    const last = await exchange();
    return {
      ...last,
      applied: outcome.applied + last.applied,
      pushed: outcome.pushed + last.pushed,
    };
  }

  /** Until the account has taken a deletion, an edit on another device may bring the mark back. */
  async #deletedMarks({ userId }: SyncSession): Promise<string[]> {
    const marks = await waypointStore(this.#platform).list(userId);
    return marks.filter((mark) => mark.deletedAt !== null && !isUnsynced(mark)).map(({ id }) => id);
  }

  /** The marks have left the account: its routes would draw nothing on any device. */
  async #deleteAccountRoutes(session: SyncSession): Promise<boolean> {
    const { userId, restUrl } = session;
    const answer = await this.#platform.net.request({
      url: `${restUrl}route?user_id=eq.${encodeURIComponent(userId)}`,
      method: 'DELETE',
      headers: syncHeaders(session),
    });
    if (!answer.ok) return false;
    const store = routeStore(this.#platform);
    const sent = (await store.list(userId)).filter(({ syncedRev }) => syncedRev !== null);
    await store.editMany(
      userId,
      sent.map(({ id }) => id),
      (route) => ({ ok: true, record: forgetSync(route) }),
    );
    return true;
  }
}

const ROWS = rowsWith(ROUTE_COLUMNS);

const ROUTES: SyncedKind<RouteRecord> = {
  table: 'route',
  pushPath: 'rpc/push_routes_if_unchanged',
  store: routeStore,
  ...ROWS,
  // Another device has taken marks out of it, most likely because they were deleted.
  saysLess: (less, route) =>
    isSameData(
      less.waypointIds,
      route.waypointIds.filter((id) => less.waypointIds.includes(id)),
    ) && ROWS.sameContent({ ...less, waypointIds: route.waypointIds }, route),
  isPushable: (route) =>
    isPushableRecord(route) &&
    route.waypointIds.length <= ROUTE_MAX_MARKS &&
    route.waypointIds.every((id) => id !== '' && isStorableText(id)),
};

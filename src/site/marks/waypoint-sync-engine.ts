/*
 * Runs one sync exchange for waypoint records. The sync method reads the user's cursor, then the
 * consent, and only when that is 'on' passes both to runExchange. WAYPOINTS tells the exchange
 * which table, push path, store and row rules belong to this kind.
 */
import { isValidPosition } from '../../instruments/position-fix/live-bearing.ts';
import { positionOf } from '../../lib/geodesy.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { readConsentFor, WAYPOINT_SLICE } from '../sync/consent-records.ts';
import type { SyncOutcome } from '../sync/record-sync.ts';
import { isPushableRecord, isStorableText, rowsWith } from '../sync/row-forms.ts';
import { readCursor } from '../sync/sync-cursor.ts';
import { runExchange, stopped } from '../sync/sync-run.ts';
import type { SyncSession } from '../sync/sync-session.ts';
import type { SyncedKind } from '../sync/synced-kind.ts';
import { WAYPOINT_COLUMNS } from './waypoint-columns.ts';
import { NOTE_MAX, type WaypointRecord } from './waypoint-model.ts';
import { waypointStore } from './waypoint-store.ts';

const CURSOR_KEY = WAYPOINT_SLICE.cursorKey;

/** One exchange of marks with the account. */
export class WaypointSyncEngine {
  readonly #platform: HostPlatform;

  constructor(platform: HostPlatform) {
    this.#platform = platform;
  }

  async sync(session: SyncSession, now = Date.now()): Promise<SyncOutcome> {
    const platform = this.#platform;
    const cursor = await readCursor(platform.kv, CURSOR_KEY, session.userId);
    const { status, acts } = await readConsentFor(WAYPOINT_SLICE, platform, session, now);
    // The first argument tells the two stops apart: false when the consent could not be read, true
    // when it was read and is not 'on'. Both return the cursor as it was read.
    if (status === 'unreadable') return stopped(false, 'consent-unreadable', cursor);
    if (status !== 'on') return stopped(true, 'consent-not-granted', cursor);
    const run = { cursor, cursorKey: CURSOR_KEY, acts };
    return runExchange(WAYPOINTS, platform, session, run, now);
  }
}

/**
 * Stands below the class that uses it, which works because sync reads it only when called, after
 * the module has been evaluated.
 */
const WAYPOINTS: SyncedKind<WaypointRecord> = {
  table: 'waypoint',
  pushPath: 'rpc/push_waypoints_if_unchanged',
  store: waypointStore,
  ...rowsWith(WAYPOINT_COLUMNS),
  // A null note skips both text checks; a note of exactly NOTE_MAX characters still passes.
  isPushable: (mark) =>
    isPushableRecord(mark) &&
    isValidPosition(positionOf(mark)) &&
    (mark.note === null || (mark.note.length <= NOTE_MAX && isStorableText(mark.note))),
};

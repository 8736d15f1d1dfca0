/*
 * Compares the newest account rows of one table, by id and revision alone, with the records stored
 * here, and answers whether a run has something to take or to send. The cursor supplies both the
 * filter that a pull starts from and the held conflicts, which count as news only once the
 * account's revision moves on.
 */
import { count, eachOfList, readerOf, record } from '../../lib/schema.ts';
import { membersOf } from '../../lib/unknown-values.ts';
import { accountRecords } from '../records/account-records.ts';
import { isUnsynced, parseSynced } from '../records/synced-record.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { rowId } from './consent-acts.ts';
import { type RecordSlice, syncHeaders } from './consent-records.ts';
import { pulledSince, readCursor } from './sync-cursor.ts';
import type { SyncSession } from './sync-session.ts';

/** The newest rows tell that there is something: the exchange itself reads them all. */
const ROWS_MAX = 100;

const readRevs = readerOf(eachOfList(record({ id: rowId, rev: count })));

/** What an exchange would find to do. */
export interface RecordNews {
  toTake: boolean;
  toSend: boolean;
}

const STORES = {
  waypoint: accountRecords('waypoint', parseSynced),
  route: accountRecords('route', parseSynced),
};

/** Asks the account with one small request. Fails when no answer comes. */
export async function readRecordNews(
  { table, cursorKey }: RecordSlice,
  platform: HostPlatform,
  session: SyncSession,
): Promise<RecordNews> {
  const cursor = await readCursor(platform.kv, cursorKey, session.userId);
  const since = pulledSince(cursor);
  const answer = await platform.net.request({
    url: `${session.restUrl}${table}?select=id,rev&order=updated_at.desc&limit=${ROWS_MAX}${since}`,
    method: 'GET',
    headers: syncHeaders(session),
  });
  // A successful answer that can't be decoded fails too, so the message may carry a status such as
  // 200.
  const rows = answer.ok ? readRevs(answer.json) : null;
  if (!rows) throw new Error(`[sync] ${table} answered with ${answer.status}`);
  const records = await STORES[table](platform).list(session.userId);
  const known = new Map(records.map(({ id, syncedRev }) => [id, syncedRev]));
  const held = new Map(cursor.held.map(({ id, theirs }) => [id, membersOf(theirs).rev]));
  // With syncedRev 3 here and revision 5 held, a row at 5 is no news, but one at 6 is. An id
  // unknown here matches neither map, so it is taken.
  return {
    toTake: rows.some(({ id, rev }) => known.get(id) !== rev && held.get(id) !== rev),
    toSend: records.some((each) => isUnsynced(each) && !held.has(each.id)),
  };
}

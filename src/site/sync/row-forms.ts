import * as v from 'valibot';
import { isSameData } from '../../lib/same-data.ts';
import { finite, readerOf, record } from '../../lib/schema.ts';
import { membersOf } from '../../lib/unknown-values.ts';
import type { SyncedRecord } from '../records/synced-record.ts';
import { rowId, serverTime, toIsoTimestamp } from './consent-acts.ts';
import type { SyncedKind } from './synced-kind.ts';

/** What rows of marks and of routes have in common on the wire. */

/** The revision that the change is based on stands beside it; null for a record that was never sent. */
export function toConditionalRow<Kept extends SyncedRecord>(
  kind: SyncedKind<Kept>,
  record: Kept,
  userId: string,
  expectedRev: number | null,
): Record<string, unknown> {
  return {
    id: record.id,
    user_id: userId,
    ...kind.contentOf(record),
    created_at: toIsoTimestamp(record.createdAt),
    updated_at: toIsoTimestamp(record.updatedAt),
    deleted_at: record.deletedAt === null ? null : toIsoTimestamp(record.deletedAt),
    rev: record.rev,
    device_id: record.deviceId,
    expected_rev: expectedRev,
  };
}

/** What every row has, by the name of its member. */
const SYNCED_COLUMNS = {
  id: v.pipe(rowId, v.nonEmpty()),
  createdAt: serverTime,
  updatedAt: serverTime,
  deletedAt: v.optional(v.nullable(serverTime), null),
  rev: v.pipe(finite, v.gtValue(0)),
  deviceId: v.fallback(v.string(), ''),
};

/** How the members travel that a kind adds to those of every record, as its columns describe them. */
export function rowsWith<Columns extends v.ObjectEntries>(columns: Columns) {
  const members = Object.keys(columns);
  const allMembers = [...Object.keys(SYNCED_COLUMNS), ...members];
  const readSynced = readerOf(record(SYNCED_COLUMNS));
  const readContent = readerOf(record(columns));
  return {
    decode(row: unknown) {
      const given = membersOf(row);
      const named = Object.fromEntries(
        allMembers.map((member) => [member, given[columnOf(member)]]),
      );
      const synced = readSynced(named);
      const content = readContent(named);
      if (!synced || !content) return null;
      return { ...synced, syncedRev: synced.rev, editedRev: null, past: [], ...content };
    },
    contentOf(kept: object): Readonly<Record<string, unknown>> {
      const values = membersOf(kept);
      return Object.fromEntries(members.map((member) => [columnOf(member), values[member]]));
    },
    sameContent(one: object, other: object): boolean {
      const [kept, given] = [membersOf(one), membersOf(other)];
      return members.every((member) => isSameData(kept[member], given[member]));
    },
  };
}

/** `waypointIds` stands in the column "waypoint_ids". */
const columnOf = (member: string): string =>
  member.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);

const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;
/** The last year that both sides write with four digits. */
const LAST_MS = Date.UTC(9999, 11, 31);
const NAME_MAX = 60;

export const isPushableRecord = (record: SyncedRecord & { name: string }): boolean =>
  UUID.test(record.id) &&
  record.name !== '' &&
  [...record.name].length <= NAME_MAX &&
  isStorableText(record.name) &&
  Number.isSafeInteger(record.rev) &&
  record.rev > 0 &&
  record.deviceId !== '' &&
  [record.createdAt, record.updatedAt, record.deletedAt ?? 0].every(
    (ms) => ms >= 0 && ms <= LAST_MS,
  );

/** The database takes neither a NUL nor half a character. */
export const isStorableText = (text: string): boolean =>
  !text.includes('\0') && !/\p{Surrogate}/u.test(text);

import type * as v from 'valibot';
import { readerOf, record } from '../../lib/schema.ts';
import { type ActionResult, refused } from '../records/action-result.ts';
import { SYNCED_MEMBERS } from '../records/synced-record.ts';
import { WAYPOINT_COLUMNS } from './waypoint-columns.ts';

/** Reads what a mark says, and nothing else. */
export const MARK_CONTENT = record(WAYPOINT_COLUMNS);
const WAYPOINT = record({ ...SYNCED_MEMBERS, ...WAYPOINT_COLUMNS });

/** What a mark says. */
export type MarkContent = Readonly<v.InferOutput<typeof MARK_CONTENT>>;

/** A place that the user has marked. */
export type WaypointRecord = Readonly<v.InferOutput<typeof WAYPOINT>>;

export const parseWaypoint: (value: unknown) => WaypointRecord | null = readerOf(WAYPOINT);

export const NOTE_MAX = 500;

export type NoteTooLong = { kind: 'note-too-long'; max: typeof NOTE_MAX };

/** The note as it is stored; null for one that says nothing. */
export function normaliseNote(
  note: string | null | undefined,
): ActionResult<string | null, NoteTooLong> {
  const text = note?.trim() || null;
  if (text !== null && text.length > NOTE_MAX) {
    return refused({ kind: 'note-too-long', max: NOTE_MAX });
  }
  return { ok: true, record: text };
}

/** The marks that exist, the one written last first. */
export const visibleWaypoints = (waypoints: readonly WaypointRecord[]): WaypointRecord[] =>
  waypoints
    .filter(({ deletedAt }) => deletedAt === null)
    .sort((one, other) => other.updatedAt - one.updatedAt || (one.id < other.id ? 1 : -1));

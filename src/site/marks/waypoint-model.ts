import { isValidPosition } from '../../instruments/position-fix/live-bearing.ts';
import { positionOf } from '../../lib/geodesy.ts';
import { isFiniteNumber, membersOf, textOrNull } from '../../lib/unknown-values.ts';
import { type ActionResult, refused } from '../records/action-result.ts';
import { parseSynced, type SyncedRecord } from '../records/synced-record.ts';

/** A place that the user has marked. */
export interface WaypointRecord extends SyncedRecord {
  readonly name: string;
  readonly lat: number;
  readonly lon: number;
  readonly note: string | null;
}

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

export function parseWaypoint(value: unknown): WaypointRecord | null {
  const synced = parseSynced(value);
  const content = parseWaypointContent(value);
  return synced && content && { ...synced, ...content };
}

/** What a mark says, written alike on the device and in the account. */
export function parseWaypointContent(
  value: unknown,
): Pick<WaypointRecord, 'name' | 'lat' | 'lon' | 'note'> | null {
  const { name, lat, lon, note } = membersOf(value);
  if (typeof name !== 'string' || !isFiniteNumber(lat) || !isFiniteNumber(lon)) return null;
  if (!isValidPosition(positionOf({ lat, lon }))) return null;
  return { name, lat, lon, note: textOrNull(note) };
}

/** The marks that exist, the one written last first. */
export const visibleWaypoints = (waypoints: readonly WaypointRecord[]): WaypointRecord[] =>
  waypoints
    .filter(({ deletedAt }) => deletedAt === null)
    .sort((one, other) => other.updatedAt - one.updatedAt || (one.id < other.id ? 1 : -1));

import { isValidPosition } from '../../instruments/position-fix/live-bearing.ts';
import { positionOf } from '../../lib/geodesy.ts';
import type { NotFound } from '../records/account-records.ts';
import { type ActionResult, refused } from '../records/action-result.ts';
import { normaliseName } from '../records/name-rules.ts';
import {
  isUnsynced,
  newRecord,
  revise,
  tombstone,
  type Writer,
  writerOf,
} from '../records/synced-record.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { mintRowId } from '../storage/uuid.ts';
import {
  type NoteTooLong,
  normaliseNote,
  visibleWaypoints,
  type WaypointRecord,
} from './waypoint-model.ts';
import { waypointStore } from './waypoint-store.ts';

export interface NewWaypoint {
  name: string;
  lat: number;
  lon: number;
  note?: string | null;
}

type EmptyName = { kind: 'empty-name' };
type BadPosition = { kind: 'bad-position' };
type Content = Partial<Pick<WaypointRecord, 'name' | 'lat' | 'lon' | 'note'>>;

type NewResult = ActionResult<WaypointRecord, EmptyName | BadPosition | NoteTooLong>;

export async function createLocalWaypoint(
  platform: HostPlatform,
  userId: string,
  fields: NewWaypoint,
  now = Date.now(),
): Promise<NewResult> {
  const result = newWaypoint(fields, await writerOf(platform, now));
  if (result.ok) await waypointStore(platform).put(userId, result.record);
  return result;
}

/** Many at once, in one write; a refused mark keeps none of the others back. */
export async function createLocalWaypoints(
  platform: HostPlatform,
  userId: string,
  marks: readonly NewWaypoint[],
  now = Date.now(),
): Promise<NewResult[]> {
  const writer = await writerOf(platform, now);
  const results = marks.map((fields) => newWaypoint(fields, writer));
  const records = results.flatMap((result) => (result.ok ? [result.record] : []));
  await waypointStore(platform).putMany(userId, records);
  return results;
}

function newWaypoint(fields: NewWaypoint, writer: Writer): NewResult {
  const name = normaliseName(fields.name);
  if (name === '') return refused({ kind: 'empty-name' });
  const { lat, lon } = fields;
  if (!isValidPosition(positionOf({ lat, lon }))) return refused({ kind: 'bad-position' });
  const note = normaliseNote(fields.note);
  if (!note.ok) return note;
  const synced = newRecord(mintRowId(), writer);
  return { ok: true, record: { ...synced, name, lat, lon, note: note.record } };
}

export async function renameLocalWaypoint(
  platform: HostPlatform,
  userId: string,
  id: string,
  newName: string,
  now = Date.now(),
): Promise<ActionResult<WaypointRecord, EmptyName | NotFound>> {
  const name = normaliseName(newName);
  if (name === '') return refused({ kind: 'empty-name' });
  return change(platform, userId, id, { name }, now);
}

/** A blank note clears it. */
export async function renoteLocalWaypoint(
  platform: HostPlatform,
  userId: string,
  id: string,
  newNote: string | null,
  now = Date.now(),
): Promise<ActionResult<WaypointRecord, NoteTooLong | NotFound>> {
  const note = normaliseNote(newNote);
  return note.ok ? change(platform, userId, id, { note: note.record }, now) : note;
}

export async function moveLocalWaypoint(
  platform: HostPlatform,
  userId: string,
  id: string,
  lat: number,
  lon: number,
  now = Date.now(),
): Promise<ActionResult<WaypointRecord, BadPosition | NotFound>> {
  if (!isValidPosition(positionOf({ lat, lon }))) return refused({ kind: 'bad-position' });
  return change(platform, userId, id, { lat, lon }, now);
}

export const deleteLocalWaypoint = (
  platform: HostPlatform,
  userId: string,
  id: string,
  now = Date.now(),
): Promise<ActionResult<WaypointRecord, NotFound>> =>
  deleteLocalWaypoints(platform, userId, [id], now);

/**
 * All of them, or none; those that are gone already don't matter while there is one to delete. Routes
 * keep the ids of the marks until they are pruned.
 */
export async function deleteLocalWaypoints(
  platform: HostPlatform,
  userId: string,
  ids: readonly string[],
  now = Date.now(),
): Promise<ActionResult<WaypointRecord, NotFound>> {
  const writer = await writerOf(platform, now);
  const answers = await waypointStore(platform).editMany<NotFound>(userId, ids, (mark) => ({
    ok: true,
    record: tombstone(mark, writer),
  }));
  return answers.find(({ ok }) => ok) ?? refused({ kind: 'not-found' });
}

export const listLocalWaypoints = async (
  platform: HostPlatform,
  userId: string,
): Promise<WaypointRecord[]> => visibleWaypoints(await waypointStore(platform).list(userId));

/** Deletions that the account doesn't know of count too. */
export const countUnsyncedWaypoints = async (
  platform: HostPlatform,
  userId: string,
): Promise<number> => (await waypointStore(platform).list(userId)).filter(isUnsynced).length;

/** A deleted mark is edited no more. */
async function change(
  platform: HostPlatform,
  userId: string,
  id: string,
  content: Content,
  now: number,
): Promise<ActionResult<WaypointRecord, NotFound>> {
  const writer = await writerOf(platform, now);
  return waypointStore(platform).edit<NotFound>(userId, id, (mark) =>
    mark.deletedAt === null
      ? { ok: true, record: revise(mark, writer, content) }
      : refused({ kind: 'not-found' }),
  );
}

import * as v from 'valibot';
import { isValidPosition } from '../../instruments/position-fix/live-bearing.ts';
import { formatDegreesMinutes } from '../../lib/degrees.ts';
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
  MARK_CONTENT,
  type MarkContent,
  type NoteTooLong,
  normaliseNote,
  visibleWaypoints,
  type WaypointRecord,
} from './waypoint-model.ts';
import { waypointStore } from './waypoint-store.ts';

export type NewWaypoint = Pick<MarkContent, 'name' | 'lat' | 'lon'> & Partial<MarkContent>;

type Refusal = { kind: 'empty-name' } | { kind: 'bad-position' } | NoteTooLong;
type NewResult = ActionResult<WaypointRecord, Refusal>;
type EditResult = ActionResult<WaypointRecord, Refusal | NotFound>;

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
  const content = asKept(fields);
  if (!content.ok) return content;
  const synced = newRecord(mintRowId(), writer);
  return { ok: true, record: { ...synced, ...v.parse(MARK_CONTENT, content.record) } };
}

/** Changes what is given, in one step. A position is one thing: half of another one would be nowhere. */
export async function editLocalWaypoint(
  platform: HostPlatform,
  userId: string,
  id: string,
  change: Partial<MarkContent>,
  now = Date.now(),
): Promise<EditResult> {
  const content = asKept(change);
  if (!content.ok) return content;
  const writer = await writerOf(platform, now);
  return waypointStore(platform).edit<NotFound>(userId, id, (mark) =>
    // A deleted mark is edited no more.
    mark.deletedAt === null
      ? {
          ok: true,
          record: revise(mark, writer, { ...movedName(mark, content.record), ...content.record }),
        }
      : refused({ kind: 'not-found' }),
  );
}

/** A mark that nobody has named is called by its place, also by its next one. */
function movedName(
  { name, lat, lon }: WaypointRecord,
  moved: Partial<MarkContent>,
): Partial<MarkContent> {
  if (moved.lat === undefined || moved.lon === undefined) return {};
  return name === formatDegreesMinutes(lat, lon)
    ? { name: formatDegreesMinutes(moved.lat, moved.lon) }
    : {};
}

/** The members that are given, in the form in which they are kept. */
function asKept(given: Partial<MarkContent>): ActionResult<Partial<MarkContent>, Refusal> {
  const { name, lat = Number.NaN, lon = Number.NaN, note } = given;
  const keptName = name === undefined ? {} : { name: normaliseName(name) };
  if (keptName.name === '') return refused({ kind: 'empty-name' });
  const isPlaced = 'lat' in given || 'lon' in given;
  if (isPlaced && !isValidPosition(positionOf({ lat, lon }))) {
    return refused({ kind: 'bad-position' });
  }
  if (note === undefined) return { ok: true, record: { ...given, ...keptName } };
  const keptNote = normaliseNote(note);
  if (!keptNote.ok) return keptNote;
  return { ok: true, record: { ...given, ...keptName, note: keptNote.record } };
}

export const renameLocalWaypoint = (
  platform: HostPlatform,
  userId: string,
  id: string,
  name: string,
  now = Date.now(),
): Promise<EditResult> => editLocalWaypoint(platform, userId, id, { name }, now);

/** A blank note clears it. */
export const renoteLocalWaypoint = (
  platform: HostPlatform,
  userId: string,
  id: string,
  note: string | null,
  now = Date.now(),
): Promise<EditResult> => editLocalWaypoint(platform, userId, id, { note }, now);

export const moveLocalWaypoint = (
  platform: HostPlatform,
  userId: string,
  id: string,
  lat: number,
  lon: number,
  now = Date.now(),
): Promise<EditResult> => editLocalWaypoint(platform, userId, id, { lat, lon }, now);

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

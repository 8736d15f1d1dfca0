// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { beforeEach, expect, it } from 'vitest';
import { webPlatform as platform } from '../storage/platform.ts';
import {
  countUnsyncedWaypoints,
  createLocalWaypoint,
  deleteLocalWaypoint,
  editLocalWaypoint,
  listLocalWaypoints,
  moveLocalWaypoint,
  renameLocalWaypoint,
  renoteLocalWaypoint,
} from './waypoint-actions.ts';

// The tests share one fake database, and the counts and lists below hold only if each test starts
// without marks.
beforeEach(() => platform.records.clear('waypoint'));

/**
 * Throws on a refusal, so a broken setup stops the test here and the callers get a plain record.
 */
async function drop(name: string, now = 1_000) {
  const answer = await createLocalWaypoint(platform, 'ann', { name, lat: 42, lon: -71 }, now);
  if (!answer.ok) throw new Error(answer.rejection.kind);
  return answer.record;
}

// Each row spoils one member of a mark that is otherwise valid. The name holds only spaces and a
// zero-width space, 90.1 lies just past the pole, and 501 characters are one more than NOTE_MAX.
it.each([
  [{ name: ' \u200b ' }, 'empty-name'],
  [{ lat: 90.1 }, 'bad-position'],
  [{ lon: Number.NaN }, 'bad-position'],
  [{ note: 'x'.repeat(501) }, 'note-too-long'],
])('refuses %o as "%s", and stores nothing', async (fields, kind) => {
  const mark = { name: 'Reef', lat: 42, lon: -71, ...fields };
  expect(await createLocalWaypoint(platform, 'ann', mark)).toMatchObject({ rejection: { kind } });
  expect(await countUnsyncedWaypoints(platform, 'ann')).toBe(0);
});

// The revision rises by one with each edit: created at 1, renamed at 2, given a note at 3, moved
// at 4. The rename comes with a clock of 1,000, behind the 5,000 of the creation, and updatedAt
// stays at 5,000 instead of going back. The move to 90, -180 shows that the limits themselves are
// valid positions.
it('keeps every edit in order, whatever the clock says', async () => {
  const { id } = await drop('Reef', 5_000);
  const renamed = await renameLocalWaypoint(platform, 'ann', id, 'Sunken reef', 1_000);
  expect(renamed).toMatchObject({ record: { rev: 2, updatedAt: 5_000, name: 'Sunken reef' } });
  await renoteLocalWaypoint(platform, 'ann', id, '  dries 2 m ', 6_000);
  const moved = await moveLocalWaypoint(platform, 'ann', id, 90, -180, 7_000);
  expect(moved).toMatchObject({ record: { rev: 4, lat: 90, note: 'dries 2 m' } });
  // Another user's id finds no such mark, so the edit is refused.
  expect(await renameLocalWaypoint(platform, 'ben', id, 'Mine')).toMatchObject({ ok: false });
});

it('calls an unnamed mark by the place where it is now, and leaves every other name', async () => {
  // This name is exactly what 42, -71 is formatted as, which is the only sign that a mark is
  // unnamed.
  const unnamed = await drop('42°00.0′ N 71°00.0′ W');
  const move = (lat: number) => moveLocalWaypoint(platform, 'ann', unnamed.id, lat, -71.5);
  expect(await move(-42.5)).toMatchObject({ record: { name: '42°30.0′ S 71°30.0′ W' } });
  // The same text is now given as a name along with latitude 43. A given name wins over the
  // derived one, and since it no longer matches the place, the next move leaves it alone.
  const named = { name: '42°00.0′ N 71°00.0′ W', lat: 43 };
  const edited = await editLocalWaypoint(platform, 'ann', unnamed.id, { ...named, lon: -71 });
  expect(edited).toMatchObject({ record: named });
  expect(await move(44)).toMatchObject({ record: { name: named.name, lat: 44 } });
});

it('keeps deleted marks out of sight, until the account knows of them', async () => {
  const [reef, buoy] = [await drop('Reef'), await drop('Buoy', 2_000)];
  await deleteLocalWaypoint(platform, 'ann', reef.id, 3_000);
  // Deleting again succeeds and raises the revision to 3, but the time of the first deletion
  // stays.
  const again = await deleteLocalWaypoint(platform, 'ann', reef.id, 9_000);
  expect(again).toMatchObject({ record: { deletedAt: 3_000, rev: 3 } });
  expect(await listLocalWaypoints(platform, 'ann')).toEqual([buoy]);
  // Both marks count: the buoy was never uploaded, and neither was the deletion of the reef.
  expect(await countUnsyncedWaypoints(platform, 'ann')).toBe(2);
});

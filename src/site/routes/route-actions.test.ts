// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { beforeEach, describe, expect, it } from 'vitest';
import { webPlatform as platform } from '../storage/platform.ts';
import {
  appendMarkToRoute,
  createLocalRoute,
  deleteLocalRoute,
  duplicateLocalRoute,
  insertMarkInRoute,
  listLocalRoutes,
  moveMarkInRoute,
  pruneRoutesForDeletedMark,
  removeMarkFromRoute,
  renameLocalRoute,
  reverseLocalRoute,
  routesNaming,
} from './route-actions.ts';
import { nextVariantName } from './route-model.ts';

// The fake IndexedDB is shared by the tests here, so routes of an earlier test would turn up in
// the lists of a later one.
beforeEach(() => platform.records.clear('route'));

/**
 * Throws on a refusal, so a test whose setup failed stops here and not at a later, misleading
 * expectation.
 */
async function draw(name: string, waypointIds: string[], now = 1_000) {
  const answer = await createLocalRoute(platform, 'ann', { name, waypointIds }, now);
  if (!answer.ok) throw new Error(answer.rejection.kind);
  return answer.record.id;
}
const marksOf = async (
  answer: Promise<{ ok: boolean; record?: { waypointIds: readonly string[] } }>,
) => (await answer).record?.waypointIds.join('');

describe('the marks of a route', () => {
  it('are put in order, one at a time', async () => {
    const id = await draw('Run', ['a', 'b', 'c', 'd']);
    // Each step starts from the outcome of the one before. With "a" lifted out, "bcd" is left, and
    // slot 2 of that gives "bcad": the target counts places after the removal.
    expect(await marksOf(moveMarkInRoute(platform, 'ann', id, 0, 2))).toBe('bcad');
    // An index below 0 is clamped to the front, and the id is stored in lower case.
    expect(await marksOf(insertMarkInRoute(platform, 'ann', id, -5, 'E'))).toBe('ebcad');
    expect(await marksOf(removeMarkFromRoute(platform, 'ann', id, 1))).toBe('ecad');
    expect(await marksOf(reverseLocalRoute(platform, 'ann', id))).toBe('dace');
    // Four marks have the indexes 0 to 3, so 4 is refused even as a target.
    expect(await moveMarkInRoute(platform, 'ann', id, 0, 4)).toMatchObject({
      rejection: { kind: 'no-such-index' },
    });
  });

  it('are a hundred at most', async () => {
    // One short of the limit: the first append makes 100, the second is refused.
    const id = await draw('Long', Array<string>(99).fill('a'));
    expect(await appendMarkToRoute(platform, 'ann', id, 'b')).toMatchObject({ ok: true });
    expect(await appendMarkToRoute(platform, 'ann', id, 'b')).toEqual({
      ok: false,
      rejection: { kind: 'full', max: 100 },
    });
  });

  it('lose a mark that is gone wherever it stands', async () => {
    const [run, other, old] = [
      await draw('Run', ['a', 'b', 'a']),
      await draw('Other', ['b']),
      await draw('Old', ['a']),
    ];
    await deleteLocalRoute(platform, 'ann', old);
    // The upper-case "A" finds the lower-case ids, and the deleted route is left out although it
    // holds the mark.
    expect(await routesNaming(platform, 'ann', 'A')).toEqual([
      { routeId: run, name: 'Run', occurrences: 2 },
    ]);
    expect(await pruneRoutesForDeletedMark(platform, 'ann', 'A')).toEqual([run]);
    const kept = (await listLocalRoutes(platform, 'ann')).map(({ id, waypointIds }) => [
      id,
      ...waypointIds,
    ]);
    // The three routes are drawn with the same time, so their order is left open.
    expect(kept).toEqual(
      expect.arrayContaining([
        [run, 'b'],
        [other, 'b'],
      ]),
    );
  });
});

it('edits a deleted route no more', async () => {
  const id = await draw('Run', []);
  await deleteLocalRoute(platform, 'ann', id);
  // The rename is refused inside the edit, the copy because its source is no longer listed.
  for (const edit of [
    renameLocalRoute(platform, 'ann', id, 'x'),
    duplicateLocalRoute(platform, 'ann', id),
  ]) {
    expect(await edit).toMatchObject({ rejection: { kind: 'not-found' } });
  }
});

// Only a single capital after a space counts as a suffix, so "b" and "27" stay in the name. A name
// of 60 characters is cut to 58 to make room for the space and the letter.
it.each([
  ['Harbour run', [], 'Harbour run B'],
  ['Harbour run B', ['harbour run b '], 'Harbour run C'],
  ['harbour run b', [], 'harbour run b B'],
  ['Run 27', [], 'Run 27 B'],
  ['x'.repeat(60), [], `${'x'.repeat(58)} B`],
])('a copy of %j beside %j is called %j', (name, others, copy) => {
  expect(nextVariantName(name, [name, ...others])).toBe(copy);
});

it('goes on with numbers after the letters', () => {
  // Character codes 66 to 90, "B" to "Z": every letter that a copy could get is taken.
  const letters = Array.from(
    { length: 25 },
    (_, index) => `Run ${String.fromCharCode(66 + index)}`,
  );
  expect(nextVariantName('Run', ['Run', ...letters])).toBe('Run 27');
});

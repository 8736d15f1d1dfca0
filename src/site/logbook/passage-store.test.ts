// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { beforeEach, expect, it, vi } from 'vitest';
import { webPlatform as platform } from '../storage/platform.ts';
import { newPassage } from './passage-model.ts';
import type { PassageRecord } from './passage-record.ts';
import { passageStore } from './passage-store.ts';

const store = passageStore(platform);
/**
 * One point a minute, both ends included, so 10 minutes give 11 points. Each step is 1/600 of a
 * degree north, a tenth of a nautical mile, which agrees with the 6 knots.
 */
const sailed = (id: string, minutes: number): PassageRecord => ({
  ...newPassage(id, 0),
  endedAt: minutes * 60_000,
  points: Array.from({ length: minutes + 1 }, (_, minute) => ({
    latitude: 42 + minute / 600,
    longitude: -71,
    at: minute * 60_000,
    accuracyM: 4,
    sogKnots: 6,
    cogDegreesTrue: 0,
  })),
});

beforeEach(() => platform.records.clear('passage'));

it('lists passages without reading their points, those of earlier releases from the second time on', async () => {
  await store.put('ann', sailed('new', 10));
  // Written past the store, so it has a record but no summary. The first `list` has to read the
  // record and stores the summary it makes.
  await platform.records.put('passage', 'ann:old', { userId: 'ann', record: sailed('old', 20) });
  await platform.records.put('passage', 'bob:his', { userId: 'bob', record: sailed('his', 5) });
  const first = await store.list('ann');
  expect(first).toMatchObject([
    { id: 'new', track: { points: 11, accuracy: { median: 4 } } },
    { id: 'old', track: { points: 21, bounds: [-71, 42, -71, 42 + 20 / 600] } },
  ]);
  // `list` gets summaries by `getAll` and ids by `keys`; a single `get` would mean that a summary
  // was missing.
  const reads = vi.spyOn(platform.records, 'get');
  expect(await store.list('ann')).toEqual(first);
  expect(reads).not.toHaveBeenCalled();
  reads.mockRestore();
  expect(await store.get('ann', 'old')).toEqual(sailed('old', 20));
});

it('leaves nothing of a passage that was removed, nor of an account that was cleared', async () => {
  await store.put('ann', sailed('a', 1));
  await store.put('ann', sailed('b', 1));
  await store.put('bob', sailed('c', 1));
  await store.remove('ann', 'a');
  // An array must match in length too, so this also shows that `a` is gone.
  expect(await store.list('ann')).toMatchObject([{ id: 'b' }]);
  await platform.kv.set('dudariva.passage.tail.ann', '{}');
  await store.clearAccount('ann');
  expect(await platform.kv.get('dudariva.passage.tail.ann')).toBeNull();
  // Bob's record and its summary both stay, as only keys that begin with `ann:` are cleared.
  expect(await platform.records.keys('passage')).toEqual(['bob:c', 'bob:summary:c']);
});

// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { beforeEach, expect, it, vi } from 'vitest';
import { webPlatform as platform } from '../sync/platform.ts';
import { announceRecordChange } from '../sync/record-changes.ts';
import {
  deleteLocalPassage,
  editLocalPassage,
  listLocalPassages,
  loadOpenPassage,
  recordLocalFix,
  resumeOpenPassage,
  startLocalPassage,
  stopLocalPassage,
} from './passage-actions.ts';
import type { PassagePoint } from './passage-model.ts';
import { passageStore } from './passage-store.ts';

const START = Date.UTC(2027, 0, 1);
const fix = (second: number): PassagePoint => ({
  ...{ latitude: 42 + second / 10_000, longitude: -71, at: START + second * 1_000 },
  ...{ accuracyM: null, sogKnots: null, cogDegreesTrue: null },
});

beforeEach(async () => {
  await platform.records.clear('passage');
  await platform.records.clear('kv');
});

async function start() {
  const answer = await startLocalPassage(platform, 'ann', START);
  if (!answer.ok) throw new Error(answer.rejection.kind);
  return answer.record.id;
}

it('keeps every fix of a long track, though it writes the whole track seldom', async () => {
  await start();
  const puts = vi.spyOn(platform.records, 'putMany');
  for (let second = 1; second <= 700; second += 1)
    await recordLocalFix(platform, 'ann', fix(second));
  expect(puts).toHaveBeenCalledTimes(2);
  puts.mockRestore();
  // As another page finds it after this one was killed.
  await announceRecordChange({ namespace: 'passage', userId: 'ann', ids: null });
  expect((await loadOpenPassage(platform, 'ann'))?.points).toHaveLength(700);
  const stopped = await stopLocalPassage(platform, 'ann', START + 700_000);
  expect(stopped).toMatchObject({ kind: 'saved', record: { points: { length: 700 } } });
  expect(await listLocalPassages(platform, 'ann')).toMatchObject([{ track: { points: 700 } }]);
  expect(await loadOpenPassage(platform, 'ann')).toBeNull();
});

it('has begun to write a fix before the page can do anything else', async () => {
  await start();
  const write = vi.spyOn(platform.kv, 'set');
  const first = recordLocalFix(platform, 'ann', fix(1));
  expect(write).toHaveBeenCalledTimes(1);
  await first;
  await resumeOpenPassage(platform, 'ann', START + 2_000);
  const fixes = [2, 3].map((second) => recordLocalFix(platform, 'ann', fix(second)));
  expect(write).toHaveBeenCalledTimes(3);
  await Promise.all(fixes);
  write.mockRestore();
  const stopped = await stopLocalPassage(platform, 'ann', START + 20_000);
  expect(stopped).toMatchObject({ record: { points: [1, 2, 3].map(fix) } });
});

it('records one passage at a time, and ends it for good while a fix is being written', async () => {
  const id = await start();
  const fixes = [1, 20, 40].map((second) => recordLocalFix(platform, 'ann', fix(second)));
  const stopping = stopLocalPassage(platform, 'ann', START + 60_000);
  const late = recordLocalFix(platform, 'ann', fix(61));
  expect(await startLocalPassage(platform, 'ann', START + 70_000)).toMatchObject({ ok: true });
  await Promise.all(fixes);
  expect([await stopping, await late]).toMatchObject([{ kind: 'saved' }, { ok: false }]);
  expect(await listLocalPassages(platform, 'ann')).toMatchObject([{ id, track: { points: 3 } }]);
  expect(await startLocalPassage(platform, 'ann', START)).toMatchObject({
    rejection: { kind: 'already-recording' },
  });
});

it('keeps a passage open when its end could not be written', async () => {
  await start();
  await recordLocalFix(platform, 'ann', fix(20));
  const full = vi.spyOn(platform.records, 'putMany').mockRejectedValue(new Error('disk full'));
  await expect(stopLocalPassage(platform, 'ann', START + 60_000)).rejects.toThrow('disk full');
  full.mockRestore();
  expect(await loadOpenPassage(platform, 'ann')).toMatchObject({ points: { length: 1 } });
});

it.each([
  [180, 'resumed', 1],
  [13 * 3600, 'closed', 0],
])('a page opened %s s after the last fix: %s', async (seconds, outcome, pauses) => {
  await start();
  await recordLocalFix(platform, 'ann', fix(20));
  const answer = await resumeOpenPassage(platform, 'ann', START + (20 + seconds) * 1_000);
  expect([answer.outcome, answer.passage?.pauses.length]).toEqual([outcome, pauses]);
});

it('forgets what was said of a deleted passage', async () => {
  const id = await start();
  await recordLocalFix(platform, 'ann', fix(20));
  await editLocalPassage(platform, 'ann', id, { name: 'Out', captainNotes: 'calm' }, 5);
  await deleteLocalPassage(platform, 'ann', id, 6);
  expect(await passageStore(platform).get('ann', id)).toMatchObject({
    ...{ points: [], deletedAt: 6 },
    metadata: { name: null, captainNotes: '' },
  });
  expect(await loadOpenPassage(platform, 'ann')).toBeNull();
  expect(await editLocalPassage(platform, 'ann', id, { name: 'x' }, 7)).toMatchObject({
    ok: false,
  });
});

// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { beforeEach, expect, it, vi } from 'vitest';
import { webPlatform as platform } from '../storage/platform.ts';
import {
  deleteLocalPassage,
  editLocalPassage,
  listLocalPassages,
  loadOpenPassage,
  pauseLocalPassage,
  recordLocalFix,
  resumeOpenPassage,
  startLocalPassage,
  stopLocalPassage,
  takeOverPassage,
} from './passage-actions.ts';
import type { PassagePoint } from './passage-record.ts';
import { passageStore } from './passage-store.ts';

const START = Date.UTC(2027, 0, 1);
const fix = (second: number): PassagePoint => ({
  latitude: 42 + second / 10_000,
  longitude: -71,
  at: START + second * 1_000,
  accuracyM: null,
  sogKnots: null,
  cogDegreesTrue: null,
});

beforeEach(async () => {
  await platform.records.clear('passage');
  await platform.records.clear('kv');
  await takeOverPassage(platform, 'ann', null);
});

async function start() {
  const answer = await startLocalPassage(platform, 'ann', START);
  if (!answer.ok) throw new Error(answer.rejection.kind);
  return answer.record.id;
}

it('keeps every fix of a long track, though it writes the whole track seldom', async () => {
  await start();
  const wholes = vi.spyOn(platform.records, 'changeMany');
  for (let second = 1; second <= 1_200; second += 1)
    await recordLocalFix(platform, 'ann', fix(second));
  expect(wholes).toHaveBeenCalledTimes(1);
  wholes.mockRestore();
  // As another page finds it after this one was killed.
  expect((await takeOverPassage(platform, 'ann', null))?.points).toHaveLength(1_200);
  const stopped = await stopLocalPassage(platform, 'ann', START + 1_200_000);
  expect(stopped).toMatchObject({ kind: 'saved', record: { points: { length: 1_200 } } });
  expect(await listLocalPassages(platform, 'ann')).toMatchObject([{ track: { points: 1_200 } }]);
  expect(await platform.records.keys('passage')).toHaveLength(2);
  expect(await loadOpenPassage(platform, 'ann')).toBeNull();
});

it('has begun to write a fix before the page can do anything else', async () => {
  await start();
  const write = vi.spyOn(platform.records, 'putMany');
  const first = recordLocalFix(platform, 'ann', fix(1));
  expect(write).toHaveBeenCalledTimes(1);
  await first;
  await resumeOpenPassage(platform, 'ann', START + 2_000);
  const second = recordLocalFix(platform, 'ann', fix(2));
  expect(write).toHaveBeenCalledTimes(2);
  await second;
  write.mockRestore();
  const stopped = await stopLocalPassage(platform, 'ann', START + 20_000);
  expect(stopped).toMatchObject({ record: { points: [1, 2].map(fix) } });
});

it('writes what has come while the disk was slow in one go, each fix once', async () => {
  await start();
  const { putMany } = platform.records;
  const write = vi.spyOn(platform.records, 'putMany').mockImplementation(async (...given) => {
    await new Promise((resolve) => setTimeout(resolve, 10));
    return putMany(...given);
  });
  const seconds = Array.from({ length: 300 }, (_, index) => index + 1);
  const fixes = seconds.map((second) => recordLocalFix(platform, 'ann', fix(second)));
  await Promise.all(fixes);
  expect(write.mock.calls.flatMap(([, entries]) => entries)).toHaveLength(300);
  write.mockRestore();
  expect((await takeOverPassage(platform, 'ann', null))?.points).toHaveLength(300);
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
  const full = vi.spyOn(platform.records, 'changeMany').mockRejectedValue(new Error('disk full'));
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

it('goes on with an interrupted passage though the disk is full, and stores the gap later', async () => {
  await start();
  await recordLocalFix(platform, 'ann', fix(20));
  await takeOverPassage(platform, 'ann', null);
  const full = vi.spyOn(platform.records, 'changeMany').mockRejectedValue(new Error('disk full'));
  const reopened = await resumeOpenPassage(platform, 'ann', START + 40_000);
  expect(reopened.outcome).toBe('resumed');
  full.mockRestore();
  await recordLocalFix(platform, 'ann', fix(41));
  expect(await takeOverPassage(platform, 'ann', null)).toMatchObject({
    points: [20, 41].map(fix),
    pauses: [{ start: START + 20_000, end: START + 40_000 }],
  });
});

it('takes in the last fix of a page that was slow to notice that it writes no more, and nothing else', async () => {
  await start();
  await recordLocalFix(platform, 'ann', fix(1));
  vi.resetModules();
  const successor = await import('./passage-actions.ts');
  await successor.takeOverPassage(platform, 'ann', null);
  await successor.recordLocalFix(platform, 'ann', fix(20));
  await successor.pauseLocalPassage(platform, 'ann', START + 30_000);
  await recordLocalFix(platform, 'ann', fix(19));
  await expect(pauseLocalPassage(platform, 'ann', START + 19_500)).rejects.toThrow('taken over');
  const stopped = await successor.stopLocalPassage(platform, 'ann', START + 40_000);
  expect(stopped).toMatchObject({
    record: { points: [1, 19, 20].map(fix), pauses: [{ start: START + 30_000 }] },
  });
});

it('forgets what was said of a deleted passage', async () => {
  const id = await start();
  await recordLocalFix(platform, 'ann', fix(20));
  await editLocalPassage(platform, 'ann', id, { name: 'Out', captainNotes: 'calm' }, 5);
  await deleteLocalPassage(platform, 'ann', id, 6);
  expect(await passageStore(platform).get('ann', id)).toMatchObject({
    points: [],
    deletedAt: 6,
    metadata: { name: null, captainNotes: '' },
  });
  expect(await loadOpenPassage(platform, 'ann')).toBeNull();
  expect(await editLocalPassage(platform, 'ann', id, { name: 'x' }, 7)).toMatchObject({
    ok: false,
  });
});

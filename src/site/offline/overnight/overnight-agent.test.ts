/*
 * Runs the agent and the cancelling code against a fake IndexedDB, files in memory and a trial
 * service. The tests follow a job through its life: the grant, the check of what arrived, the
 * settling with the core process, and the removal from the queue. The snapshot store is shared by
 * the whole module, so a test that reads it first causes a new snapshot to be stored.
 */
import 'fake-indexeddb/auto';
import { beforeEach, expect, it, vi } from 'vitest';
import type { OvernightBridge } from '../../../desktop-bridge/desktop-bridge.ts';
import { webRecords } from '../../storage/browser-database.ts';
import { PackStore } from '../../tiles/packs/pack-store.ts';
import { HttpError } from '../service/http-error.ts';
import { jobOf, nightWith } from '../trial-choices.fixture.ts';
import { memoryFiles, somePack, TrialService, trialPlatform } from '../trial-packs.fixture.ts';
import { cancelOvernight, removeFromQueue } from './cancel-overnight.ts';
import { answerGrant, startOvernightAgent, verifyOvernightJob } from './overnight-agent.ts';
import { currentOvernightSnapshot } from './overnight-snapshots.ts';

const PACK = somePack(100);
const PATH = 'packs/bay/b1.pmtiles';
const job = { id: 'u::bay', userId: 'u', bundle: 'bay', format: 'pmtiles' };

// The pack records live in one database for all tests; one left over would change what the next
// grant answers.
beforeEach(() => webRecords.clear('offline_pack'));

/**
 * A lender as the agent takes it, with the service, the disk and the store added so that a test
 * can prepare and inspect them.
 */
function lender(userId = 'u', files = memoryFiles()) {
  const platform = trialPlatform(files.files);
  const service = new TrialService(PACK);
  const { transport } = service;
  return { platform, userId, transport, service, disk: files.disk, store: new PackStore(platform) };
}

it('gets a download for its own user, and goes on with what is there', async () => {
  const page = lender();
  expect(await answerGrant(page, { ...job, userId: 'x' })).toEqual({ kind: 'no-app' });
  expect(await answerGrant(page, job)).toMatchObject({
    kind: 'granted',
    url: 'https://packs.example/bay/b1',
    grant: { path: PATH, bytes: 100, resumeFrom: 0 },
  });
  // Puts 40 of the 100 bytes on the disk after the first grant has left its partial record; with
  // both, the second grant resumes at 40.
  page.disk.set(PATH, PACK.slice(0, 40));
  expect(await answerGrant(page, job)).toMatchObject({ grant: { resumeFrom: 40 } });
  expect(await page.store.list('u')).toMatchObject([{ state: 'partial', writtenBytes: 40 }]);
});

it.each<[string, (page: ReturnType<typeof lender>) => void, object]>([
  [
    'the service refuses',
    ({ service }) =>
      Object.assign(service, { bundleFailure: new HttpError('no', 403, 'too_much') }),
    { kind: 'refused', note: expect.stringContaining('(too_much)') },
  ],
  [
    'the service is busy',
    ({ service }) => Object.assign(service, { bundleFailure: new HttpError('no', 429) }),
    { kind: 'unreachable' },
  ],
  [
    'nobody answers',
    ({ service }) => Object.assign(service, { bundleFailure: new TypeError('no') }),
    { kind: 'unreachable' },
  ],
  [
    'the pack could not be checked',
    ({ service }) => Object.assign(service, { publishesDigest: false }),
    { kind: 'refused', note: 'This build cannot be checked, so it is not downloaded.' },
  ],
  [
    'another account has the pack',
    ({ disk }) => disk.set(PATH, PACK),
    { kind: 'refused', note: 'This build is already on this device.' },
  ],
])('says so when %s', async (_, prepare, answer) => {
  const page = lender();
  prepare(page);
  // A 403 is final and carries its code in the note, while a 429 and a failure without an answer
  // are both unreachable. In the last case there is a full file but no record for this user, so
  // the file itself is measured.
  expect(await answerGrant(page, job)).toEqual(answer);
});

it.each([
  ['a sound one', PACK, { ok: true, note: null }, 'ready'],
  [
    'a spoiled one',
    somePack(100, 2),
    { ok: false, note: /did not match the published chart/ },
    'failed',
  ],
  ['half of one', PACK.slice(0, 50), { ok: false, note: /was incomplete/ }, 'failed'],
  ['none', null, { ok: false, note: /could not be checked/ }, 'failed'],
])('checks what the night has brought: %s', async (_, file, { ok, note }, state) => {
  const page = lender();
  // Has no user, as the check goes by the lender's own account.
  const nobodys = { bundle: 'bay', buildId: 'b1' };
  // Before any grant there is no record, and so nothing to hold a file against.
  expect((await verifyOvernightJob(page, nobodys)).note).toMatch(/has no record/);
  await answerGrant(page, job);
  if (file) page.disk.set(PATH, file);
  const words = note ? expect.stringMatching(note) : null;
  expect(await verifyOvernightJob(page, nobodys)).toEqual({ ok, note: words });
  // A file that fails the check is gone from the disk, but its record stays and is marked as
  // failed; only the sound one keeps both.
  expect([await page.store.list('u'), page.disk.has(PATH)]).toMatchObject([[{ state }], ok]);
});

it('settles a finished job once, however often it is listed', async () => {
  const page = lender();
  await answerGrant(page, job);
  page.disk.set(PATH, PACK);
  const listing = nightWith(jobOf('bay', 'checking', { buildId: 'b1' }));
  const pushed = { ...listing, network: { online: true, metered: false } };
  // Answers with an empty queue, which the agent stores; the wait below uses that as the sign that
  // settling is over.
  const settle = vi.fn(async () => ({ status: 'ok', value: { ...pushed, jobs: [] } }) as const);
  let push = (_: unknown) => {};
  const ends = [vi.fn(), vi.fn()];
  // Only what this run calls is there, hence the cast. The two end functions are counted to show
  // that stopping ends both the subscription and the grants.
  const bridge = {
    settle,
    snapshot: async () => ({ status: 'ok', value: pushed }),
    subscribe(handler: typeof push) {
      push = handler;
      return ends[0];
    },
    serveGrants: () => ends[1],
  } as unknown as OvernightBridge;
  const stop = startOvernightAgent(page, bridge);
  // The same job also arrives through the bridge's snapshot. The second listing comes while the
  // first check is still running and must not start another.
  push(pushed);
  // A value that can't be read as a snapshot must be ignored without disturbing the check under
  // way.
  push('nonsense');
  await vi.waitFor(() => expect(currentOvernightSnapshot()?.jobs).toEqual([]));
  expect(settle.mock.calls).toEqual([['u::bay', true, null]]);
  stop();
  expect(ends.map((end) => end.mock.calls.length)).toEqual([1, 1]);
});

it.each([
  [40, [{ state: 'partial', writtenBytes: 40 }]],
  [0, []],
])(
  'says of a region that left the queue how much of it is there: %i bytes',
  async (bytes, records) => {
    // The grant leaves a partial record at 0 bytes. With 40 bytes on the disk the removal updates
    // that figure; with none it deletes the record.
    const page = lender();
    await answerGrant(page, job);
    if (bytes > 0) page.disk.set(PATH, PACK.slice(0, bytes));
    const cancel = async () => ({ status: 'ok' as const, value: nightWith() });
    await removeFromQueue(jobOf('bay', 'paused', { buildId: 'b1' }), { cancel }, page.platform);
    expect(await page.store.list('u')).toMatchObject(records);
    expect(currentOvernightSnapshot()?.jobs).toEqual([]);
  },
);

it('gives up what was ordered by an account that leaves, and nobody else’s', async () => {
  const value = nightWith(jobOf('bay', 'queued'), jobOf('sound', 'queued', { userId: 'x' }));
  const cancel = vi.fn(async () => ({ status: 'ok' as const, value }));
  // Both jobs are listed in the one snapshot, but only the job whose user is leaving may be
  // cancelled.
  await cancelOvernight('u', { cancel, snapshot: async () => ({ status: 'ok', value }) });
  expect(cancel.mock.calls).toEqual([['u::bay']]);
});

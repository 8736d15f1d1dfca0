// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { playPages } from '../../records/trial-pages.fixture.ts';

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  playPages();
});
afterEach(async () => {
  const { webRecords, IDB_NAMESPACES } = await import('../../storage/browser-database.ts');
  for (const namespace of IDB_NAMESPACES) await webRecords.clear(namespace);
  localStorage.clear();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/** Each page has modules, and a memory, of its own. The database is that of all. */
async function openPage() {
  vi.resetModules();
  const { webPlatform } = await import('../../storage/platform.ts');
  const remove = vi.spyOn(webPlatform.files, 'remove').mockResolvedValue();
  return {
    remove,
    removedFiles: () => remove.mock.calls.flat(),
    platform: webPlatform,
    ...(await import('../../storage/browser-database.ts')),
    ...(await import('../../records/account-work.ts')),
    ...(await import('./account-teardown.ts')),
    ...(await import('../account-stores.ts')),
    ...(await import('../../tiles/packs/left-packs.ts')),
    ...(await import('../../tiles/packs/pack-store.ts')),
    ...(await import('./unfinished-leavings.ts')),
    ...(await import('../../preferences/preference-store.ts')),
    ...(await import('../../support/report-outbox.ts')),
    ...(await import('../../support/support-report.ts')),
    ...(await import('../../boats/boat-actions.ts')),
    ...(await import('../../boats/active-boat.ts')),
    ...(await import('../../marks/chart-visibility.ts')),
    ...(await import('../../site-frame/account-traces.ts')),
  };
}
type Page = Awaited<ReturnType<typeof openPage>>;

const packOf = (name: string) => ({ path: `packs/${name}`, region: name, buildId: '1' });

/** One record in every store, for each of two accounts. */
async function fill({ platform, ACCOUNT_STORES, ACCOUNT_KV_KEYS }: Page): Promise<void> {
  for (const userId of ['ann', 'ben'])
    for (const { namespace } of ACCOUNT_STORES) {
      const record = { id: 'a', ...packOf(userId), source: 'a', format: 'pmtiles', state: 'ready' };
      await platform.records.put(namespace, `${userId}:a`, {
        userId,
        record: { ...record, buildTag: '1', expectedBytes: 1, writtenBytes: 1, updatedAt: 1 },
      });
    }
  for (const key of ACCOUNT_KV_KEYS) await platform.kv.set(key, '{"userId":"ann"}');
}

async function left({ platform, IDB_NAMESPACES }: Page): Promise<string[]> {
  const keys = await Promise.all(
    IDB_NAMESPACES.map(async (namespace) =>
      (await platform.records.keys(namespace)).map((key) => `${namespace} ${key}`),
    ),
  );
  return keys.flat();
}

it('takes one account off the device and leaves the other as it was', async () => {
  const page = await openPage();
  const stores = page.ACCOUNT_STORES.map(({ namespace }) => namespace);
  expect([...stores, 'kv'].sort()).toEqual([...page.IDB_NAMESPACES].sort());
  await fill(page);
  expect(await page.platform.kv.get('dudariva.sync.route')).toContain('ann');
  await page.saveChartVisibility(page.platform, 'ann', (shown) => shown.setAll(false, 'mark'));
  const boat = await page.createLocalBoat(page.platform, 'ben', { name: 'Tern' });
  await page.setActiveBoat(page.platform, 'ben', boat.ok ? boat.record.id : '');
  const bens = (await left(page)).filter((key) => key.includes('ben:'));
  expect(bens).toHaveLength(stores.length + 1);
  for (const user_id of ['ann', 'ben', null])
    page.writePreference(page.REPORT_OUTBOX, [
      ...page.readPreference(page.REPORT_OUTBOX),
      page.readSupportReport({
        client_report_id: `of ${user_id}`,
        subject: '',
        message: '',
        user_id,
      })!,
    ]);
  expect(await page.forgetAccountData(page.platform, 'ann')).toEqual({ ok: true, failed: [] });
  const reports = page.readPreference(page.REPORT_OUTBOX).map((each) => each.client_report_id);
  expect(reports).toEqual(['of ben', 'of null']);
  const kept = (await left(page)).filter((key) => key !== 'kv dudariva.device-id');
  expect(kept.sort()).toEqual([...bens, 'kv dudariva.boat.active'].sort());
  expect(page.removedFiles()).toEqual(['packs/ann', 'packs/ann/1.tiles.json']);
  // His chart goes on with her safety depth.
  expect(await page.loadActiveBoat(page.platform, 'ben')).toMatchObject({ name: 'Tern' });
});

it('removes all or nothing, and later only what belongs to somebody who is away', async () => {
  const page = await openPage();
  await fill(page);
  const before = await left(page);
  const refuse = async () => {
    throw new Error('disk');
  };
  vi.spyOn(page.platform.records, 'clearAll').mockImplementation(refuse);
  page.noteLeaving('ann');
  expect(await page.forgetAccountData(page.platform, 'ann')).toEqual({
    ok: false,
    failed: ['records'],
  });
  expect((await left(page)).filter((key) => !key.includes('packs.left'))).toEqual(before);
  expect(page.removedFiles()).toEqual([]);

  const back = await openPage();
  expect(back.unfinishedLeavings()).toEqual(['ann']);
  expect(await back.finishLeavings('ann')).toBe(false);
  await back.createLocalBoat(back.platform, 'ann', { name: 'Gull' });
  expect(await back.finishLeavings(null)).toBe(false);
  expect(await left(back)).toEqual(expect.arrayContaining(before));
  expect(await back.listLocalBoats(back.platform, 'ann')).toHaveLength(2);

  back.noteLeaving('ann');
  expect(await (await openPage()).finishLeavings(null)).toBe(false);
  expect((await left(back)).filter((key) => key.includes('ann'))).toEqual([]);
});

it('finishes with the files of charts that nobody has any more', async () => {
  const page = await openPage();
  await fill(page);
  const packs = ['ann', 'ben', 'carl'].map(packOf) as never;
  await page.noteLeftPacks(page.platform, packs);
  await page.platform.records.clear('offline_pack', 'ann:');
  const store = new page.PackStore(page.platform);
  const removed = () => page.removedFiles().filter((path) => !path.endsWith('json'));
  // One of them is in use.
  page.remove.mockRejectedValueOnce(new Error('in use'));
  await expect(store.removeLeft()).rejects.toThrow('in use');
  expect(removed()).toEqual(['packs/ann', 'packs/carl']);
  expect(await page.leftPacks(page.platform)).toEqual([packOf('ann')]);
  for (let start = 0; start < 2; start += 1) await store.removeLeft();
  expect(removed()).toEqual(['packs/ann', 'packs/carl', 'packs/ann']);

  page.remove.mockRejectedValueOnce(new Error('in use'));
  await store.removeById('ben', 'a');
  expect([await store.list('ben'), await page.leftPacks(page.platform)]).toEqual([
    [],
    [packOf('ben')],
  ]);
});

it('lets work rest in every tab, and loses nothing that the user saves meanwhile', async () => {
  const [page, other] = [await openPage(), await openPage()];
  const goOn = vi.fn();
  const endAlone = page.workFor('ann', { writer: 'sync', goOn });
  const fail = () => Promise.reject(new Error('no line'));
  await expect(page.whileUploadsRest('ann', fail)).rejects.toThrow('no line');
  expect(goOn).toHaveBeenCalledOnce();
  endAlone();

  const log: string[] = [];
  const ends = (['sync', 'download', 'recording'] as const).map((writer) =>
    other.workFor('ann', {
      writer,
      rest: () => log.push(`${writer} rests`),
      goOn: () => log.push(`${writer} goes on`),
    }),
  );
  const save = (name: string) => other.createLocalBoat(other.platform, 'ann', { name });
  await save('Before');
  await expect(page.whileUploadsRest('ann', fail)).rejects.toThrow('no line');
  await vi.waitFor(() => expect(log.splice(0)).toEqual(['sync rests', 'sync goes on']));
  await page.whileUploadsRest('ann', async () => {
    expect(log).toEqual(['sync rests']);
    await save('While the copies go');
    await page.whileResting('ann', 'records', async () => {
      expect(log.slice(-3)).toEqual(['sync rests', 'download rests', 'recording rests']);
      const [cleared, saved] = await Promise.all([
        page.clearRecords(page.platform, 'ann'),
        save('While the records go'),
      ]);
      expect([cleared.ok, saved.ok]).toEqual([true, true]);
    });
  });
  await vi.waitFor(() => expect(log).toContain('recording goes on'));
  await save('After');
  const names = (await other.listLocalBoats(other.platform, 'ann')).map(({ name }) => name);
  expect(names).toContain('After');
  expect(names).not.toContain('Before');
  for (const end of ends) end();
});

it('waits a moment for work that hangs, and refuses what it writes later', async () => {
  const page = await openPage();
  const { endablePlatform } = await import('../../records/endable-platform.ts');
  const own = endablePlatform(page.platform);
  const hangs = new Promise(() => {});
  const end = page.workFor('ann', {
    writer: 'download',
    rest() {
      own.end();
      return hangs;
    },
  });
  const timers = vi.spyOn(globalThis, 'setTimeout');
  const gone = page.forgetAccountData(page.platform, 'ann');
  const patience = () => timers.mock.calls.findLast(([, ms]) => ms === 2_000);
  await vi.waitFor(() =>
    expect(timers.mock.calls.filter(([, ms]) => ms === 2_000)).toHaveLength(2),
  );
  patience()![0]();
  expect((await gone).ok).toBe(true);
  const late = own.platform.records.put('offline_pack', 'ann:late', {});
  await expect(late).rejects.toThrow('This work was ended.');
  expect(await page.platform.records.keys('offline_pack', 'ann:')).toEqual([]);
  end();
});

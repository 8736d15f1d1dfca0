// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { playPages } from '../records/trial-pages.fixture.ts';

beforeEach(() => {
  // clearRecords warns of each store that refuses, which the second test brings about on purpose.
  vi.spyOn(console, 'warn').mockReturnValue();
  playPages();
});
afterEach(() => {
  // Storage outlives a single test, and a leaving noted in one must not turn up in the next.
  localStorage.clear();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/** Each page has modules, and a memory, of its own. The database is that of all. */
async function openPage() {
  // Makes the imports below evaluate their modules afresh, as a second tab or a reload would.
  // Without it two pages would share module state, and the tests with several pages would prove
  // nothing.
  vi.resetModules();
  const { webPlatform } = await import('../storage/platform.ts');
  // File removal is replaced by a step that does nothing, so clearing the stores needs no real
  // files.
  const platform = { ...webPlatform, files: { remove: async () => {} } as never };
  return {
    platform,
    ...(await import('../records/account-work.ts')),
    ...(await import('./account-teardown.ts')),
    ...(await import('./account-stores.ts')),
    ...(await import('./unfinished-leavings.ts')),
    ...(await import('../boats/boat-actions.ts')),
    ...(await import('../boats/active-boat.ts')),
  };
}
type Page = Awaited<ReturnType<typeof openPage>>;

/** One record in every store, for each of two accounts. */
async function fill({ platform, ACCOUNT_STORES, ACCOUNT_KV_KEYS }: Page): Promise<void> {
  for (const userId of ['ann', 'ben'])
    for (const { namespace } of ACCOUNT_STORES) {
      const record = { id: 'a', path: 'packs/a', region: 'a', buildId: '1', state: 'ready' };
      await platform.records.put(namespace, `${userId}:a`, { userId, record });
    }
  // These keys belong to the device rather than to one account, so the value names Ann as the
  // owner.
  for (const { key } of ACCOUNT_KV_KEYS) await platform.kv.set(key, '{"userId":"ann"}');
}

/**
 * Lists what is still stored, as "passage ann:a", with the key-value entries last. The tests
 * compare against this order.
 */
async function left({ platform, ACCOUNT_STORES }: Page): Promise<string[]> {
  const keys = await Promise.all(
    [...ACCOUNT_STORES.map(({ namespace }) => namespace), 'kv' as const].map(async (namespace) =>
      (await platform.records.keys(namespace)).map((key) => `${namespace} ${key}`),
    ),
  );
  return keys.flat();
}

it('takes one account off the device and leaves the other as it was', async () => {
  const page = await openPage();
  await fill(page);
  const boat = await page.createLocalBoat(page.platform, 'ben', { name: 'Tern' });
  // Overwrites the active boat that fill had set for Ann, so this one key now belongs to Ben and
  // has to survive her removal.
  await page.setActiveBoat(page.platform, 'ben', boat.ok ? boat.record.id : '');
  const bens = (await left(page)).filter((key) => key.includes('ben:'));
  // One record in each store from fill, and the boat Tern. The active-boat key has no "ben:" in it
  // and is therefore added by hand below.
  expect(bens).toHaveLength(page.ACCOUNT_STORES.length + 1);
  expect(await page.forgetAccountData(page.platform, 'ann')).toEqual({ ok: true, failed: [] });
  expect(await left(page)).toEqual([...bens, 'kv dudariva.boat.active']);
  // His chart goes on with her safety depth.
  expect(await page.loadActiveBoat(page.platform, 'ben')).toMatchObject({ name: 'Tern' });
  // A removal that succeeded completely leaves no note to finish later.
  expect(page.unfinishedLeavings()).toEqual([]);
});

it('names what the device refused, clears the rest, and finishes it later', async () => {
  const page = await openPage();
  await fill(page);
  const clear = vi.spyOn(page.platform.records, 'clear');
  // Throws for the boats alone; for the other stores it resolves without deleting anything.
  const refuse = async (namespace: string) => {
    if (namespace === 'boat') throw new Error('disk');
  };
  clear.mockImplementation(refuse);
  // One refusal doesn't stop the other removals: the report names the boats and nothing else.
  expect(await page.forgetAccountData(page.platform, 'ann')).toEqual({
    ok: false,
    failed: ['boat'],
  });
  clear.mockRestore();
  // Fresh modules, so the unfinished leaving must have been kept outside the memory of the first
  // page.
  const next = await openPage();
  expect(next.unfinishedLeavings()).toEqual(['ann']);
  await next.finishLeaving(next.platform, 'ann');
  expect((await left(next)).filter((key) => key.includes('ann'))).toEqual([]);
  // What the account makes after that is nobody's to remove.
  await next.createLocalBoat(next.platform, 'ann', { name: 'Gull' });
  // The first call ended the leaving, so this one finds no note and must not touch the new boat.
  await next.finishLeaving(next.platform, 'ann');
  expect(await next.listLocalBoats(next.platform, 'ann')).toHaveLength(1);
});

it('waits until every tab has ended its work, and lets none of them write meanwhile', async () => {
  const other = await openPage();
  // Writes from the other tab, the one that has to be held back while the first clears.
  const write = (id: string) => other.platform.records.put('passage', `ann:${id}`, {});
  const log: string[] = [];
  const endWork = other.workFor('ann', {
    // Work may still write as it ends, and the removal waits for it; the record "last" is then
    // cleared with the rest.
    end: async () => {
      log.push('ends');
      await write('last');
    },
    emptied: async () => {
      // This write comes after the clearing, so nothing would remove it: it must not reach the
      // database at all.
      await write('late');
      log.push('emptied');
    },
  });
  const page = await openPage();
  await page.whileNobodyWorks('ann', async () => {
    log.push('alone');
    await write('meanwhile');
    // Only Ann's records are locked, and a write for Ben goes through in the same moment.
    await other.platform.records.put('passage', 'ben:a', {});
    await page.clearRecords(page.platform, 'ann');
  });
  // The order is the point: the other tab ends its work before the removal has its turn, and hears
  // of the emptying only afterwards.
  await vi.waitFor(() => expect(log).toEqual(['ends', 'alone', 'emptied']));
  // Neither "last", "meanwhile" nor "late" is left.
  expect(await page.platform.records.keys('passage')).toEqual(['ben:a']);
  // The other tab may write for Ann again some time after the emptying, so the write is repeated
  // until it holds. It uses one key each time and can't leave several records.
  await vi.waitFor(async () => {
    await write('new');
    expect(await page.platform.records.keys('passage', 'ann:')).toEqual(['ann:new']);
  });
  endWork();
});

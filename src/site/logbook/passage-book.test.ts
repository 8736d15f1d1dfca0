import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { playPages } from '../records/trial-pages.fixture.ts';
import { PASSAGE_TUNING } from './passage-model.ts';
import type { PassageNews } from './recording.ts';

const seen = (check: () => void) => vi.waitFor(check, { timeout: 30_000 });

const SECOND = 1_000;
const HOUR = 3_600 * SECOND;
const START = Date.UTC(2027, 0, 1);
/** What has passed, and what somebody has set the device's clock to meanwhile. */
let passed = 0;
let set = 0;
let sailed: number[] = [];
let endings: (() => void)[] = [];

type Page = Awaited<ReturnType<typeof openPage>>;

beforeEach(() => {
  [passed, set, sailed, endings] = [0, 0, [], []];
  vi.spyOn(Date, 'now').mockImplementation(() => START + passed + set);
  vi.spyOn(performance, 'now').mockImplementation(() => passed);
  vi.spyOn(console, 'warn').mockReturnValue();
  playPages();
});
afterEach(async () => {
  for (const end of endings) end();
  const { webRecords } = await import('../storage/browser-database.ts');
  await webRecords.clear('passage');
  await webRecords.clear('kv');
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/** Each page has modules, and a memory, of its own. The database is that of all. */
async function openPage({ diskIsFull = false } = {}) {
  vi.resetModules();
  const { passageBook } = await import('./passage-book.ts');
  const { passageStore } = await import('./passage-store.ts');
  const { webPlatform } = await import('../storage/platform.ts');
  const book = passageBook('ann', () => PASSAGE_TUNING, webPlatform);
  const refusals: { mockRestore(): void }[] = [];
  /** It refuses reading, too: the browser can't open its database there. */
  function fillDisk() {
    const { records, kv } = webPlatform;
    const refused = () => Promise.reject(new Error('disk full'));
    for (const method of ['get', 'getAll', 'keys', 'put', 'putMany', 'changeMany'] as const)
      refusals.push(vi.spyOn(records, method).mockImplementation(refused));
    for (const method of ['get', 'set'] as const)
      refusals.push(vi.spyOn(kv, method).mockImplementation(refused));
  }
  const told: PassageNews[] = [];
  const takeUp = vi.fn();
  if (diskIsFull) fillDisk();
  const end = book.open({ hear: (news) => void told.push(news), takeUp });
  const page = {
    book,
    takeUp,
    end,
    fillDisk,
    freeDisk() {
      for (const refusal of refusals.splice(0)) refusal.mockRestore();
    },
    store: passageStore(webPlatform),
    track: () => told.at(-1)?.open?.points.map(({ latitude }) => latitude),
    failed: () => told.at(-1)?.failed,
    news: () => told.length,
  };
  endings.push(end);
  await seen(() => expect(told).not.toEqual([]));
  return page;
}

/** The boat has gone on for a second, and some pages hear where she is. */
const sail = (...hearing: Page[]) => sailFor(SECOND, ...hearing);

async function sailFor(ms: number, ...hearing: Page[]): Promise<void> {
  passed += ms;
  const latitude = 42 + (sailed.length + 1) / 10_000;
  sailed.push(latitude);
  const point = { latitude, longitude: -71, accuracyM: 5, sogKnots: null, cogDegreesTrue: null };
  const at = Date.now();
  await Promise.all(hearing.map(({ book }, page) => book.fix({ ...point, at: at - page * 7 })));
}

const stop = async ({ book, store }: Page) => {
  const { notice } = await book.ask('stop', Date.now());
  if (notice?.kind !== 'saved') throw new Error(`not saved: ${JSON.stringify(notice)}`);
  return (await store.get('ann', notice.id))!;
};
const isSteady = (times: readonly number[]) =>
  times.every((at, index) => index === 0 || at - times[index - 1]! >= SECOND - 20);

it('stores every fix once, whichever page hears it and whichever ends the passage', async () => {
  const [one, two] = [await openPage(), await openPage()];
  await two.book.ask('start', Date.now());
  await sail(one);
  for (let count = 0; count < 20; count += 1) await sail(two);
  for (let count = 0; count < 5; count += 1) await sail(one, two);
  await seen(() => expect([one.track(), two.track()]).toEqual([sailed, sailed]));
  const late = await openPage();
  expect([late.track(), late.takeUp.mock.calls]).toEqual([sailed, []]);
  const passage = await stop(one);
  expect(passage).toMatchObject({ points: sailed.map((latitude) => ({ latitude })), pauses: [] });
  await seen(() => expect([two.track(), late.track()]).toEqual([undefined, undefined]));
});

it('stores every fix while pages end, the disk is full and the clock is set', async () => {
  let [one, two] = [await openPage(), await openPage()];
  await one.book.ask('start', Date.now());
  for (const event of ['clock back', 'disk full', 'page ends', 'clock back', 'both end', 'end']) {
    for (let count = 0; count < 3; count += 1) await sail(count === 1 ? two : one);
    await seen(() => expect([one.track(), two.track()]).toEqual([sailed, sailed]));
    if (event === 'clock back') set -= HOUR;
    if (event === 'disk full') for (const page of [one, two]) page.fillDisk();
    if (event === 'page ends') {
      await seen(() => expect(two.failed()).toBe(true));
      one.end();
      for (let count = 0; count < 3; count += 1) await sail(two);
      await seen(() => expect(two.track()).toEqual(sailed));
      two.freeDisk();
      one = await openPage();
    }
    if (event === 'both end') {
      two.end();
      one.end();
      one = await openPage();
      expect(one.takeUp).toHaveBeenCalledWith(expect.objectContaining({ outcome: 'resumed' }));
      two = await openPage();
    }
  }
  const { points, pauses, endedAt } = await stop(two);
  expect(points.map(({ latitude }) => latitude)).toEqual(sailed);
  expect([pauses, isSteady(points.map(({ at }) => at))]).toEqual([[], true]);
  expect(endedAt).toBe(START + passed);
});

it('takes the fixes of a page that was opened during a pause, though the clock was set back', async () => {
  const one = await openPage();
  await one.book.ask('start', Date.now());
  set -= HOUR;
  await sail(one);
  await one.book.ask('pause', Date.now());
  passed += 0.9 * HOUR;
  const two = await openPage();
  await one.book.ask('resume', Date.now());
  await sail(one);
  await sail(two);
  await seen(() => expect(two.track()).toEqual(sailed));
});

it('begins by the clock that was set back while nothing was recorded, whichever page starts', async () => {
  const [one, two] = [await openPage(), await openPage()];
  for (const page of [one, two]) {
    set -= HOUR;
    const startedAt = Date.now();
    await page.book.ask('start', startedAt);
    for (let count = 0; count < 20; count += 1) await sail(one);
    expect(await stop(page)).toMatchObject({ startedAt, endedAt: startedAt + 20 * SECOND });
  }
});

it('still shows what is recorded where another page has taken over during a write', async () => {
  const page = await openPage();
  await page.book.ask('start', Date.now());
  await sail(page);
  const { webPlatform } = await import('../storage/platform.ts');
  const { putMany } = webPlatform.records;
  vi.spyOn(webPlatform.records, 'putMany').mockImplementationOnce(async (...given) => {
    await new Promise<void>((takeOver) => {
      const keep = () => new Promise(() => takeOver());
      void navigator.locks.request('dudariva.passage.writer.ann', { steal: true }, keep);
    });
    return putMany(...given);
  });
  await sail(page);
  expect(page.track()).toEqual(sailed);
});

it('tells at once of all fixes that a slow disk has kept waiting', async () => {
  const page = await openPage();
  await page.book.ask('start', Date.now());
  const { webPlatform } = await import('../storage/platform.ts');
  const { putMany } = webPlatform.records;
  vi.spyOn(webPlatform.records, 'putMany').mockImplementation(async (...given) => {
    await new Promise((resolve) => setTimeout(resolve, 10));
    return putMany(...given);
  });
  const before = page.news();
  await Promise.all(Array.from({ length: 100 }, () => sail(page)));
  expect(page.track()).toEqual(sailed);
  expect(page.news() - before).toBeLessThan(4);
});

it('writes ten fixes a second together, though it tells of each, and leaves none behind', async () => {
  const leave = vi.fn<(event: string, leave: () => void) => void>();
  vi.stubGlobal('addEventListener', leave);
  const page = await openPage();
  await page.book.ask('start', Date.now());
  const { webPlatform } = await import('../storage/platform.ts');
  const write = vi.spyOn(webPlatform.records, 'putMany');
  const written = () => write.mock.calls.flatMap(([, fixes]) => fixes).length;
  for (let fix = 0; fix < 35; fix += 1) {
    await sailFor(100, page);
    expect(page.track()).toEqual(sailed);
  }
  expect(write.mock.calls.length).toBeLessThan(7);
  expect(written()).toBeLessThan(35);
  leave.mock.calls.find(([event]) => event === 'pagehide')![1]();
  expect(written()).toBe(35);
  await sailFor(100, page);
  await seen(() => expect(written()).toBe(36));
});

it('keeps a passage that could not be ended until the device takes it, or the user gives it up', async () => {
  const page = await openPage();
  const endOnFullDisk = async () => {
    await page.book.ask('start', Date.now());
    page.fillDisk();
    for (let count = 0; count < 20; count += 1) await sail(page);
    const timers = vi.spyOn(globalThis, 'setTimeout');
    expect(await page.book.ask('stop', Date.now())).toEqual({ ok: false, notice: null });
    expect([page.failed(), page.track()]).toEqual([true, sailed]);
    const other = await openPage();
    expect([page.failed(), other.failed()]).toEqual([true, true]);
    other.end();
    page.freeDisk();
    return timers.mock.calls.findLast(([, ms]) => ms === 10 * SECOND)![0];
  };
  const retry = await endOnFullDisk();
  const endedAt = START + passed;
  passed += HOUR;
  retry();
  await seen(() => expect(page.track()).toBeUndefined());
  const logged = await page.store.list('ann');
  expect(logged).toMatchObject([{ endedAt }]);
  expect((await page.store.get('ann', logged[0]!.id))?.points).toHaveLength(20);

  sailed = [];
  await endOnFullDisk();
  await page.book.ask('discard', Date.now());
  expect([page.failed(), page.track()]).toEqual([false, undefined]);
  expect(await page.store.list('ann')).toHaveLength(1);
});

it('still has what a full disk refused when the chart is opened again in the same page', async () => {
  const page = await openPage();
  await page.book.ask('start', Date.now());
  page.fillDisk();
  for (let count = 0; count < 3; count += 1) await sail(page);
  page.end();
  page.freeDisk();
  const hear = vi.fn();
  endings.push(page.book.open({ hear, takeUp: vi.fn() }));
  await seen(() => expect(hear).toHaveBeenCalled());
  expect(hear.mock.lastCall![0].open.points).toHaveLength(3);
});

it('goes on with an interrupted passage as soon as a full disk can be read again', async () => {
  const before = await openPage();
  await before.book.ask('start', Date.now());
  for (let count = 0; count < 20; count += 1) await sail(before);
  before.end();
  const timers = vi.spyOn(globalThis, 'setTimeout');
  const page = await openPage({ diskIsFull: true });
  expect([page.failed(), page.track()]).toEqual([true, undefined]);
  page.freeDisk();
  const [retry] = timers.mock.calls.findLast(([, ms]) => ms === 10 * SECOND)!;
  retry();
  await seen(() => expect(page.track()).toEqual(sailed));
  expect(page.takeUp).toHaveBeenLastCalledWith(expect.objectContaining({ outcome: 'resumed' }));
});

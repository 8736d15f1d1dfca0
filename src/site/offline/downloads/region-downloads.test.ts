/*
 * Checks how region downloads queue, join, pause, wait for the network and make way for an account
 * that is emptied. The download itself, its transport and the lock between tabs are replaced: each
 * download started lands in a list, and the test decides when and how it ends. The maps of the
 * module under test live on from one test to the next, so each test has to finish what it starts.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { whileWorkRests } from '../../records/account-work.ts';
import { webPlatform } from '../../storage/platform.ts';
import type { OfflineEndpoints } from '../service/endpoints.ts';
import { packOf } from '../trial-choices.fixture.ts';
import { otherTabsDownloads } from './other-tabs.ts';
import type { DownloadOptions, PackOrder } from './pack-download.ts';
import {
  inFlightCompletion,
  packIdsInFlight,
  pauseRegionDownload,
  queueRegionDownloads,
  startRegionDownload,
} from './region-downloads.ts';
import { readRegionProgress } from './region-progress.ts';

/**
 * One download as the test holds it. Ending resolves it as whole, failing rejects it, and losing
 * resolves it with an unreachable pack, which is what sends a region back into the queue.
 */
interface Running {
  region: string;
  options: DownloadOptions;
  end(): void;
  fail(): void;
  /** The connection drops. */
  lose(): void;
}

/**
 * The mocks below are moved above the imports, so the lists they write to have to be hoisted as
 * well.
 */
const running = vi.hoisted(() => [] as Running[]);
/** Let whoever waits for another tab's download have their turn. */
const turns = vi.hoisted(() => [] as (() => void)[]);

vi.mock('../service/offline-transport.ts', () => ({ createOfflineTransport: () => ({}) }));
vi.mock('./pack-download.ts', () => ({
  downloadPack: ({ region }: PackOrder, options: DownloadOptions) =>
    new Promise((resolve, reject) => {
      const end = () => resolve({ ok: true, pack: packOf(region) });
      const fail = () => reject(new Error('no records'));
      const failure = { kind: 'unreachable' } as const;
      const lose = () => resolve({ ok: false, pack: packOf(region, { state: 'failed', failure }) });
      running.push({ region, options, end, fail, lose });
      // An aborted download ends a little later and not at once, so a test can tell whether
      // somebody really waited for it.
      options.signal?.addEventListener('abort', () => setTimeout(end));
    }),
}));

// Whoever asks for the lock waits until the test calls its turn, as if another tab were still
// writing. An abort ends the wait with the signal's reason.
vi.mock('./pack-lock.ts', () => ({
  asOnlyWriter: (_: string, signal: AbortSignal, write: () => unknown) =>
    new Promise((resolve, reject) => {
      turns.push(() => resolve(write()));
      signal.addEventListener('abort', () => reject(signal.reason));
    }),
}));

const order = {
  platform: webPlatform,
  userId: 'u',
  format: 'pmtiles' as const,
  endpoints: {} as OfflineEndpoints,
};

const started = (count: number) => vi.waitFor(() => expect(running).toHaveLength(count));
/**
 * A region that waits is marked with "…", one that runs has only its name.
 */
const shown = () =>
  [...readRegionProgress().values()].map(({ region, queued }) => region + (queued ? '…' : ''));

// Empties the list in place, because the mock holds on to the same array.
beforeEach(() => void running.splice(0));
afterEach(() => vi.useRealTimers());

it('runs the regions of one order one after another, whatever becomes of each', async () => {
  const over = queueRegionDownloads({ ...order, regions: ['A', 'B', 'C', 'D'] });
  // A runs already and C is waiting, so this second order adds nothing.
  void queueRegionDownloads({ ...order, regions: ['A', 'C'] });
  await started(1);
  expect(shown()).toEqual(['A', 'B…', 'C…', 'D…']);
  pauseRegionDownload('u', 'B');
  // A download that rejects doesn't stop the queue. B was dropped while it waited, so C comes
  // next.
  running[0]!.fail();
  await started(2);
  expect(shown()).toEqual(['C', 'D…']);
  // C is running, so this aborts it; the mock then ends it and D gets its turn.
  pauseRegionDownload('u', 'C');
  await started(3);
  running[2]!.end();
  await over;
  expect([running.map(({ region }) => region), shown()]).toEqual([['A', 'C', 'D'], []]);
});

it('waits for the line when that is lost, and loses no region', async () => {
  const page = new EventTarget();
  // The wait for the network listens on the global scope, so an event target of the test's own
  // takes that place.
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  const over = queueRegionDownloads({ ...order, regions: ['A', 'B', 'C'] });
  // Loses one download, makes sure that no other starts while the line is gone, and then brings
  // the line back.
  const lose = async (index: number) => {
    await started(index + 1);
    running[index]!.lose();
    const region = running[index]!.region;
    await vi.waitFor(() => expect(readRegionProgress().get(region)?.isCutOff).toBe(true));
    expect(running).toHaveLength(index + 1);
    page.dispatchEvent(new Event('online'));
  };
  await lose(0);
  // One that is lost again doesn't keep the others waiting.
  await lose(1);
  // A was tried again at once after its first loss. After the second it goes to the end, so B and
  // C run before it.
  for (const index of [2, 3, 4]) {
    await started(index + 1);
    running[index]!.end();
  }
  await over;
  expect([running.map(({ region }) => region), shown()]).toEqual([['A', 'A', 'B', 'C', 'A'], []]);
  vi.unstubAllGlobals();
});

it('rests while the account is emptied: what waits leaves the queue, what runs is awaited', async () => {
  const over = queueRegionDownloads({ ...order, regions: ['A', 'B'] });
  await started(1);
  const events: unknown[] = [];
  void inFlightCompletion('u', 'A')?.then(() => events.push('ended'));
  // The work begins only after the running download has ended and the queue is empty, hence the
  // order of the events.
  await whileWorkRests('u', async () => void events.push('emptied', shown()));
  expect(events).toEqual(['ended', 'emptied', []]);
  await over;
  // The queue still reaches B, finds that it no longer waits, and skips it.
  expect(running).toHaveLength(1);
});

it('rests as well while it waits for the line, and fetches nothing for an account that has left', async () => {
  const page = new EventTarget();
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  const over = queueRegionDownloads({ ...order, regions: ['A', 'B'] });
  await started(1);
  running[0]!.lose();
  await vi.waitFor(() => expect(readRegionProgress().get('A')?.isCutOff).toBe(true));
  // No download runs at this moment. The queue has to be known as work by itself, or it would not
  // be told to rest.
  await whileWorkRests('u', async () => expect(shown()).toEqual([]));
  // The line comes back after A was dropped from the queue, so its second try must not begin.
  page.dispatchEvent(new Event('online'));
  await over;
  expect(running).toHaveLength(1);
  vi.unstubAllGlobals();
});

it('has one download of a region, which others join', async () => {
  const first = startRegionDownload({ ...order, region: 'A' });
  expect(startRegionDownload({ ...order, region: 'A' })).toBe(first);
  expect(inFlightCompletion('u', 'A')).toBe(first);
  await started(1);
  // The build, and so the pack's id, is known only once the download reports its start.
  running[0]!.options.onStarted?.(packOf('A'));
  expect([...packIdsInFlight('u')]).toEqual(['A:b1']);
  running[0]!.end();
  expect((await first).ok).toBe(true);
  // The entry is removed before the shared promise settles, so whoever awaits it finds nothing in
  // flight.
  expect([inFlightCompletion('u', 'A'), packIdsInFlight('u').size]).toEqual([null, 0]);
});

it('shows what another tab downloads until that is over, and its own as before', async () => {
  const onOver = vi.fn();
  const files = { partialSize: async () => 5 };
  const others = otherTabsDownloads({ files, userId: 'u', onOver });
  const own = startRegionDownload({ ...order, region: 'A' });
  await started(1);
  // A is this page's own download and B that of another tab; C isn't downloading and must not be
  // shown.
  const packs = ['A', 'B'].map((region) => packOf(region, { state: 'downloading' }));
  others.look([...packs, packOf('C')]);
  others.look(packs);
  await vi.waitFor(() => expect(shown()).toEqual(['A', 'B']));
  expect(readRegionProgress().get('B')).toMatchObject({ bytes: 5, isElsewhere: true });
  // Two looks at the same packs make one wait: B's is not doubled, and A needs none because it
  // runs here.
  expect(turns).toHaveLength(1);
  turns[0]!();
  await vi.waitFor(() => expect(onOver).toHaveBeenCalledOnce());
  expect(shown()).toEqual(['A']);

  others.look(packs);
  await vi.waitFor(() => expect(shown()).toEqual(['A', 'B']));
  // Ending the watch takes B off the list without calling it over, so the callback stays at one
  // call.
  others.end();
  await vi.waitFor(() => expect(shown()).toEqual(['A']));
  expect(onOver).toHaveBeenCalledOnce();
  running[0]!.end();
  await own;
});

it('tells how far it is four times a second, and where it stands when nothing more comes', async () => {
  const done = startRegionDownload({ ...order, region: 'A' });
  await started(1);
  // The clock is replaced only now, after the wait for the start has run on real time.
  vi.useFakeTimers();
  const after = (bytes: number) => {
    running[0]!.options.onProgress?.(bytes, 100);
    return readRegionProgress().get('A')?.bytes;
  };
  // The first report and the complete one pass at once. The 10 in between comes too soon after the
  // 0 and is held back, then dropped when 100 arrives.
  expect([after(0), after(10), after(100)]).toEqual([0, 0, 100]);
  expect([after(20), after(30)]).toEqual([100, 100]);
  // Of the 20 and the 30 only the later one is told, since each report cancels the one still
  // waiting.
  vi.advanceTimersByTime(250);
  expect(readRegionProgress().get('A')?.bytes).toBe(30);
  vi.useRealTimers();
  running[0]!.end();
  await done;
});

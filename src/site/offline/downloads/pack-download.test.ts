/*
 * Runs downloadPack against a scripted service and checks the result, the stored records and the
 * files that are left. The first group runs twice, once on files in memory and once on the
 * desktop's own file code in a temporary folder; the groups after it use files in memory. Each
 * test sets a build and its content on the service, queues deliveries that go wrong in a chosen
 * way, and downloads again to see what the next try makes of it. The list of offsets asked for
 * shows whether a try went on, began anew or fetched nothing.
 */
import 'fake-indexeddb/auto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { DesktopFiles } from '../../../../desktop/src/chart-store/files.ts';
import type { FilesBridge } from '../../../desktop-bridge/desktop-bridge.ts';
import { ROOM_MARGIN_BYTES } from '../../../lib/room-margin.ts';
import { webRecords } from '../../storage/browser-database.ts';
import { createBridgeFileStore } from '../../storage/desktop-platform.ts';
import type { FileStore } from '../../storage/file-store.ts';
import { PackStore } from '../../tiles/packs/pack-store.ts';
import { readStoredNotice } from '../../tiles/packs/stored-notice.ts';
import { HttpError } from '../service/http-error.ts';
import {
  type Delivery,
  memoryFiles,
  somePack,
  TrialService,
  trialPlatform,
} from '../trial-packs.fixture.ts';
import { type DownloadOptions, downloadPack } from './pack-download.ts';
import { settleInterrupted } from './settle-interrupted.ts';

/**
 * One folder holds the store of every desktop test, so a single removal at the end clears them
 * all.
 */
const folder = mkdtempSync(join(tmpdir(), 'packs-'));
afterAll(() => rmSync(folder, { recursive: true }));

const inBrowser = () => memoryFiles().files;
/**
 * The desktop's file class stands in directly for the bridge, so these tests write real files.
 * Each call gets a folder of its own, and no test sees the packs of another.
 */
const onDesktop = () =>
  createBridgeFileStore(new DesktopFiles(mkdtempSync(join(folder, 'store-'))) as FilesBridge);

let service: TrialService;
// The records outlive a test, so they are emptied first. A new service also starts with no queued
// deliveries and no offsets asked for.
beforeEach(async () => {
  await webRecords.clear('offline_pack');
  service = new TrialService(somePack(100));
  vi.stubGlobal('fetch', service.fetch);
});
afterEach(() => vi.unstubAllGlobals());

/**
 * The service is read at each download, not when the device is made, so a test can change the
 * build, the content or the transport between two tries. Blocks of 20 bytes make a pack of 100
 * cross several block borders.
 */
function deviceWith(files: FileStore) {
  const platform = trialPlatform(files);
  const store = new PackStore(platform);
  const download = (options: DownloadOptions = {}, userId = 'u') => {
    const { transport } = service;
    const order = { platform, userId, region: 'north', format: 'pmtiles', transport } as const;
    return downloadPack(order, { blockBytes: 20, ...options });
  };
  return { platform, files, store, download };
}

describe.each([
  ['in a browser', inBrowser],
  ['on the desktop', onDesktop],
])('a pack %s', (_, openFiles) => {
  it('comes whole, takes the place of the older build, and brings its notice', async () => {
    const { files, store, download, platform } = deviceWith(openFiles());
    const reports: number[] = [];
    const first = await download({ onProgress: (bytes) => reports.push(bytes) });
    expect(first).toMatchObject({ ok: true, pack: { state: 'ready', writtenBytes: 100 } });
    // The 0 is reported when the file is opened. The rest come every 10 bytes although a block has
    // 20, so progress counts what has arrived and not what has been written.
    expect(reports).toEqual([0, 10, 20, 30, 40, 50, 60, 70, 80, 90, 100]);
    expect(await files.read('packs/north/b1.pmtiles')).toEqual(service.content);

    // Another build has another path, so the file of b1 isn't overwritten: it has to be removed
    // once b2 is ready.
    service.buildId = 'b2';
    service.content = somePack(120, 2);
    await download();
    expect((await store.list('u')).map(({ id }) => id)).toEqual(['north:b2']);
    expect(await files.exists('packs/north/b1.pmtiles')).toBe(false);
    expect(await readStoredNotice(platform, 'u', 'NOAA_ENC')).toEqual({ attribution: 'me' });
  });

  it('is the only one to draw once it is whole, though its page closes before the notice has come', async () => {
    const { platform, files, store, download } = deviceWith(openFiles());
    await download();
    service.buildId = 'b2';
    service.content = somePack(120, 2);
    // The notice never comes, so this download never ends. That is why it isn't awaited below, and
    // why the records are polled instead.
    vi.spyOn(service.transport, 'notice').mockReturnValue(new Promise(() => {}));
    void download();
    await vi.waitFor(async () => {
      const packs = await store.list('u');
      expect(packs.map(({ id, state }) => [id, state])).toEqual([['north:b2', 'ready']]);
    });
    // As the application does when it starts.
    await store.removeLeft();
    expect(await files.exists('packs/north/b1.pmtiles')).toBe(false);
    expect(await files.exists('packs/north/b2.pmtiles')).toBe(true);
    // The second download brought no notice, so this is the one stored with b1. It must outlive
    // the build it came with.
    expect(await readStoredNotice(platform, 'u', 'NOAA_ENC')).toEqual({ attribution: 'me' });
  });

  it('goes on where it stopped, whatever stopped it', async () => {
    const { store, download } = deviceWith(openFiles());
    const pause = new AbortController();
    // The pause comes at 50 bytes, when two blocks of 20 are full and 10 bytes are still in
    // memory. Those 10 must be written too, or only 40 would be kept. A pause is no failure, hence
    // the null.
    service.deliveries.push({ at: { bytes: 50, act: () => pause.abort() } });
    const paused = await download({ signal: pause.signal });
    expect(paused.pack).toMatchObject({ state: 'partial', writtenBytes: 50, failure: null });

    // The first four bring no data, so the 50 bytes stay as they are; the last brings 20 more
    // before it breaks off. Even a 403 counts as unreachable here, because there is a part to go
    // on with.
    const stops: Delivery[] = [
      { isDown: true },
      { status: 503 },
      { status: 403 },
      { isPortal: true },
      { cutAt: 70 },
    ];
    service.deliveries.push(...stops);
    for (const kept of [50, 50, 50, 50, 70]) {
      const stopped = await download();
      expect(stopped.pack).toMatchObject({ state: 'partial', writtenBytes: kept });
      expect(stopped.pack.failure).toEqual({ kind: 'unreachable' });
    }
    const rest = await download();
    expect(rest.ok).toBe(true);
    // One offset for each of the seven tries: the paused one, the five stops and the last, which
    // goes on from 70.
    expect(service.asked).toEqual([0, 50, 50, 50, 50, 50, 70]);
    expect((await store.list('u')).length).toBe(1);
  });

  it('is given up when it is not what was published; the older build stays', async () => {
    const { files, store, download } = deviceWith(openFiles());
    await download();
    const older = service.content;
    service.buildId = 'b2';
    service.content = somePack(120, 2);
    // The spoiled bytes have the right length, so the next try goes on from 60 and reaches 120.
    // Only the digest over the whole file shows that something is wrong.
    service.deliveries.push({ cutAt: 60, spoils: true });
    await download();
    const result = await download();
    expect(result.pack).toMatchObject({ state: 'failed', failure: { kind: 'digest-mismatch' } });
    expect(await files.exists('packs/north/b2.pmtiles')).toBe(false);
    // The older build is given up only when a new one has passed its check, so the source can
    // still be drawn from b1.
    const [usable] = await store.usableForSource('u', 'NOAA_ENC');
    expect(await files.read(usable!.path)).toEqual(older);
  });

  it('is shared by the accounts of a device, and goes with the last of them', async () => {
    const { files, store, download } = deviceWith(openFiles());
    await download({}, 'ann');
    expect((await download({}, 'ben')).ok).toBe(true);
    // Ben's download finds a file of the expected size and only checks it, so the service is asked
    // for bytes once.
    expect(service.asked).toEqual([0]);
    // Ben's record still points to the file, so removing Ann's record must not take it away.
    await store.removeById('ann', 'north:b1');
    expect(await files.read('packs/north/b1.pmtiles')).toEqual(service.content);
    await store.clearAccount('ben');
    expect(await files.exists('packs/north/b1.pmtiles')).toBe(false);
  });

  it('that died with its page is settled by the bytes that are left of it', async () => {
    const { platform, files, store, download } = deviceWith(openFiles());
    let keptByAnn = 0;
    service.deliveries.push({ cutAt: 40 });
    await download({}, 'ann');
    const [ann] = await store.list('ann');
    // Puts the record back to how a closed page leaves it: it is stored before the first byte, so
    // it says 0 although 40 bytes are on the device.
    const dead = { ...ann!, state: 'downloading', writtenBytes: 0, failure: null } as const;
    await store.put('ann', dead);
    // A download that still runs is left alone, also by somebody else's clearing up.
    expect(await settleInterrupted(platform, 'ann', { inFlight: new Set([dead.id]) })).toEqual([]);
    await settleInterrupted(platform, 'ben', { inFlight: new Set() });
    // Ben's clearing up knows of no running download, yet the part belongs to a record of Ann's
    // and has to keep its 40 bytes.
    keptByAnn = await files.partialSize(dead.path);
    const [settled] = await settleInterrupted(platform, 'ann', { inFlight: new Set() });
    expect([keptByAnn, settled]).toMatchObject([
      40,
      { state: 'partial', writtenBytes: 40, failure: { kind: 'interrupted', kept: 40 } },
    ]);
    await files.remove(dead.path);
  });

  it('starts anew when the server sends the whole file again', async () => {
    const { download } = deviceWith(openFiles());
    service.deliveries.push({ cutAt: 60 }, { ignoresRange: true });
    await download();
    expect((await download()).ok).toBe(true);
    service.buildId = 'b2';
    // The 416 is answered within the same try by a second request from 0, so two downloads use up
    // three deliveries.
    service.deliveries.push({ cutAt: 60 }, { status: 416 }, {});
    await download();
    expect((await download()).ok).toBe(true);
    // The first 60 has no 0 after it for its own build: the server sent the whole file in answer
    // to that request. The 0 that follows is the start of b2, and the last one is the new request
    // after the 416.
    expect(service.asked).toEqual([0, 60, 0, 60, 0]);
  });
});

describe('a download that brings nothing', () => {
  // Each row has a name, a way to break the service and the failure expected. The first three end
  // before a build is accepted, the others when the file is asked for. A 404 is a refusal only in
  // the first case; for the file itself it becomes not-started.
  it.each<[string, () => void, object]>([
    [
      'the service refuses it',
      () => {
        service.bundleFailure = new HttpError('bundle failed (404)', 404, 'region_gone');
      },
      { kind: 'refused', status: 404, code: 'region_gone' },
    ],
    [
      'nobody can be asked',
      () => {
        service.bundleFailure = new TypeError('Failed to fetch');
      },
      { kind: 'unreachable' },
    ],
    [
      'it could never be checked',
      () => {
        service.publishesDigest = false;
      },
      { kind: 'no-digest' },
    ],
    [
      'the network is gone by then',
      () => void service.deliveries.push({ isDown: true }),
      { kind: 'unreachable' },
    ],
    [
      'a login page answers in its place',
      () => void service.deliveries.push({ isPortal: true }),
      { kind: 'unreachable' },
    ],
    [
      'the pack is not there',
      () => void service.deliveries.push({ status: 404 }),
      { kind: 'not-started', detail: 'download failed (404)' },
    ],
  ])('when %s, says so until the next try', async (_, breakIt, failure) => {
    const { store, download } = deviceWith(inBrowser());
    breakIt();
    expect((await download()).pack).toMatchObject({ state: 'failed', failure });
    // Undoes whichever switch the case has set. The next try is cut at 30 so that it ends as
    // partial, and a list with nothing else in it proves that the failed record has gone.
    Object.assign(service, { bundleFailure: null, publishesDigest: true });
    service.deliveries.push({ cutAt: 30 });
    await download();
    expect((await store.list('u')).map(({ state }) => state)).toEqual(['partial']);
  });

  it('leaves no trace when it is paused before the first byte', async () => {
    const { store, download } = deviceWith(inBrowser());
    const pause = new AbortController();
    const { bundle } = service.transport;
    // This answer never comes. It pauses the download as soon as it listens for the signal, so the
    // abort falls right into the wait for the service.
    service.transport.bundle = (_, __, asked) =>
      new Promise((_resolve, reject) => {
        asked?.addEventListener('abort', () => reject(asked.reason));
        pause.abort();
      });
    expect((await download({ signal: pause.signal })).ok).toBe(false);
    expect(await store.list('u')).toEqual([]);
    service.transport.bundle = bundle;
    // Here the signal has ended before the download begins. Whichever step notices it, no record
    // may remain.
    const signal = AbortSignal.abort();
    expect((await download({ signal })).ok).toBe(false);
    expect(await store.list('u')).toEqual([]);
  });
});

describe('a device that runs full', () => {
  it('is asked for room first; what is there already needs none', async () => {
    // The 900 MB would fit into the 1.0 GB by themselves; the room wanted on top of the pack is
    // what makes the difference.
    const files: FileStore = { ...inBrowser(), freeSpace: async () => 1.0e9 };
    service.transport.bundle = async () => ({
      signed_url: 'https://p',
      bytes: 900e6,
      sha256: 'a',
      build_id: 'b1',
    });
    const { download } = deviceWith(files);
    expect((await download()).pack.failure).toEqual({
      kind: 'storage',
      message:
        'This region is 0.9 GB and needs 1.1 GB of room to land safely. This browser has 1.0 GB free, so nothing has been downloaded.',
    });
    expect(service.asked).toEqual([]);
  });

  it('keeps no part of an older build, which nobody can go on with', async () => {
    // The 60 bytes left of b1 and the 120 of b2 make 180, more than the 130 there are. The old
    // part must go before the new build is written.
    const { disk, files } = memoryFiles({ roomBytes: 130 });
    const { download, store } = deviceWith(files);
    service.deliveries.push({ cutAt: 60 });
    await download();
    service.buildId = 'b2';
    service.content = somePack(120, 2);
    expect((await download()).ok).toBe(true);
    expect([...disk.keys()]).toEqual(['packs/north/b2.pmtiles', 'packs/north/b2.tiles.json']);
    expect(await store.list('u')).toHaveLength(1);
  });

  it('gives back no more than others need, and says how much room is missing', async () => {
    const { disk, files } = memoryFiles({ roomBytes: 70, marginBytes: 25 });
    const { download } = deviceWith(files);
    // Three blocks of 20 fit into 70 bytes and the fourth doesn't, so 60 had arrived and 40 are
    // missing. The store then gives back 25, which leaves 35 to go on with.
    const failure = { kind: 'full', missing: 40 + ROOM_MARGIN_BYTES };
    const full = { state: 'partial', writtenBytes: 35, failure };
    expect((await download()).pack).toMatchObject(full);
    // Going on from 35, one block makes 55 and the next would make 75. Giving back 25 leaves 30,
    // fewer than before, and the pack still counts as partial.
    expect((await download()).pack).toMatchObject({ state: 'partial', writtenBytes: 30 });
    expect(service.asked).toEqual([0, 35]);

    // With 50 bytes of room nothing is left once the store has given back its share, so the pack
    // fails instead of staying partial.
    const small = memoryFiles({ roomBytes: 50 });
    const failed = await deviceWith(small.files).download({}, 'ben');
    expect(failed.pack).toMatchObject({ state: 'failed', failure: { kind: 'full' } });
    // The first device keeps its one part, the second no file at all.
    expect([disk.size, small.disk.size]).toEqual([1, 0]);
  });
});

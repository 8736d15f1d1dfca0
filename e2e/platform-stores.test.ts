import { createHash } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, BrowserContext, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { launchBrowser, launchLasting } from './support/browser.ts';
import { serveSourcePage } from './support/source-page.ts';

/** What only a browser has: its database, its file system and its limits, under the client's own stores. */
type Stores = typeof import('../src/site/storage/platform') &
  typeof import('../src/site/storage/file-store');

declare global {
  interface Window {
    stores: Stores;
  }
}

const PAGE = `<!doctype html><title>stores</title><script type="module">
import * as platform from '/src/site/storage/platform.ts';
import * as files from '/src/site/storage/file-store.ts';
window.stores = { ...platform, ...files };
</script>`;

let site: Awaited<ReturnType<typeof serveSourcePage>>;
let browser: Browser;
let origin: string;
let context: BrowserContext;
let page: Page;

beforeAll(async () => {
  site = await serveSourcePage(PAGE);
  ({ origin } = site);
  browser = await launchBrowser();
});

afterAll(async () => {
  await browser?.close();
  await site?.close();
});

beforeEach(async () => {
  context = await browser.newContext();
  page = await context.newPage();
});

afterEach(() => context.close());

async function openStores(): Promise<void> {
  await page.goto(origin);
  await page.waitForFunction(() => window.stores !== undefined);
}

/** Lets the browser keep only so much for the site, as a full disk would. */
async function limitStorage(quotaSize: number, its = context): Promise<void> {
  const session = await its.newCDPSession(page);
  await session.send('Storage.overrideQuotaForOrigin', { origin, quotaSize });
}

/** Leaves the database as an earlier release did, held open by the page that made it. */
function makeEarlierDatabase(earlier: Page): Promise<void> {
  return earlier.evaluate(
    () =>
      new Promise<void>((resolve, reject) => {
        const request = indexedDB.open('dudariva', 6);
        request.onupgradeneeded = () => {
          request.result.createObjectStore('waypoint').put({ name: 'Home' }, 'u:1');
          request.result.createObjectStore('kv').put('device', 'dudariva.device-id');
        };
        request.onsuccess = () => resolve();
        request.onerror = () => reject(request.error);
      }),
  );
}

describe('the browser database', () => {
  it('of an earlier release keeps its records and gains the missing stores', async () => {
    const earlier = await context.newPage();
    await earlier.goto(`${origin}/empty`);
    await makeEarlierDatabase(earlier);

    await openStores();
    const refusal = await page.evaluate(() =>
      window.stores.webPlatform.kv.get('dudariva.device-id').catch((error) => String(error)),
    );
    expect(refusal).toContain('is blocked: another tab on this origin still holds the database');

    await earlier.close();
    await page.reload();
    await page.waitForFunction(() => window.stores !== undefined);
    const found = await page.evaluate(async () => {
      const { records, kv } = window.stores.webPlatform;
      await records.put('user_setting', 'u:theme', 'dusk');
      return [
        await records.getAll('waypoint'),
        await kv.get('dudariva.device-id'),
        await records.get('user_setting', 'u:theme'),
        await records.getAll('offline_pack'),
      ];
    });
    expect(found).toEqual([[{ name: 'Home' }], 'device', 'dusk', []]);
  });

  it('reports a write that the disk refuses, and keeps what was there', async () => {
    await openStores();
    await limitStorage(1_000_000);
    const outcome = await page.evaluate(async () => {
      const { records } = window.stores.webPlatform;
      await records.put('passage', 'a', 'before');
      const large = crypto.getRandomValues(new Uint8Array(65_536));
      const record = Array.from({ length: 64 }, () => large.slice());
      const written = await records.put('passage', 'a', record).then(
        () => 'written',
        (error: Error) => error.name,
      );
      return [written, (await records.get('passage', 'a')) === 'before'];
    });
    expect(outcome).toEqual(['QuotaExceededError', true]);
  });
});

describe("files in the browser's own file system", () => {
  it('resume where a kept download stopped, and vanish when one is given up', async () => {
    await openStores();
    const seen = await page.evaluate(async () => {
      const { files } = window.stores.webPlatform;
      const path = 'packs/nw/12.pmtiles';
      const bytes = (from: number, to: number) =>
        Uint8Array.from({ length: to - from }, (_, index) => from + index);
      const nameOf = (failing: Promise<unknown>) =>
        failing.then(
          () => 'no failure',
          (error: Error) => error.name,
        );

      const missing = [await nameOf(files.read(path)), await files.exists(path)];
      const first = await files.openWrite(path);
      await first.write(bytes(0, 8));
      const whileOpen = [await files.exists(path), await files.size(path)];
      await first.keep();
      const second = await files.openWrite(path, { append: true });
      await second.write(bytes(8, 15));
      await second.close();
      const whole = [...(await files.read(path))];
      const ranges = [
        [...(await files.readRange(path, 2, 4))],
        [...(await files.readRange(path, 13, 100))],
        [...(await files.readRange(path, 15, 10))],
      ];
      const third = await files.openWrite(path, { append: true });
      await third.abort();
      return {
        missing,
        whileOpen,
        startedAt: [first.startedAt, second.startedAt, third.startedAt],
        whole,
        ranges,
        gone: await files.exists(path),
        refused: [
          await nameOf(files.write('../escaped.bin', bytes(0, 1))),
          await nameOf(files.readRange('', -1, 1)),
          await nameOf(files.readRange('none', 0, 0)),
        ],
      };
    });
    expect(seen).toEqual({
      missing: ['NotFoundError', false],
      whileOpen: [true, 8],
      startedAt: [0, 8, 15],
      whole: Array.from({ length: 15 }, (_, index) => index),
      ranges: [[2, 3, 4, 5], [13, 14], []],
      gone: false,
      refused: ['FilePathError', 'RangeError', 'NotFoundError'],
    });
  });

  it('keep what a tab had written that was killed', async () => {
    await openStores();
    const megabytes = (count: number) =>
      page.evaluate(async (length) => {
        const { files } = window.stores.webPlatform;
        const writer = await files.openWrite('large', { append: true });
        for (let i = 0; i < length; i += 1) await writer.write(new Uint8Array(1_000_000).fill(i));
        return writer.startedAt;
      }, count);
    await megabytes(20);
    const session = await context.newCDPSession(page);
    session.send('Page.crash').catch(() => undefined);
    await page.waitForEvent('crash');
    page = await context.newPage();
    await openStores();
    expect(await megabytes(1)).toBe(20_000_000);
  });

  it('give back the room that others need when the device runs full, and no more', async () => {
    // Files of a private window have no limit.
    const profile = mkdtempSync(join(tmpdir(), 'full-'));
    const lasting = await launchLasting(profile);
    try {
      page = await lasting.newPage();
      await openStores();
      await limitStorage(400_000_000, lasting);
      const outcome = await page.evaluate(async () => {
        const { files, records } = window.stores.webPlatform;
        const writer = await files.openWrite('large');
        const piece = new Uint8Array(10_000_000);
        let written = 0;
        let failure = '';
        while (!failure && written < 400_000_000) {
          await writer.write(piece).then(
            () => {
              written += piece.length;
            },
            (error: Error) => {
              failure = error.name;
            },
          );
        }
        await writer.keep();
        await records.put('passage', 'a', 'saved');
        return { failure, given: written - (await files.partialSize('large')) };
      });
      expect(outcome).toEqual({ failure: 'QuotaExceededError', given: 200_000_000 });
    } finally {
      await lasting.close();
      rmSync(profile, { recursive: true });
    }
  });

  it('have the digest that any other program finds, read whole or in windows', async () => {
    await openStores();
    const size = 50_000_000;
    const digests = await page.evaluate(async (length) => {
      const { webPlatform, digestByWindows } = window.stores;
      const words = Uint32Array.from({ length: length / 4 }, (_, i) => Math.imul(i, 2654435761));
      await webPlatform.files.write('large', new Uint8Array(words.buffer));
      return [
        await webPlatform.files.digest('large'),
        await digestByWindows(webPlatform.files, 'large', length),
      ];
    }, size);
    const words = Uint32Array.from({ length: size / 4 }, (_, i) => Math.imul(i, 2654435761));
    const expected = createHash('sha256').update(new Uint8Array(words.buffer)).digest('hex');
    expect(digests).toEqual([expected, expected]);
  });

  it('keep their old content when the new does not fit', async () => {
    await openStores();
    await page.evaluate(() =>
      window.stores.webPlatform.files.write('notice', new TextEncoder().encode('old')),
    );
    await limitStorage(1_000_000);
    const outcome = await page.evaluate(async () => {
      const { files } = window.stores.webPlatform;
      const written = await files.write('notice', new Uint8Array(5_000_000)).then(
        () => 'written',
        (error: Error) => error.name,
      );
      return [written, new TextDecoder().decode(await files.read('notice'))];
    });
    // Chromium ends the write under either name.
    expect(outcome).toEqual([expect.stringMatching(/^(QuotaExceeded|Abort)Error$/), 'old']);
  });
});

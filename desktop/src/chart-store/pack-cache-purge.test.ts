/*
 * Runs the purge on a cache folder built by hand inside a temporary profile. The scan reads real
 * files there, while `cache()` plays the browser session: its sizes are fixed numbers that depend
 * only on how many clears have run. Most tests compare the sentence from `describePurge`, which
 * shows outcome, counts and sizes at once.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { describePurge, purgeLegacyPackCopies } from './pack-cache-purge.ts';

const HOSTS = ['*.packs.test'];
/**
 * Above the 1,048,576 bytes under which the scan ignores an entry.
 */
const LARGE = 2_000_000;

let profile = '';
let folder = '';
beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'purge-'));
  folder = join(profile, 'cache');
  mkdirSync(folder);
});
afterEach(() => rmSync(profile, { recursive: true, force: true }));

/** An answer of the network as the web engine keeps it. */
function entry(address: string, size = LARGE): Buffer {
  // Mirrors what the scan reads: the magic number at byte 0, the key's length at byte 12 and the
  // key from byte 24. The rest stays zero.
  const bytes = Buffer.alloc(size);
  bytes.writeBigUInt64LE(0xfcfb6d1ba7725c30n);
  bytes.writeUInt32LE(address.length, 12);
  bytes.write(address, 24, 'latin1');
  return bytes;
}
/**
 * Sixteen digits and `_0` make a name that the scan takes for an entry; using a number again
 * overwrites its file.
 */
const keep = (number: number, bytes: Buffer) =>
  writeFileSync(join(folder, `${String(number).padStart(16, '0')}_0`), bytes);

/** The cache is empty after so many clears. */
function cache(clearsNeeded = 1) {
  let clears = 0;
  return {
    cacheFolder: folder,
    cacheSize: async () => (clears < clearsNeeded ? 95_500_000 : 100_000),
    clearCache: async () => {
      clears += 1;
      // Earlier clears resolve but leave the files, so `cache(2)` is empty only after the second.
      if (clears < clearsNeeded) return;
      rmSync(folder, { recursive: true });
      mkdirSync(folder);
    },
  };
}
const purge = async (around: Parameters<typeof purgeLegacyPackCopies>[2] = cache()) =>
  describePurge(await purgeLegacyPackCopies(profile, HOSTS, around));

it('removes the copies of packs once, and remembers it', async () => {
  keep(1, entry('1/0/_dk_app://d app://d https://a.packs.test/nw/12.pmtiles'));
  expect(await purge()).toBe(
    'pack copies: removed from the HTTP cache (1 origin, 1 clear): 95.5 MB → 0.1 MB',
  );
  expect(JSON.parse(readFileSync(join(profile, 'pack-cache-purge.json'), 'utf8'))).toMatchObject({
    version: 1,
    outcome: { kind: 'purged' },
  });
  // A new copy is there, but the marker of the first run ends the second before it looks.
  keep(1, entry('https://a.packs.test/nw/13.pmtiles'));
  expect(await purgeLegacyPackCopies(profile, HOSTS, cache())).toEqual({ kind: 'already' });
});

it('finds an address that lies across two pieces of a block file', async () => {
  const bytes = Buffer.alloc(LARGE);
  bytes.write('https://b.packs.test/x', 1_048_576 - 12, 'latin1');
  writeFileSync(join(folder, 'data_3'), bytes);
  keep(1, entry('https://a.packs.test/x'));
  expect(await purge(cache(2))).toContain('(2 origins, 2 clears)');
});

it('leaves the cache alone when it holds no copy', async () => {
  keep(1, entry('https://example.org/large'));
  // Right host, but too small to be a pack. The next entry is large but has no header, so it
  // yields no address.
  keep(2, entry('https://a.packs.test/catalogue.json', 10_000));
  keep(3, Buffer.alloc(LARGE));
  // If the purge did clear, this rejection would turn the outcome into a failure.
  const untouched = { ...cache(), clearCache: () => Promise.reject(new Error('cleared')) };
  expect(await purge(untouched)).toBe('pack copies: none in the HTTP cache');
});

it.each([
  ['copies that stay', () => cache(3), 'STILL in the HTTP cache after 2 clears (95.5 MB'],
  [
    'a cache that can’t be cleared',
    () => ({ ...cache(), clearCache: () => Promise.reject(new Error('no page is open')) }),
    'purge failed (no page is open)',
  ],
])('tries again in the next launch after %s', async (_, around, words) => {
  keep(1, entry('https://a.packs.test/x'));
  // A version in quotes is not a number, so this marker must not stop the purge.
  writeFileSync(join(profile, 'pack-cache-purge.json'), '{"version":"1"}');
  expect(await purge(around())).toContain(words);
  // Neither outcome above wrote a marker, so this second run searches again and succeeds.
  expect(await purge()).toContain('removed');
});

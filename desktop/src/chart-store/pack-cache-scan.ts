import { createReadStream } from 'node:fs';
import { open, readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { hostMatches } from './r2-cors.ts';
import { isMissing } from './store-paths.ts';

/** An answer in a file of its own: a header, then the address it came from. */
const SIMPLE_ENTRY = /^[0-9a-f]{16}_[0s]$/;
const SIMPLE_MAGIC = 0xfcfb6d1ba7725c30n;
const SIMPLE_HEADER_BYTES = 24;
const MAX_KEY_BYTES = 65_536;
/** A chart pack is far larger. */
const MIN_COPY_BYTES = 1_048_576;

/** Many answers in one file, addresses and all. */
const BLOCK_FILE = /^data_\d+$/;
const CHUNK_BYTES = 1_048_576;
/** An address may lie across the border of two chunks. */
const CHUNK_OVERLAP = 512;

const URL_START = /https?:\/\/[a-z\d.-]+(?::\d{1,5})?/gi;

/** Origins on these hosts from which the web engine's cache holds something large; null without a cache. */
export async function findPackOrigins(
  cacheFolder: string,
  hosts: readonly string[],
): Promise<string[] | null> {
  const names = await readdir(cacheFolder).catch((failure: unknown) => {
    if (isMissing(failure)) return null;
    throw failure;
  });
  if (names === null) return null;
  const found = new Set<string>();
  const look = (text: string) => {
    for (const origin of packOriginsIn(text, hosts)) found.add(origin);
  };
  for (const name of names) {
    const file = join(cacheFolder, name);
    if (SIMPLE_ENTRY.test(name)) look((await largeEntryKey(file)) ?? '');
    else if (BLOCK_FILE.test(name)) await eachText(file, look);
  }
  return [...found].sort();
}

/** The address in the first bytes of an entry's file, or null when they are no entry's. */
export function simpleCacheKey(bytes: Buffer): string | null {
  if (bytes.length < SIMPLE_HEADER_BYTES || bytes.readBigUInt64LE(0) !== SIMPLE_MAGIC) return null;
  const length = bytes.readUInt32LE(12);
  if (length === 0 || length > MAX_KEY_BYTES) return null;
  return bytes.toString('latin1', SIMPLE_HEADER_BYTES, SIMPLE_HEADER_BYTES + length);
}

function packOriginsIn(text: string, hosts: readonly string[]): string[] {
  return (text.match(URL_START) ?? [])
    .filter((address) => hostMatches(address, hosts))
    .map((address) => new URL(address).origin);
}

async function largeEntryKey(file: string): Promise<string | null> {
  // The browser may have dropped the entry in the meantime.
  const entry = await stat(file).catch(() => null);
  if (!entry || entry.size < MIN_COPY_BYTES) return null;
  await using handle = await open(file);
  const bytes = Buffer.alloc(SIMPLE_HEADER_BYTES + MAX_KEY_BYTES);
  const { bytesRead } = await handle.read(bytes);
  return simpleCacheKey(bytes.subarray(0, bytesRead));
}

async function eachText(file: string, look: (text: string) => void): Promise<void> {
  let carried = '';
  const chunks = createReadStream(file, { encoding: 'latin1', highWaterMark: CHUNK_BYTES });
  for await (const chunk of chunks) {
    const text = carried + String(chunk);
    look(text);
    carried = text.slice(-CHUNK_OVERLAP);
  }
}

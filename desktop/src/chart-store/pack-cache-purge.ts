/*
 * Searches the browser's HTTP cache for large copies of packs from given hosts and clears the
 * whole cache when it finds some. `purgePackCopies` is the call for a launch: it turns the stores
 * into host patterns, has `purgeLegacyPackCopies` do the work and logs the sentence from
 * `describePurge`. A marker file in the profile records a finished run, and later launches stop
 * there. Incomplete and failed runs leave no new marker, which is what makes the next launch try
 * again.
 */
import { join } from 'node:path';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { isFiniteNumber, membersOf, parseJson } from '../../../src/lib/unknown-values.ts';
import type { PageSession } from '../../shell/shell.ts';
import { StateFile } from '../profile/state-file.ts';
import { findPackOrigins } from './pack-cache-scan.ts';
import { hostPattern } from './r2-cors.ts';

const PURGE_MARKER = 'pack-cache-purge.json';
/**
 * Raising this makes every profile with a lower number in its marker search its cache once more.
 */
const PURGE_VERSION = 1;
const MAX_CLEARS = 2;

export type PurgeOutcome =
  | { kind: 'already' }
  | { kind: 'no-cache' }
  | { kind: 'nothing-found' }
  /** Sizes of the whole cache in bytes. */
  | { kind: 'purged'; origins: number; clears: number; before: number; after: number }
  | { kind: 'incomplete'; origins: number; before: number; after: number }
  | { kind: 'failed'; error: string };

type Cache = Pick<PageSession, 'cacheFolder' | 'cacheSize' | 'clearCache'>;

/**
 * Earlier versions let the web engine keep a second copy of every chart pack in its cache. Removes
 * them, once on each profile; `hosts` are those that serve packs.
 */
export async function purgeLegacyPackCopies(
  profile: string,
  hosts: readonly string[],
  cache: Cache,
  now: () => Date = () => new Date(),
): Promise<PurgeOutcome> {
  const marker = new StateFile(join(profile, PURGE_MARKER));
  if (markerIsCurrent(await marker.read())) return { kind: 'already' };
  try {
    const outcome = await purge(hosts, cache);
    // An incomplete run must not be recorded, or the copies that stayed would never be looked for
    // again.
    if (outcome.kind !== 'incomplete') {
      const record = { version: PURGE_VERSION, at: now().toISOString(), outcome };
      // Inside the `try`, so a marker that can't be written makes the outcome 'failed' even if the
      // cache was cleared.
      await marker.write(`${JSON.stringify(record)}\n`);
    }
    return outcome;
  } catch (failure) {
    return { kind: 'failed', error: failureMessage(failure) };
  }
}

/** Purges the copies at a launch and logs what came of it. Never fails. */
export async function purgePackCopies(
  cache: Cache,
  profile: string,
  packStores: readonly string[],
): Promise<void> {
  // Returns before any marker is written, so a later launch that does have stores still searches.
  if (packStores.length === 0) return;
  const outcome = await purgeLegacyPackCopies(profile, packStores.map(hostPattern), cache);
  if (outcome.kind !== 'already') console.log(`[cache] ${describePurge(outcome)}`);
}

export function describePurge(outcome: PurgeOutcome): string {
  switch (outcome.kind) {
    case 'already':
      return 'pack copies: looked for in an earlier launch';
    case 'no-cache':
      return 'pack copies: no HTTP cache on disk — nothing to remove';
    case 'nothing-found':
      return 'pack copies: none in the HTTP cache';
    case 'purged':
      return `pack copies: removed from the HTTP cache (${count(outcome.origins, 'origin')}, ${count(outcome.clears, 'clear')}): ${mb(outcome.before)} → ${mb(outcome.after)}`;
    case 'incomplete':
      return `pack copies: STILL in the HTTP cache after ${MAX_CLEARS} clears (${mb(outcome.before)} → ${mb(outcome.after)}); the next launch tries again`;
    case 'failed':
      return `pack copies: purge failed (${outcome.error}); the next launch tries again`;
  }
}

function markerIsCurrent(text: string | null): boolean {
  const { version } = membersOf(parseJson(text));
  // A higher version counts as done too; a missing one, or "1" as a string, does not.
  return isFiniteNumber(version) && version >= PURGE_VERSION;
}

async function purge(hosts: readonly string[], cache: Cache): Promise<PurgeOutcome> {
  const folder = cache.cacheFolder;
  let found = folder === null ? null : await findPackOrigins(folder, hosts);
  // Null means there is no cache to search, while an empty list means one was searched and held no
  // copies.
  if (folder === null || found === null) return { kind: 'no-cache' };
  if (found.length === 0) return { kind: 'nothing-found' };
  // Taken now because `found` is replaced after each clear and ends up empty on success.
  const origins = found.length;
  const before = await cache.cacheSize();
  let clears = 0;
  // A clear may return with copies still on disk, so the folder is scanned again each time. If
  // copies are gone after the second clear, the result is 'purged' with `clears` 2; if not, the
  // loop gives up as 'incomplete'.
  while (found.length > 0 && clears < MAX_CLEARS) {
    await cache.clearCache();
    clears += 1;
    // The clear may have removed the folder itself; the scan then answers null, which here means
    // nothing is left.
    found = (await findPackOrigins(folder, hosts)) ?? [];
  }
  const after = await cache.cacheSize();
  return found.length > 0
    ? { kind: 'incomplete', origins, before, after }
    : { kind: 'purged', origins, clears, before, after };
}

/**
 * Decimal megabytes with one digit: 95,500,000 bytes become "95.5 MB" and 100,000 become "0.1 MB".
 */
const mb = (bytes: number): string => `${(bytes / 1_000_000).toFixed(1)} MB`;
const count = (number: number, what: string): string =>
  `${number} ${what}${number === 1 ? '' : 's'}`;

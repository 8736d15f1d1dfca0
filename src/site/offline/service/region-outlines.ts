/*
 * Fetches region outlines in batches and sorts each outcome into one of four kinds instead of
 * failing. Bundles without an outline are settled first, then one token is minted for all the
 * others. Each batch runs side by side, and the next starts a full window after the last one has
 * finished. Each result goes both into the returned map and to onEach.
 */
import { parseJson } from '../../../lib/unknown-values.ts';
import { sha256Hex } from '../../storage/sha256-hex.ts';
import type { CatalogueBundle } from './catalogue-format.ts';
import type { OfflineEndpoints } from './endpoints.ts';
import { askOffline, pause, retryAfterMs } from './offline-client.ts';
import { mintOfflineToken } from './offline-token.ts';
import { type OutlineRef, type RegionOutline, readOutlineFeature } from './outline-format.ts';

export type OutlineFetchResult =
  | { kind: 'unpublished' }
  | { kind: 'unreadable' }
  /** What came is not the outline of this build. */
  | { kind: 'refused' }
  | { kind: 'drawn'; outline: RegionOutline };

export type OutlineBundle = Pick<CatalogueBundle, 'region' | 'buildId' | 'outline'>;

export interface OutlineOptions {
  /** Ended when nobody looks at the outlines any more; those still missing are then left out. */
  signal?: AbortSignal;
  /** Told of each outline as soon as it is known. */
  onEach?(region: string, result: OutlineFetchResult): void;
  /**
   * Must give lower-case hex, because the catalogue's checksum is lower-cased when it's read.
   */
  digest?(bytes: Uint8Array<ArrayBuffer>): Promise<string>;
  pace?: { perWindow: number; windowMs: number };
}

const MAX_OUTLINE_BYTES = 8 * 1024 * 1024;
const OUTLINE_PACE = { perWindow: 8, windowMs: 10_000 };

/** Fetches the outlines of regions, no faster than the service allows. Never fails. */
export async function fetchRegionOutlines(
  endpoints: OfflineEndpoints,
  bundles: readonly OutlineBundle[],
  { signal, onEach, digest = sha256Hex, pace = OUTLINE_PACE }: OutlineOptions = {},
): Promise<Map<string, OutlineFetchResult>> {
  const results = new Map<string, OutlineFetchResult>();
  // The map is keyed by region, so a region given twice keeps its later result, while onEach hears
  // of both.
  const settle = ({ region }: OutlineBundle, result: OutlineFetchResult) => {
    results.set(region, result);
    onEach?.(region, result);
  };
  const published = bundles.filter((bundle) => bundle.outline !== null);
  for (const bundle of bundles) if (!bundle.outline) settle(bundle, { kind: 'unpublished' });
  if (published.length === 0) return results;

  const regions = published.map(({ region }) => region);
  // Without a token no outline can be asked for, so each published one becomes unreadable below,
  // and the waits between batches are skipped.
  const token = await mintOfflineToken(endpoints, regions).catch(() => null);
  const { perWindow, windowMs } = pace;
  // With 17 outlines and 8 in a window, batches start at 0, 8 and 16.
  for (let at = 0; at < published.length; at += perWindow) {
    if (at > 0 && token !== null) await pause(windowMs);
    // Checked after the wait, so an abort during it still keeps the next batch from going out.
    if (signal?.aborted) return results;
    await Promise.all(
      published.slice(at, at + perWindow).map(async (bundle) => {
        // The filter above has removed the bundles with a null outline, which the type doesn't
        // show.
        const { href } = bundle.outline as OutlineRef;
        const ask = () => askOffline(endpoints, href, { token: token ?? '' });
        const result =
          token === null
            ? ({ kind: 'unreadable' } as const)
            : await fetchOutline(bundle, { ask, digest, windowMs });
        settle(bundle, result);
      }),
    );
  }
  return results;
}

interface OneOutline {
  ask(): Promise<Response>;
  digest(bytes: Uint8Array<ArrayBuffer>): Promise<string>;
  windowMs: number;
}

async function fetchOutline(
  { region, buildId, outline: ref }: OutlineBundle,
  { ask, digest, windowMs }: OneOutline,
): Promise<OutlineFetchResult> {
  try {
    let answer = await ask();
    // One more try after the wait; a second 429 falls through to unreadable.
    if (answer.status === 429) {
      await pause(retryAfterMs(answer, windowMs));
      answer = await ask();
    }
    if (answer.status === 404) return { kind: 'unpublished' };
    if (!answer.ok) return { kind: 'unreadable' };
    // The header may be missing. When it names another build, the body needn't be read at all.
    const sentBuild = answer.headers.get('x-zavo-build-id');
    if (sentBuild !== null && sentBuild !== buildId) return { kind: 'refused' };
    const bytes = new Uint8Array(await answer.arrayBuffer());
    const isSound = bytes.length > 0 && bytes.length <= MAX_OUTLINE_BYTES;
    // The checksum is taken over the bytes as they came, before they are decoded or parsed.
    if (!isSound || (await digest(bytes)) !== ref?.sha256) return { kind: 'refused' };
    const feature = parseJson(new TextDecoder().decode(bytes));
    const outline = readOutlineFeature(feature, region, buildId);
    return outline ? { kind: 'drawn', outline } : { kind: 'refused' };
  } catch {
    return { kind: 'unreadable' };
  }
}

/*
 * Keeps the outlines of the catalogue's regions in step with what is wanted. One effect opens a
 * stretch, an abort signal that lasts while the hook is enabled and has endpoints; a second
 * fetches, within that stretch, each outline neither known nor under way; a third drops unreadable
 * results when the line may be back, which makes the second fetch them again. The returned map is
 * derived from the known results, which outlive a stretch.
 */
import { useEffect, useMemo, useState } from 'react';
import { onLineMaybeBack } from '../../device/line-back.ts';
import type { CatalogueBundle } from '../service/catalogue-format.ts';
import type { OfflineEndpoints } from '../service/endpoints.ts';
import type { fetchRegionOutlines, OutlineFetchResult } from '../service/region-outlines.ts';
import type { OutlineState } from './outline-state.ts';

export type OutlineFetcher = typeof fetchRegionOutlines;

interface Wanted {
  endpoints: OfflineEndpoints | null;
  /** Null while the catalogue is not there. */
  regions: readonly CatalogueBundle[] | null;
  enabled: boolean;
  fetcher?: OutlineFetcher;
}

/**
 * The module is loaded on the first call; the imports above take only types from it.
 */
const loadFetcher: OutlineFetcher = async (...call) =>
  (await import('../service/region-outlines.ts')).fetchRegionOutlines(...call);

/** Differs for each build of a region and each outline of a build, which are fetched apart. */
const outlineKey = ({ region, buildId, outline }: CatalogueBundle): string =>
  [region, buildId, outline?.sha256 ?? 'none'].join('\0');

const isUnread = ({ kind }: OutlineFetchResult): boolean => kind === 'unreadable';

/** The outlines of regions by region, each fetched once while they are wanted. */
export function useRegionOutlines({
  endpoints,
  regions,
  enabled,
  fetcher = loadFetcher,
}: Wanted): ReadonlyMap<string, OutlineState> {
  const [known, setKnown] = useState<ReadonlyMap<string, OutlineFetchResult>>(new Map());
  // A set changed in place and kept for the life of the hook: adding a key must not cause a
  // render, yet later runs of the effect have to see it.
  const [fetching] = useState(() => new Set<string>());
  /** Ends with the view of the chart; what is under way then is given up. */
  const [stretch, setStretch] = useState<AbortSignal | null>(null);

  useEffect(() => {
    if (!enabled || !endpoints) return;
    const current = new AbortController();
    setStretch(current.signal);
    return () => {
      current.abort();
      // Aborted requests no longer remove their own keys, so without this the next stretch would
      // take them for still under way and never ask again.
      fetching.clear();
      setStretch(null);
    };
  }, [enabled, endpoints, fetching]);

  useEffect(() => {
    if (!stretch || !endpoints || !regions) return;
    const batch = regions.filter((region) => {
      const key = outlineKey(region);
      return region.outline && !known.has(key) && !fetching.has(key);
    });
    if (batch.length === 0) return;
    // Results come back by region name. This remembers which build was asked for, so that an
    // answer isn't filed under a newer build if the catalogue changes meanwhile.
    const keys = new Map(batch.map((region) => [region.region, outlineKey(region)]));
    for (const key of keys.values()) fetching.add(key);
    const settle = (results: Iterable<readonly [string, OutlineFetchResult]>) => {
      if (stretch.aborted) return;
      setKnown((before) => {
        const next = new Map(before);
        for (const [region, result] of results) {
          const key = keys.get(region);
          // The first result stays: what came through onEach is not overwritten when the whole
          // batch settles.
          if (key && !next.has(key)) next.set(key, result);
        }
        return next;
      });
    };
    const onEach = (region: string, result: OutlineFetchResult) => settle([[region, result]]);
    void fetcher(endpoints, batch, { signal: stretch, onEach })
      .catch(() => new Map<string, OutlineFetchResult>())
      .then((results) => {
        // After an abort the set has been cleared and may already hold the same keys for the next
        // stretch, so they are left alone.
        if (!stretch.aborted) for (const key of keys.values()) fetching.delete(key);
        // Regions without a result, which after a failed call can be the whole batch, become
        // unreadable instead of loading for ever.
        settle(
          batch.map(
            ({ region }) => [region, results.get(region) ?? { kind: 'unreadable' }] as const,
          ),
        );
      });
  }, [stretch, endpoints, regions, known, fetching, fetcher]);

  const isMissingSome = [...known.values()].some(isUnread);
  useEffect(() => {
    if (!stretch || !isMissingSome) return;
    return onLineMaybeBack(() =>
      setKnown((before) => new Map([...before].filter(([, result]) => !isUnread(result)))),
    );
  }, [stretch, isMissingSome]);

  return useMemo(
    () =>
      new Map(
        (regions ?? []).map((region) => [
          region.region,
          region.outline
            ? (known.get(outlineKey(region)) ?? ({ kind: 'loading' } as const))
            : ({ kind: 'unpublished' } as const),
        ]),
      ),
    [regions, known],
  );
}

/*
 * Reduces the outline states of a choice's regions to one. The checks run in order: no states, a
 * lone state passed through, something still pending, then failures; outlines are united only when
 * none of these applied.
 */
import type { OutlineBox } from '../service/catalogue-values.ts';
import type { RegionOutline } from '../service/outline-format.ts';
import type { OutlineFetchResult } from '../service/region-outlines.ts';

export type OutlineState = { kind: 'loading' } | OutlineFetchResult;

const WORST_FIRST = ['refused', 'unreadable', 'unpublished'] as const;

/** One state for a choice of several regions: its sentence, and the box to bring into view. */
export function mergeOutlines(
  choiceId: string,
  states: readonly (OutlineState | null)[],
): OutlineState {
  if (states.length === 0) return { kind: 'unpublished' };
  const [first] = states;
  if (states.length === 1) return first ?? { kind: 'loading' };
  if (states.some((state) => !state || state.kind === 'loading')) return { kind: 'loading' };
  // The list's order decides, not the regions' order: refused beside unpublished gives refused.
  // One such region is enough to withhold the outlines that the others have.
  const kind = WORST_FIRST.find((each) => states.some((state) => state?.kind === each));
  if (kind) return { kind };
  const outlines = states.flatMap((state) => (state?.kind === 'drawn' ? state.outline : []));
  return { kind: 'drawn', outline: unite(choiceId, outlines) };
}

const unite = (region: string, outlines: readonly RegionOutline[]): RegionOutline => ({
  region,
  buildId: outlines[0]?.buildId ?? '',
  polygons: outlines.flatMap(({ polygons }) => polygons),
  bbox: outlines.map(({ bbox }) => bbox).reduce(around, null),
  cellCount: outlines.reduce((sum, { cellCount }) => sum + cellCount, 0),
  cellsWithoutCoverage: outlines.flatMap(({ cellsWithoutCoverage: names }) => names),
  extent: null,
  tier: outlines.every(({ tier }) => tier === 'detail') ? 'detail' : 'extent',
});

function around(one: OutlineBox | null, other: OutlineBox | null): OutlineBox | null {
  // A null box adds nothing, and the reduce starts from null, so the result is null only when no
  // outline has a box.
  if (!one || !other) return one ?? other;
  return [
    Math.min(one[0], other[0]),
    Math.min(one[1], other[1]),
    Math.max(one[2], other[2]),
    Math.max(one[3], other[3]),
  ];
}

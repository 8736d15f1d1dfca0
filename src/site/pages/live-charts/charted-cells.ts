import counts from './cell-counts.json';
import type { ScaleBand } from './coverage-layers.ts';

/** How many cells the charts have and what they cover. A build can name a file with the counts of its own charts. */

const BLURBS: Readonly<Record<ScaleBand, string>> = {
  Overview: 'Ocean passages and the shape of an entire coast.',
  General: 'Coastwise passages between major landfalls.',
  Coastal: 'Along the coast, offshore of the approaches.',
  Approach: 'Approaching a harbour, an inlet or a strait.',
  Harbor: 'Inside the harbour, and at the berth.',
};

export const SCALE_BANDS = (Object.keys(BLURBS) as ScaleBand[]).map((id) => ({
  id,
  label: id === 'Harbor' ? 'Harbour' : id,
  blurb: BLURBS[id],
  cells: counts.bands[id],
}));

export const CURRENT_CELL_COUNT = SCALE_BANDS.reduce((sum, { cells }) => sum + cells, 0);
export const OUTLINELESS_CELL_COUNT = counts.withoutOutline;

export const CHART_SOURCES = [{ id: 'NOAA_ENC', cells: CURRENT_CELL_COUNT }] as const;

/** By name; none where the charts are a few cells. */
export const CHARTED_TERRITORIES: readonly { id: string; label: string }[] = counts.territories;

export const grouped = (count: number): string => count.toLocaleString('en-US');

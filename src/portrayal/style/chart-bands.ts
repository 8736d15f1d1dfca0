import type { NavigationalPurpose } from './navigational-purposes.ts';

/** The scales of charts that a mariner chooses from, coarse to fine. */
export const CHART_BAND_ORDER = ['Overview', 'General', 'Coastal', 'Approach', 'Harbor'] as const;
export type ChartBand = (typeof CHART_BAND_ORDER)[number];

interface BandZooms {
  label: string;
  minZoom: number;
  maxZoom: number;
  defaultZoom: number;
}

export const CHART_BANDS: Readonly<Record<ChartBand, BandZooms>> = {
  Overview: { label: 'Overview', minZoom: 4, maxZoom: 8, defaultZoom: 6 },
  General: { label: 'General', minZoom: 7, maxZoom: 10, defaultZoom: 8 },
  Coastal: { label: 'Coastal', minZoom: 9, maxZoom: 12, defaultZoom: 10 },
  Approach: { label: 'Approach', minZoom: 11, maxZoom: 14, defaultZoom: 12 },
  Harbor: { label: 'Harbor', minZoom: 13, maxZoom: 18, defaultZoom: 14 },
};

export const CHART_BAND_PURPOSES: Readonly<Record<ChartBand, readonly NavigationalPurpose[]>> = {
  Overview: ['1'],
  General: ['2'],
  Coastal: ['3'],
  Approach: ['4'],
  Harbor: ['5', '6'],
};

/** A band's own purposes and all coarser ones, which fill its gaps. */
export const CHART_BAND_CUMULATIVE_PURPOSES: Readonly<
  Record<ChartBand, readonly NavigationalPurpose[]>
> = {
  Overview: ['1'],
  General: ['1', '2'],
  Coastal: ['1', '2', '3'],
  Approach: ['1', '2', '3', '4'],
  Harbor: ['1', '2', '3', '4', '5', '6'],
};

export const CHART_BAND_COLOURS: Readonly<Record<ChartBand, string>> = {
  Overview: '#1d4667',
  General: '#497ce9',
  Coastal: '#13abf1',
  Approach: '#32d2ad',
  Harbor: '#b4e543',
};

/** The bands that suit a zoom, the finer first. */
export function bandsForZoom(zoom: number): ChartBand[] {
  if (zoom >= 11) return ['Harbor', 'Approach'];
  if (zoom >= 9) return ['Approach', 'Coastal'];
  if (zoom >= 7) return ['Coastal', 'General'];
  if (zoom >= 5) return ['General', 'Overview'];
  return ['Overview'];
}

export function isChartBand(band: unknown): band is ChartBand {
  return CHART_BAND_ORDER.some((known) => known === band);
}

import type { ScaleBand } from './coverage-layers.ts';

/** How many cells the charts have and what they cover, as of this build. */

export const CURRENT_CELL_COUNT = 6944;
export const OUTLINELESS_CELL_COUNT = 3;

export const CHART_SOURCES = [{ id: 'NOAA_ENC', cells: CURRENT_CELL_COUNT }] as const;

export const SCALE_BANDS: readonly {
  id: ScaleBand;
  label: string;
  blurb: string;
  cells: number;
}[] = [
  {
    id: 'Overview',
    label: 'Overview',
    blurb: 'Ocean passages and the shape of an entire coast.',
    cells: 15,
  },
  {
    id: 'General',
    label: 'General',
    blurb: 'Coastwise passages between major landfalls.',
    cells: 83,
  },
  {
    id: 'Coastal',
    label: 'Coastal',
    blurb: 'Along the coast, offshore of the approaches.',
    cells: 233,
  },
  {
    id: 'Approach',
    label: 'Approach',
    blurb: 'Approaching a harbour, an inlet or a strait.',
    cells: 2201,
  },
  {
    id: 'Harbor',
    label: 'Harbour',
    blurb: 'Inside the harbour, and at the berth.',
    cells: 4412,
  },
];

export const CHARTED_TERRITORIES: readonly { id: string; label: string }[] = [
  { id: 'antarctica', label: 'Antarctica' },
  { id: 'panama', label: 'Panama — Caribbean approaches to the canal' },
  { id: 'samoa', label: 'American Samoa' },
  { id: 'marianas', label: 'Guam & the Northern Mariana Islands' },
  { id: 'outlying', label: 'US Minor Outlying Islands' },
  { id: 'usvi', label: 'US Virgin Islands' },
  { id: 'puerto-rico', label: 'Puerto Rico' },
  { id: 'hawaii', label: 'Hawaii & Midway' },
  { id: 'alaska', label: 'Alaska — the Aleutians, the Bering Sea and the Arctic coast' },
  { id: 'great-lakes', label: 'The Great Lakes & the St. Lawrence Seaway' },
];

export const grouped = (count: number): string => count.toLocaleString('en-US');

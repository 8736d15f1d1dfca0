/** The invented chart cells. The third character of a name is its navigational purpose. */
export interface Cell {
  name: string;
  purpose: number;
  west: number;
  south: number;
  east: number;
  north: number;
  /** Degrees between the points of its survey; its edges and those of finer cells lie on them. */
  step: number;
  /** Depth contours in metres, shoalest first. */
  contours: readonly number[];
  /** Metres between soundings, about. */
  spacing: number;
  /** Denominator of the scale it is drawn for. */
  scale: number;
}

export const CELLS: readonly Cell[] = [
  {
    name: 'ZV1AT01M',
    purpose: 1,
    west: -74,
    south: 39.2,
    east: -64,
    north: 45.4,
    step: 0.02,
    contours: [0, 20, 50, 100, 200, 1000, 2000],
    spacing: 42_000,
    scale: 3_000_000,
  },
  {
    name: 'ZV2GM01M',
    purpose: 2,
    west: -72.4,
    south: 40.6,
    east: -68,
    north: 44,
    step: 0.01,
    contours: [0, 10, 20, 50, 100, 200],
    spacing: 9_500,
    scale: 700_000,
  },
  {
    name: 'ZV3WX10M',
    purpose: 3,
    west: -71.6,
    south: 41.7,
    east: -69.8,
    north: 43.1,
    step: 0.002,
    contours: [0, 5, 10, 20, 30, 50, 100],
    spacing: 2_600,
    scale: 180_000,
  },
  {
    name: 'ZV4WX12M',
    purpose: 4,
    west: -71.1,
    south: 42.2,
    east: -70.7,
    north: 42.52,
    step: 0.0005,
    contours: [0, 2, 5, 10, 20, 30, 50],
    spacing: 640,
    scale: 50_000,
  },
  {
    name: 'ZV5WX21M',
    purpose: 5,
    west: -71.1,
    south: 42.325,
    east: -71,
    north: 42.395,
    step: 0.000125,
    contours: [0, 2, 5, 10, 20],
    spacing: 185,
    scale: 12_000,
  },
  {
    name: 'ZV5WX22M',
    purpose: 5,
    west: -71,
    south: 42.325,
    east: -70.9,
    north: 42.395,
    step: 0.000125,
    contours: [0, 2, 5, 10, 20, 30],
    spacing: 210,
    scale: 12_000,
  },
  {
    name: 'ZV5WX23M',
    purpose: 5,
    west: -71.2,
    south: 42.345,
    east: -71.1,
    north: 42.39,
    step: 0.000125,
    contours: [0, 2, 5],
    spacing: 120,
    scale: 12_000,
  },
  {
    name: 'ZV6WX31M',
    purpose: 6,
    west: -71.0675,
    south: 42.3475,
    east: -71.03,
    north: 42.3765,
    step: 0.00005,
    contours: [0, 2, 5, 10],
    spacing: 95,
    scale: 4_000,
  },
];

/** All cells are of one edition. */
export const SAMPLE_EDITION = { edition: 3, update_number: 1, issue_date: '2025-03-01' } as const;

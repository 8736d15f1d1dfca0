/** Invented forecast zones on the sample charts, and one on the water of the charts' real cell. */
export interface Water {
  id: string;
  name: string;
  type: 'coastal' | 'offshore';
  /** West, south, east and north. */
  box: readonly [number, number, number, number];
}

export const OFFICE = 'ZVO';

export const WATERS: readonly Water[] = [
  {
    id: 'ANZ971',
    name: 'Wexcombe Harbor And Approaches',
    type: 'coastal',
    box: [-71.2, 42.2, -70.85, 42.5],
  },
  {
    id: 'ANZ972',
    name: 'Coastal Waters From Penhallow Head To Marrowbone Shelf Out 25 NM',
    type: 'coastal',
    box: [-70.85, 41.7, -70.2, 42.7],
  },
  { id: 'ANZ974', name: 'Severn River Mouth', type: 'coastal', box: [-76.7, 38.7, -76.2, 39.2] },
  { id: 'ANZ991', name: 'Marrowbone Shelf', type: 'offshore', box: [-70.2, 41, -68, 43] },
];

export const waterAt = (lat: number, lon: number): Water | null =>
  WATERS.find(({ box: [west, south, east, north] }) => {
    return lon >= west && lon < east && lat >= south && lat < north;
  }) ?? null;

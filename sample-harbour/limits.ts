/*
 * Charts the sea zones of a coastal state on the cells of purpose 1. For each cell it samples
 * metresInland() on a grid of degrees, lets partition() split the grid at the zone limits, and
 * charts the resulting polygons. Land and the waters beyond the last limit take part in the split
 * but are not charted.
 */
import { type Atlas, degrees } from './atlas.ts';
import { CELLS } from './cells.ts';
import { metresInland } from './coast.ts';
import { sourceOf } from './depths.ts';
import { partition } from './partition.ts';

const NAUTICAL_MILE = 1_852;

/** Waters of the coastal state by their distance from the shore, in nautical miles. */
const ZONES = [
  { objectClass: null, to: 0 },
  { objectClass: 'TESARE', to: 12 },
  { objectClass: 'CONZNE', to: 24 },
  { objectClass: 'EXEZNE', to: 200 },
] as const;

const STEP = 0.05;

export function chartLimits(atlas: Atlas): void {
  for (const cell of CELLS.filter(({ purpose }) => purpose === 1)) {
    const columns = Math.round((cell.east - cell.west) / STEP) + 1;
    const rows = Math.round((cell.north - cell.south) / STEP) + 1;
    // The index runs along a row first: with 41 columns, 85 is column 3 of row 2.
    const inland = Float32Array.from({ length: columns * rows }, (_, at) =>
      metresInland(cell.west + (at % columns) * STEP, cell.south + Math.floor(at / columns) * STEP),
    );
    // Distances are negative at sea, so 12 miles becomes -22,224. A place 20 miles out, at
    // -37,040, meets the 24 and the 200 mile claims, so ZONES must stay ordered from the shore
    // outward.
    const { areas } = partition({
      columns,
      rows,
      claims: ZONES.map(({ to }) => ({ field: inland, from: -to * NAUTICAL_MILE })),
      groups: [...ZONES, null].map((_, i) => i),
      stretch: 0.74,
      tolerance: 0.1,
      smallest: 60,
    });
    for (const { group, rings } of areas) {
      // Group 0 is land and has a null class; the extra last group has no entry in ZONES. Both are
      // skipped.
      const objectClass = ZONES[group]?.objectClass;
      if (!objectClass) continue;
      const coordinates = rings.map((ring) =>
        ring.map(([x, y]) => [degrees(cell.west + x * STEP), degrees(cell.south + y * STEP)]),
      );
      atlas.chart(
        cell,
        objectClass,
        { type: 'Polygon', coordinates },
        {
          NATION: 'ZV',
          ...sourceOf(cell),
        },
      );
    }
  }
}

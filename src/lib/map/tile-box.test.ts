/*
 * Checks a tile's bounds against known degrees, and then which rings count as covering that tile.
 * The rings are derived from the tile's own box, moved outwards or inwards by a margin in degrees.
 */
import { expect, it } from 'vitest';
import { boxOfTile, coversTile } from './tile-box.ts';

const PLACE = { z: 4, x: 5, y: 6 };
const { west, north, east, south } = boxOfTile(PLACE);
const width = east - west;

const closed = (...corners: [number, number][]) => [...corners, corners[0]!];
const box = (margin: number) =>
  closed(
    [west - margin, north + margin],
    [east + margin, north + margin],
    [east + margin, south - margin],
    [west - margin, south - margin],
  );

it('lies where the tile service cuts its tiles', () => {
  expect([west, east]).toEqual([-67.5, -45]);
  expect(north).toBeCloseTo(40.9799, 4);
  expect(south).toBeCloseTo(21.943, 3);
});

// The rounded ring lies 22.5 / 5000 = 0.0045 degrees inside the tile and still has to count. The
// one beside it is shifted by 24.5 degrees, so it starts one degree east of the tile.
it.each([
  { area: 'one that reaches beyond it', ring: box(1), covers: true },
  { area: 'one cut at its edges, and rounded', ring: box(-width / 5000), covers: true },
  { area: 'a smaller one', ring: box(-1), covers: false },
  { area: 'one beside it', ring: box(1).map(([x, y]) => [x! + width + 2, y!]), covers: false },
  {
    area: 'one with a bay that reaches in',
    ring: [...box(1).slice(0, 2), [west + 1, (north + south) / 2 + 1], ...box(1).slice(2)],
    covers: false,
  },
])('is covered by $area: $covers', ({ ring, covers }) => {
  expect(coversTile(ring, PLACE)).toBe(covers);
});

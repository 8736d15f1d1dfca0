/*
 * Tries `simplify`, `ringArea` and `crossingLines` on small shapes whose results can be worked out
 * by hand.
 */
import { expect, it } from 'vitest';
import type { Point } from './frame.ts';
import { crossingLines, ringArea, simplify } from './lines.ts';

it('straightens a line only as far as allowed, and keeps a ring a ring', () => {
  const wavy: Point[] = [
    [0, 0],
    [1, 0.1],
    [2, 0],
    [3, 2],
    [4, 0],
  ];
  // The peak at [3, 2] is kept first, then [2, 0]; between [0, 0] and [2, 0] the second point
  // strays by only 0.1 and goes.
  expect(simplify(wavy, 0.2, 1)).toEqual([wavy[0], wavy[2], wavy[3], wavy[4]]);

  const round = Array.from({ length: 41 }, (_, i): Point => {
    // The remainder makes the last point exactly equal to the first, which rounding at a full turn
    // would not.
    const angle = ((i % 40) / 20) * Math.PI;
    return [Math.cos(angle) * 10, Math.sin(angle) * 10];
  });
  const ring = simplify(round, 0.5, 1);
  expect(ring.length).toBeLessThan(round.length / 2);
  expect(ring[0]).toEqual(ring.at(-1));
  expect(ringArea(ring) / (Math.PI * 100)).toBeGreaterThan(0.9);
});

it.each<{ what: string; lines: Point[][]; crossing: number[] }>([
  {
    what: 'two that cross',
    lines: [
      [
        [0, 0],
        [10, 10],
      ],
      [
        [0, 10],
        [10, 0],
      ],
      [
        [20, 0],
        [20, 10],
      ],
    ],
    crossing: [0, 1],
  },
  {
    what: 'two that only meet at their ends',
    lines: [
      [
        [0, 0],
        [10, 10],
      ],
      [
        [10, 10],
        [20, 0],
      ],
    ],
    crossing: [],
  },
  {
    what: 'one that crosses itself',
    lines: [
      [
        [0, 0],
        [10, 0],
        [10, 10],
        [5, -5],
      ],
    ],
    crossing: [0],
  },
])('finds $what', ({ lines, crossing }) => {
  // Squares of 3 are smaller than these lines, so one pair can meet in several of them.
  expect([...crossingLines(lines, 3)].sort()).toEqual(crossing);
});

/*
 * Checks which lines crossingLines() reports, by their index in the list.
 */
import { expect, it } from 'vitest';
import type { Point } from './frame.ts';
import { crossingLines } from './lines.ts';

// Touching at shared ends must not count, while a line may cross itself: the last case meets its
// own first segment near [6.7, 0].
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
  // A cell of 3 spreads these segments over several squares, so the lookup by square is tested
  // too.
  expect([...crossingLines(lines, 3)].sort()).toEqual(crossing);
});

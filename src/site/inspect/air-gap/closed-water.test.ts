/*
 * Checks isClosedOff against a harbour drawn with letters. gridOf blows the drawing up into
 * squares, `at` gives the middle of a letter's block, and each case puts one bridge and one
 * station to the test. Some stations stand outside the drawing, which tries the rule for water
 * that leaves the grid.
 */
import { expect, it } from 'vitest';
import { GROUND, isClosedOff, type WaterGrid } from './closed-water.ts';

const KINDS: Readonly<Record<string, number>> = {
  '#': GROUND.land,
  ' ': GROUND.water,
  '|': GROUND.barrier,
};
/**
 * The middle of a letter lies 20 squares from its edge, beyond the 12 within which a bridge finds
 * water, so a bridge deep in land letters finds none.
 */
const SCALE = 40;

/** A small drawing, each letter many squares wide. */
function gridOf(rows: readonly string[]): WaterGrid {
  // The grid is square, so a drawing needs as many letters in a row as it has rows.
  const side = rows.length * SCALE;
  const ground = new Uint8Array(side * side);
  for (let index = 0; index < ground.length; index += 1) {
    const row = rows[Math.floor(index / side / SCALE)]!;
    ground[index] = KINDS[row[Math.floor((index % side) / SCALE)]!]!;
  }
  return { side, ground };
}

/**
 * Column -9 and row 1 give x -340 and y 60, which is west of the grid.
 */
const at = (x: number, y: number) => ({ x: (x + 0.5) * SCALE, y: (y + 0.5) * SCALE });

// The sea lies to the west, a lake behind a lock to the east, and a dock beside the river.
const HARBOUR = gridOf([
  '  ####', //
  '  ####',
  '   |  ',
  '  ##  ',
  '    |#',
  '  ####',
]);

it.each([
  { what: 'a lake behind a lock', bridge: at(5, 2), station: at(0, 0), isClosed: true },
  {
    what: 'the same, from a station further off',
    bridge: at(5, 3),
    station: at(-9, 1),
    isClosed: true,
  },
  { what: 'the sea beside the lock', bridge: at(2, 2), station: at(0, 5), isClosed: false },
  {
    what: 'the sea, with the lock on the way ashore',
    bridge: at(1, 2),
    station: at(-9, 2),
    isClosed: false,
  },
  {
    what: 'a river that a gate beside it leaves open',
    bridge: at(3, 4),
    station: at(0, 0),
    isClosed: false,
  },
  { what: 'land far from any water', bridge: at(4, 0), station: at(0, 0), isClosed: false },
])('$what', ({ bridge, station, isClosed }) => {
  expect(isClosedOff(HARBOUR, bridge, station)).toBe(isClosed);
});

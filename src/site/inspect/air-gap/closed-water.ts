/** Land, water, and what closes water: a lock, a gate or a dam. */
export const GROUND = { land: 0, water: 1, barrier: 2 } as const;

/** A piece of the chart in small squares, row by row from the north-west. */
export interface WaterGrid {
  /** Squares in a row; there are as many rows. */
  side: number;
  ground: Uint8Array;
}

interface Square {
  x: number;
  y: number;
}

/** A bridge is pressed on its span, and a tide station stands on a pier. */
const WATER_WITHIN = 12;
const STATION_WITHIN = 30;

/**
 * Whether something closes the water on the way from a place to where the tide is measured. A lock that
 * merely lies near closes nothing: the tide gets past it.
 */
export function isClosedOff(grid: WaterGrid, from: Square, station: Square): boolean {
  const start = nearestWater(grid, from);
  if (start === null) return false;
  const free = spread(grid, start, GROUND.water);
  const all = spread(grid, start, GROUND.barrier);
  const reaches = (reached: Uint8Array) => nearestSquare(grid, reached, station);
  if (isWithin(grid, station)) {
    if (reaches(free) <= STATION_WITHIN) return false;
    if (reaches(all) <= STATION_WITHIN) return true;
  }
  // The water leaves the grid towards the station, on this side of the barrier or beyond it.
  const leaves = (reached: Uint8Array) => nearestSquare(grid, reached, station, isAtEdge);
  return leaves(all) + STATION_WITHIN < leaves(free);
}

const isWithin = ({ side }: WaterGrid, { x, y }: Square): boolean =>
  x >= 0 && y >= 0 && x < side && y < side;

const isAtEdge = (side: number, x: number, y: number): boolean =>
  x === 0 || y === 0 || x === side - 1 || y === side - 1;

function nearestWater({ side, ground }: WaterGrid, from: Square): number | null {
  let nearest: number | null = null;
  let least = WATER_WITHIN;
  for (let index = 0; index < ground.length; index += 1) {
    if (ground[index] !== GROUND.water) continue;
    const away = Math.hypot((index % side) - from.x, Math.floor(index / side) - from.y);
    if (away >= least) continue;
    nearest = index;
    least = away;
  }
  return nearest;
}

/** All squares that can be reached over water, and past barriers where `most` says so. */
function spread({ side, ground }: WaterGrid, start: number, most: number): Uint8Array {
  const reached = new Uint8Array(ground.length);
  const open = [start];
  reached[start] = 1;
  for (let at = open.pop(); at !== undefined; at = open.pop()) {
    const x = at % side;
    const beside = [at - side, at + side, x > 0 ? at - 1 : -1, x < side - 1 ? at + 1 : -1];
    for (const next of beside) {
      const kind = ground[next] ?? GROUND.land;
      if (kind === GROUND.land || kind > most || reached[next] === 1) continue;
      reached[next] = 1;
      open.push(next);
    }
  }
  return reached;
}

/** How far the nearest reached square is from a place, in squares. */
function nearestSquare(
  { side }: WaterGrid,
  reached: Uint8Array,
  { x, y }: Square,
  counts: (side: number, x: number, y: number) => boolean = () => true,
): number {
  let least = Number.POSITIVE_INFINITY;
  for (let index = 0; index < reached.length; index += 1) {
    if (reached[index] !== 1) continue;
    const [column, row] = [index % side, Math.floor(index / side)];
    if (counts(side, column, row)) least = Math.min(least, Math.hypot(column - x, row - y));
  }
  return least;
}

/*
 * Answers how far a place lies from the world map's shore, in metres, positive on land and
 * negative at sea. The first call reads the land and builds a grid of signed distances that the
 * module keeps; later calls just interpolate in it. The size of a distance comes from shore points
 * that are seeded beside the shore and handed on across the grid, its sign from counting shore
 * crossings along a row. The map is in degrees, but distances are compared in metres of the
 * harbour's frame.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { MultiPolygon, Polygon, Position } from 'geojson';
import { feature } from 'topojson-client';
import type { Topology } from 'topojson-specification';
import { toX, toY } from './frame.ts';

/**
 * Far from the invented harbour the shore follows the world map (Natural Earth), so that the coarse
 * charts join the basemap around them without a step.
 */
const REGION = { west: -75, south: 38, east: -63, north: 46.4, step: 0.01 } as const;
/**
 * Both borders carry grid points, hence the one more: 12 degrees at 0.01 make 1201 columns, and
 * 8.4 degrees make 841 rows. Rounding absorbs the error of the division.
 */
const COLUMNS = Math.round((REGION.east - REGION.west) / REGION.step) + 1;
const ROWS = Math.round((REGION.north - REGION.south) / REGION.step) + 1;

let grid: Float32Array | null = null;

/** Metres to the world map's shore, positive on land. */
export function metresInland(lon: number, lat: number): number {
  grid ??= shoreDistances();
  // The curve reads one neighbour before the place and two after it. At most 1201 - 2.001 =
  // 1198.999 is let through, so i is 1198 and i + 2 is 1200, the last column. Places outside the
  // region get the value near its border.
  const column = Math.min(Math.max((lon - REGION.west) / REGION.step, 1), COLUMNS - 2.001);
  const row = Math.min(Math.max((lat - REGION.south) / REGION.step, 1), ROWS - 2.001);
  const i = Math.floor(column);
  const j = Math.floor(row);
  const u = column - i;
  let sum = 0;
  for (let k = -1; k <= 2; k++) {
    // Four rows are interpolated from west to east first, then their results from south to north.
    const at = (j + k) * COLUMNS + i;
    const across = cubic(grid[at - 1]!, grid[at]!, grid[at + 1]!, grid[at + 2]!, u);
    sum += across * cubicWeight(k, row - j);
  }
  return sum;
}

function cubic(a: number, b: number, c: number, d: number, t: number): number {
  return (
    a * cubicWeight(-1, t) + b * cubicWeight(0, t) + c * cubicWeight(1, t) + d * cubicWeight(2, t)
  );
}

/** Weight of the neighbour `k` in a smooth curve through the neighbours of 0 and 1. */
function cubicWeight(k: number, t: number): number {
  // These are the Catmull-Rom weights. They add up to 1 and give back the grid's own value at t =
  // 0; halfway, at t = 0.5, they are -0.0625, 0.5625, 0.5625 and -0.0625.
  if (k === -1) return t * (-0.5 + t * (1 - 0.5 * t));
  if (k === 0) return 1 + t * t * (-2.5 + 1.5 * t);
  if (k === 1) return t * (0.5 + t * (2 - 1.5 * t));
  return t * t * (-0.5 + 0.5 * t);
}

function shoreDistances(): Float32Array {
  const rings = landRings();
  const nearest = seedNearestShore(rings);
  sweep(nearest);
  const crossings = shoreCrossings(rings);
  const distances = new Float32Array(COLUMNS * ROWS);
  for (let j = 0; j < ROWS; j++) {
    const y = toY(REGION.south + j * REGION.step);
    let next = 0;
    let onLand = false;
    for (let i = 0; i < COLUMNS; i++) {
      const lon = REGION.west + i * REGION.step;
      // An odd number of crossings to the west means land. Past the last crossing the entry is
      // undefined, the comparison is false and the loop ends.
      while (crossings[j]![next]! < lon) {
        onLand = !onLand;
        next++;
      }
      const at = j * COLUMNS + i;
      const dx = nearest.x[at]! - toX(lon);
      const dy = nearest.y[at]! - y;
      const gap = Math.sqrt(dx * dx + dy * dy);
      distances[at] = onLand ? gap : -gap;
    }
  }
  return distances;
}

function landRings(): Position[][] {
  const file = createRequire(import.meta.url).resolve('world-atlas/land-10m.json');
  const world = JSON.parse(readFileSync(file, 'utf8')) as Topology;
  const land = feature(world, world.objects.land!);
  const shapes = land.type === 'FeatureCollection' ? land.features : [land];
  // Outer rings and holes end up in one flat list, since a hole flips land and sea just as an
  // outer ring does. A ring with one point near the region is kept whole, because crossings west
  // of the grid also count for the first column.
  return shapes
    .map((shape) => shape.geometry as Polygon | MultiPolygon)
    .flatMap((g) => (g.type === 'Polygon' ? [g.coordinates] : g.coordinates))
    .flat()
    .filter((ring) => ring.some(([lon, lat]) => nearRegion(lon!, lat!)));
}

function nearRegion(lon: number, lat: number): boolean {
  return (
    lon > REGION.west - 1 &&
    lon < REGION.east + 1 &&
    lat > REGION.south - 1 &&
    lat < REGION.north + 1
  );
}

interface Nearest {
  x: Float64Array;
  y: Float64Array;
}

/** Gives every grid point beside the shore its nearest point of the shore. */
function seedNearestShore(rings: readonly Position[][]): Nearest {
  // 1e9 marks a point that knows no shore yet. It is so far off that the first real offer wins,
  // and ask passes no such value on.
  const nearest: Nearest = {
    x: new Float64Array(COLUMNS * ROWS).fill(1e9),
    y: new Float64Array(COLUMNS * ROWS).fill(1e9),
  };
  for (const ring of rings) {
    for (let k = 1; k < ring.length; k++) {
      const [ax, ay] = ring[k - 1] as [number, number];
      const [bx, by] = ring[k] as [number, number];
      if (!nearRegion(ax, ay) && !nearRegion(bx, by)) continue;
      // Pieces are at most a quarter of a grid step long, so the shore skips no cell by much:
      // 0.009 degrees give 4 pieces. Two equal points give 0 and are raised to 1. The end point is
      // left out, as the next segment starts with it.
      const pieces = Math.ceil(Math.hypot(bx - ax, by - ay) / (REGION.step / 4)) || 1;
      for (let piece = 0; piece < pieces; piece++) {
        const lon = ax + ((bx - ax) * piece) / pieces;
        const lat = ay + ((by - ay) * piece) / pieces;
        const i = Math.floor((lon - REGION.west) / REGION.step);
        const j = Math.floor((lat - REGION.south) / REGION.step);
        for (let dj = 0; dj <= 1; dj++) {
          for (let di = 0; di <= 1; di++) offer(nearest, i + di, j + dj, toX(lon), toY(lat));
        }
      }
    }
  }
  return nearest;
}

/** Hands the nearest shore points on from neighbour to neighbour, twice over the whole grid. */
function sweep(nearest: Nearest): void {
  for (let pass = 0; pass < 2; pass++) {
    // On the way up a point asks its own row and the one below, which is already done; on the way
    // down, the one above. Running along a row in both directions lets shore points travel east as
    // well as west.
    for (let j = 0; j < ROWS; j++) {
      for (let i = 0; i < COLUMNS; i++) ask(nearest, i, j, -1);
      for (let i = COLUMNS - 1; i >= 0; i--) ask(nearest, i, j, -1);
    }
    for (let j = ROWS - 1; j >= 0; j--) {
      for (let i = COLUMNS - 1; i >= 0; i--) ask(nearest, i, j, 1);
      for (let i = 0; i < COLUMNS; i++) ask(nearest, i, j, 1);
    }
  }
}

function ask(nearest: Nearest, i: number, j: number, rowStep: number): void {
  for (let di = -1; di <= 1; di++) {
    for (let dj = 0; dj <= 1; dj++) {
      const column = i + di;
      const row = j + dj * rowStep;
      if (column < 0 || row < 0 || column >= COLUMNS || row >= ROWS) continue;
      const from = row * COLUMNS + column;
      if (nearest.x[from]! < 1e9) offer(nearest, i, j, nearest.x[from]!, nearest.y[from]!);
    }
  }
}

function offer(nearest: Nearest, i: number, j: number, x: number, y: number): void {
  if (i < 0 || j < 0 || i >= COLUMNS || j >= ROWS) return;
  const at = j * COLUMNS + i;
  const hereX = toX(REGION.west + i * REGION.step);
  const hereY = toY(REGION.south + j * REGION.step);
  const now = (nearest.x[at]! - hereX) ** 2 + (nearest.y[at]! - hereY) ** 2;
  // Compared in metres, because a degree of longitude is shorter here than one of latitude. On a
  // tie the earlier point stays.
  if ((x - hereX) ** 2 + (y - hereY) ** 2 < now) {
    nearest.x[at] = x;
    nearest.y[at] = y;
  }
}

/** For each row of the grid the longitudes at which it crosses the shore, from west to east. */
function shoreCrossings(rings: readonly Position[][]): number[][] {
  const rows = Array.from({ length: ROWS }, (): number[] => []);
  /** Rows are taken a hair higher, so that none runs through a corner of the shore. */
  const rowOf = (lat: number) => (lat - REGION.south - 1e-7) / REGION.step;
  for (const ring of rings) {
    for (let k = 1; k < ring.length; k++) {
      const [ax, ay] = ring[k - 1] as [number, number];
      const [bx, by] = ring[k] as [number, number];
      const low = Math.min(rowOf(ay), rowOf(by));
      const high = Math.max(rowOf(ay), rowOf(by));
      // The lower end counts and the upper does not, so a corner shared by two rising segments is
      // counted once. A segment from 3.2 to 5.7 crosses rows 4 and 5. A level segment has equal
      // ends and yields no row, which keeps the division below from dividing by zero.
      for (let j = Math.max(0, Math.ceil(low)); j < Math.min(ROWS, high); j++) {
        const lat = REGION.south + j * REGION.step + 1e-7;
        rows[j]!.push(ax + ((bx - ax) * (lat - ay)) / (by - ay));
      }
    }
  }
  // The walk in shoreDistances needs them ascending; without the comparison function they would be
  // sorted as text.
  for (const row of rows) row.sort((a, b) => a - b);
  return rows;
}

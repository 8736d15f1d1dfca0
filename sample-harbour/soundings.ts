/*
 * Picks the depth figures for one chart cell and writes them into the atlas as a single SOUNDG
 * feature group. The ground's height grid is cut into staggered squares that each offer at most
 * one candidate, clear of contours and of unsounded areas. Candidates that disagree with the depth
 * areas already in the atlas are dropped, and the rest are thinned to an even distance, shoalest
 * first. The cell's depth areas must therefore be charted before its soundings.
 */
import { type Atlas, at } from './atlas.ts';
import type { Cell } from './cells.ts';
import { type Ground, scaleLimit, sourceOf } from './depths.ts';
import { distance, type Point, toLat, toLon, toX, toY } from './frame.ts';
import { ringHolds } from './lines.ts';
import { chance } from './noise.ts';
import { DREDGED, UNSURVEYED } from './plan.ts';
import { depthInside, outline } from './shapes.ts';

/**
 * The place is in metres on the local plane, and the depth counts downwards, so it is positive
 * under water.
 */
interface Sounding {
  place: Point;
  depth: number;
}

/**
 * Soundings as a hydrographer picks them: the shoalest of its surroundings first, then evenly spread
 * ones. None lies so near a contour that its figure could seem to stand on the wrong side.
 */
export function chartSoundings(atlas: Atlas, ground: Ground): void {
  const { cell } = ground;
  const name = atlas.reserve(cell);
  const limit = { SCAMIN: scaleLimit(cell), ...sourceOf(cell) };
  // Reads the depth areas at this moment; if the cell had none yet, no candidate would pass.
  const isShown = chartedDepths(atlas, cell);
  // Filtering comes before spreading, or a candidate that is dropped later would already have
  // pushed out its neighbours.
  const fitting = candidates(ground).filter(isShown);
  for (const { place, depth } of spread(fitting, cell.spacing * 0.68)) {
    atlas.chart(cell, 'SOUNDG', at(place), { ...limit, depth }, name);
  }
}

/** Small pools and humps are not charted: a figure from one would contradict the area around it. */
function chartedDepths(atlas: Atlas, cell: Cell): (sounding: Sounding) => boolean {
  const areas = (atlas.files().get(cell.name) ?? []).flatMap(({ geometry, properties }) => {
    if (properties.DRVAL2 === undefined || geometry.type !== 'Polygon') return [];
    const rings = geometry.coordinates as [number, number][][];
    const [from, to] = [Number(properties.DRVAL1), Number(properties.DRVAL2)];
    return [{ rings, box: outline(rings[0]!), from, to }];
  });
  return ({ place, depth }) => {
    const lon = toLon(place[0]);
    const lat = toLat(place[1]);
    return areas.some(({ rings, box, from, to }) => {
      // Both ends count, so a depth of 10 fits an area of 5 to 10 as well as one of 10 to 20.
      if (depth < from || depth > to) return false;
      if (lon < box.west || lon > box.east || lat < box.south || lat > box.north) return false;
      // Exactly one ring means inside the outer ring and in no hole; a point in a hole is held by
      // two.
      return rings.filter((ring) => ringHolds(ring, lon, lat)).length === 1;
    });
  };
}

/** Dredged and unsurveyed areas have no soundings. */
const UNSOUNDED = [UNSURVEYED, ...DREDGED.map(({ shape }) => shape)];

/** One for each square of the sounding net: mostly its shoalest point, now and then its deepest. */
function candidates({ cell, columns, rows, heights, quays }: Ground): Sounding[] {
  // The grid step is in degrees, so metres become grid points by a different factor each way.
  const across = Math.max(3, Math.round(cell.spacing / (cell.step * 82_270)));
  const up = Math.max(3, Math.round(cell.spacing / (cell.step * 111_132)));
  const found: Sounding[] = [];
  for (let j = 0; j * up < rows; j++) {
    // Odd rows are shifted half a square east, so they need a square at -1 to fill their western
    // edge.
    for (let i = -1; i * across < columns; i++) {
      const shift = j % 2 ? across >> 1 : 0;
      const wantsDeep = chance(i, j, cell.purpose) < 0.14;
      let best = -1;
      const south = Math.floor(j * up + chance(i, j, 50) * 0.4 * up) + 1;
      const west = Math.floor(i * across + shift + chance(i, j, 51) * 0.4 * across) + 1;
      for (let row = south; row < Math.min(south + 0.6 * up, rows - 1); row++) {
        for (let column = west; column < west + 0.6 * across; column++) {
          // The outer columns are skipped because the contour test reads all eight neighbours and
          // would wrap into another row.
          if (column < 1 || column >= columns - 1) continue;
          const here = row * columns + column;
          if (heights[here]! > -0.3 || quays[here]! > -15) continue;
          // With a best of -5 m, a point at -4 m replaces it when the shoalest is wanted and is
          // skipped when the deepest is.
          if (best >= 0 && heights[here]! > heights[best]! === wantsDeep) continue;
          if (isBesideContour(cell, heights, here, columns)) continue;
          best = here;
        }
      }
      if (best < 0) continue;
      const x = toX(cell.west + (best % columns) * cell.step);
      const y = toY(cell.south + Math.floor(best / columns) * cell.step);
      if (UNSOUNDED.some((shape) => depthInside(shape, x, y, 100) > -30)) continue;
      found.push({ place: [x, y], depth: rounded(-heights[best]!) });
    }
  }
  return found;
}

function isBesideContour(cell: Cell, heights: Float32Array, at: number, columns: number): boolean {
  // Counts the contours a depth has reached: with levels 5, 10 and 20, 12 m gives 2 and a
  // neighbour at 9.8 m gives 1, so the point is refused.
  const band = (metres: number) => cell.contours.filter((level) => -metres >= level).length;
  const here = band(heights[at]!);
  return [-columns - 1, -columns, -columns + 1, -1, 1, columns - 1, columns, columns + 1].some(
    (step) => band(heights[at + step]!) !== here,
  );
}

/** Rounded down, as on charts. */
function rounded(metres: number): number {
  // 12.37 becomes 12.3 and 31.9 becomes 31, so a figure never promises more water than there is.
  return metres < 31 ? Math.floor(metres * 10) / 10 : Math.floor(metres);
}

function spread(soundings: Sounding[], apart: number): Sounding[] {
  const kept = new Map<string, Sounding[]>();
  // Squares are as wide as the distance to keep, so anything too close lies in the same square or
  // one of the eight around it.
  const square = ([x, y]: Point, i = 0, j = 0) =>
    `${Math.floor(x / apart) + i}:${Math.floor(y / apart) + j}`;
  const chosen: Sounding[] = [];
  // Going from shoal to deep lets the shoaler of two close soundings stay.
  for (const sounding of soundings.sort((a, b) => a.depth - b.depth)) {
    const near = [-1, 0, 1]
      .flatMap((i) => [-1, 0, 1].map((j) => kept.get(square(sounding.place, i, j)) ?? []))
      .flat();
    if (near.some((other) => distance(other.place, sounding.place) < apart)) continue;
    const key = square(sounding.place);
    kept.set(key, [...(kept.get(key) ?? []), sounding]);
    chosen.push(sounding);
  }
  return chosen;
}

/*
 * Turns charted features into a GeoJSON outline of the water that their cells cover. Features are
 * gathered by cell first; the outline then unites the coverage cell by cell to see which ones
 * reach the box, and that of all found cells together to get the shapes. The union works on rings
 * of whole numbers, so degrees are scaled on the way in and divided back on the way out.
 */
import type { Position } from 'geojson';
import { type Area as FlatArea, overlayAreas, type Ring } from '../../../tiling/area-overlay.ts';
import { type Box, boxOf } from '../../../tiling/boxes.ts';
import { type Coverage, coverageOf } from '../../../tiling/charts/coverage.ts';
import type { ChartedFeature } from '../charted-features.ts';

/** Charts of a coast and finer ones; coarser ones tell no more than that there is a sea. */
const DETAILED_FROM_PURPOSE = 3;
/**
 * Five decimals of a degree are kept: -73.98765 becomes -7398765, and even 180 degrees,
 * 18,000,000, fits a 32-bit integer.
 */
const UNITS_PER_DEGREE = 100_000;

export interface ChartedCell {
  name: string;
  coverage: readonly Coverage[];
}

type Polygon = Position[][];

/** Which cells the charts have, and what water each of them covers. */
export async function readCells(features: AsyncIterable<ChartedFeature>): Promise<ChartedCell[]> {
  const cells = new Map<string, Coverage[]>();
  for await (const feature of features) {
    const { cell_id: name } = feature.cell;
    const coverage = cells.get(name) ?? [];
    // Set even when the feature brings no coverage, so that such a cell is still listed, with an
    // empty array.
    cells.set(name, coverage);
    coverage.push(...coverageOf([feature]));
  }
  return [...cells].map(([name, coverage]) => ({ name, coverage }));
}

/** The published outline of a build's cells; of those in a box, cut off at its border. */
export function outlineOf(
  cells: readonly ChartedCell[],
  { region, buildId, box }: { region: string; buildId: string; box: Box | null },
) {
  // Without a box, a cell that has no coverage stays and is named as such below; with one it drops
  // out, as no polygon places it there.
  const found = cells
    .map((cell) => ({ ...cell, polygons: unite(cell.coverage, box) }))
    .filter(({ coverage, polygons }) => polygons.length > 0 || (!box && coverage.length === 0));
  const coverage = found.flatMap((cell) => cell.coverage);
  const detailed = coverage.filter(({ purpose }) => Number(purpose) >= DETAILED_FROM_PURPOSE);
  const extent = unite(coverage, box);
  const detail = unite(detailed, box);
  // Where no detailed water is left, the extent is itself the geometry, and `coverage.extent`
  // stays null rather than repeat it.
  const tier = detail.length > 0 ? 'detail' : 'extent';
  const without = found.filter((cell) => cell.coverage.length === 0).map(({ name }) => name);
  return {
    type: 'Feature',
    ...areaOf(tier === 'detail' ? detail : extent),
    properties: {
      schema: 'zavo.offline-outline/1',
      region,
      build_id: buildId,
      cells: found.map(({ name }) => name),
      cells_without_coverage: without,
      coverage: { tier, extent: tier === 'detail' ? areaOf(extent) : null },
    },
  };
}

function areaOf(polygons: readonly Polygon[]) {
  const geometry = { type: 'MultiPolygon', coordinates: polygons };
  return polygons.length > 0 ? { geometry, bbox: boxOf(polygons) } : { geometry: null, bbox: null };
}

/** Polygons of which none lies over another, the largest first. */
function unite(coverage: readonly Coverage[], box: Box | null): Polygon[] {
  const bySize = [...coverage].sort((a, b) => sizeOf(b.box) - sizeOf(a.box));
  const taken: FlatArea[] = [];
  for (const { rings } of bySize) {
    const whole = rings.map(flatten);
    const inBox = box ? overlayAreas(whole, [flatten(ringOf(box))]).within : [whole];
    // Only what earlier, larger areas leave free is added, so a harbour wholly inside a coast's
    // area adds nothing.
    for (const part of inBox) taken.push(...overlayAreas(part, taken.flat()).beyond);
  }
  return taken.map((area) => area.map(unflatten));
}

const sizeOf = ([west, south, east, north]: Box) => (east - west) * (north - south);

const ringOf = ([west, south, east, north]: Box): Position[] => [
  [west, south],
  [east, south],
  [east, north],
  [west, north],
  [west, south],
];

const flatten = (ring: readonly Position[]): Ring =>
  Int32Array.from(
    ring.flatMap(([lon = 0, lat = 0]) => [lon, lat]),
    (degrees) => Math.round(degrees * UNITS_PER_DEGREE),
  );

function unflatten(ring: Ring): Position[] {
  const points = Array.from({ length: ring.length / 2 }, (_, i) => [
    ring[2 * i]! / UNITS_PER_DEGREE,
    ring[2 * i + 1]! / UNITS_PER_DEGREE,
  ]);
  // GeoJSON wants a ring to end on its first point; an empty one has none and stays empty.
  const [first, last] = [points[0], points.at(-1)];
  const isClosed = first && last && first[0] === last[0] && first[1] === last[1];
  return first && !isClosed ? [...points, first] : points;
}

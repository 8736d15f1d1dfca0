/*
 * Samples the ground of a cell on a regular grid and turns it into charted areas and lines. The
 * Ground from surveyCell feeds chartDepths, which describes it as an ordered list of claims, has
 * partition cut it up and charts the resulting areas and edges in the Atlas. The place of a claim
 * in that list is the number by which areas and edges are recognised later, so the list and the
 * lookups must change together. The records on coverage and quality need the cell alone.
 */
import type { Position } from 'geojson';
import { type Atlas, codes, degrees, type Properties } from './atlas.ts';
import type { Cell } from './cells.ts';
import { type Point, toLat, toLon, toX, toY } from './frame.ts';
import { ringHolds } from './lines.ts';
import { type Area, type Edge, partition } from './partition.ts';
import { DREDGED, type DredgedArea, ISLANDS, UNSURVEYED } from './plan.ts';
import { depthInside, type Outline } from './shapes.ts';
import { HIGH_WATER, naturalGroundAt, quayAt } from './terrain.ts';

/** Heights of the ground at the points of a cell's grid. */
export interface Ground {
  cell: Cell;
  columns: number;
  rows: number;
  /**
   * Both fields run row by row from the south-west corner, with a point at row * columns + column.
   * Heights are positive upwards, so a depth of 5 m is -5.
   */
  heights: Float32Array;
  quays: Float32Array;
}

export function surveyCell(cell: Cell): Ground {
  const columns = Math.round((cell.east - cell.west) / cell.step) + 1;
  const rows = Math.round((cell.north - cell.south) / cell.step) + 1;
  const heights = new Float32Array(columns * rows);
  const quays = new Float32Array(columns * rows);
  const detail = cell.step * 96_000;
  for (let row = 0, at = 0; row < rows; row++) {
    const y = toY(cell.south + row * cell.step);
    for (let column = 0; column < columns; column++, at++) {
      const x = toX(cell.west + column * cell.step);
      heights[at] = naturalGroundAt(x, y, detail, false);
      quays[at] = quayAt(x, y);
    }
  }
  return { cell, columns, rows, heights, quays };
}

/** What each claim of the survey stands for; the depth bands follow, shoalest first. */
type Ashore = 'quay' | 'shore' | 'unsounded' | DredgedArea;

/** The whole cell is charted: what lies under its edge belongs to it. */
export function chartCoverage(atlas: Atlas, cell: Cell): void {
  const { west, south, east, north } = cell;
  const corners = [
    [west, south],
    [east, south],
    [east, north],
    [west, north],
    [west, south],
  ];
  const whole = { type: 'Polygon' as const, coordinates: [corners] };
  atlas.chart(cell, 'M_COVR', whole, { CATCOV: 1 });
  atlas.chart(cell, 'M_NSYS', whole, { MARSYS: 2 });
  // The lists by purpose have six entries, for purposes 1 to 6. Here purpose 4 gets CATZOC 3; in
  // S-57 a lower number up to 5 means a better survey.
  const survey = { CATZOC: [5, 4, 4, 3, 2, 1][cell.purpose - 1], SURSTA: '2019', SUREND: '2024' };
  atlas.chart(cell, 'M_NPUB', whole, { INFORM: 'Invented sample data. Not for navigation.' });
  const compass = { type: 'Point' as const, coordinates: [(west + east) / 2, (south + north) / 2] };
  atlas.chart(cell, 'MAGVAR', compass, { VALMAG: -14.2, VALACM: 0.1, RYRMGV: '2025' });
  atlas.chart(cell, 'M_QUAL', whole, { ...survey, ...sourceOf(cell) });
}

/** Charts land, depths, contours and shores of a cell, all from one survey, without a gap. */
export function chartDepths(atlas: Atlas, ground: Ground): void {
  const { cell, quays, heights } = ground;
  const dredged = cell.purpose < 4 ? [] : DREDGED;
  // The order must match the claims below: kinds[n] is what claim n stands for, and the numbers
  // from kinds.length on are depth bands.
  const kinds: Ashore[] = ['quay', ...dredged, 'shore', 'unsounded'];
  const shore = kinds.indexOf('shore');
  /** Small scales have no room for an unsurveyed pool: there the claim is never met. */
  const unsounded = cell.purpose < 4 ? 1e9 : 0;
  // The groups have one entry more than the claims: the closing null is the water deeper than the
  // last contour. Quays take the group of the shore, so both become one area of land.
  const { edges, areas } = partition({
    columns: ground.columns,
    rows: ground.rows,
    claims: [
      { field: quays, from: 0 },
      ...dredged.map((area) => ({ field: insideOf(ground, area.shape), from: 0 })),
      { field: heights, from: HIGH_WATER },
      { field: cell.purpose < 4 ? heights : insideOf(ground, UNSURVEYED), from: unsounded },
      ...cell.contours.map((metres) => ({ field: heights, from: -metres })),
    ],
    groups: [...kinds, ...cell.contours, null].map((kind, i) => (kind === 'quay' ? shore : i)),
    stretch: 0.74,
    tolerance: 0.22,
    smallest: [30, 25, 10, 6, 5, 5][cell.purpose - 1]!,
  });
  for (const area of areas) chartArea(atlas, cell, area, kinds);
  for (const edge of edges) {
    const line = lineOf(cell, edge, kinds);
    if (!line) continue;
    const coordinates = edge.points.map((point) => toPosition(cell, point));
    atlas.chart(cell, line.objectClass, { type: 'LineString', coordinates }, line.properties);
  }
}

const DEEPEST = [5000, 1000, 200, 100, 50, 20];

function chartArea(atlas: Atlas, cell: Cell, area: Area, kinds: readonly Ashore[]): void {
  const geometry = { type: 'Polygon' as const, coordinates: ringsOf(cell, area) };
  // Undefined for a depth band, whose number lies past the end of kinds.
  const kind = kinds[area.group];
  if (kind === 'shore') {
    atlas.chart(cell, 'LNDARE', geometry, { OBJNAM: islandIn(cell, area) });
  } else if (kind === 'unsounded') {
    atlas.chart(cell, 'UNSARE', geometry);
  } else if (typeof kind === 'object') {
    const kept = { DRVAL1: kind.metres, DRVAL2: kind.metres, QUASOU: codes(10), OBJNAM: kind.name };
    atlas.chart(cell, 'DRGARE', geometry, { ...kept, ...sourceOf(cell) });
  } else {
    // Band 0 dries: it reaches from -HIGH_WATER to the first contour. With the contours 0, 2, 5,
    // 10, 20, 30, 50 of purpose 4, band 1 is 0 to 2 m, and band 7 runs from 50 m to the 100 m of
    // DEEPEST.
    const band = area.group - kinds.length;
    const DRVAL1 = cell.contours[band - 1] ?? -HIGH_WATER;
    const DRVAL2 = cell.contours[band] ?? DEEPEST[cell.purpose - 1]!;
    atlas.chart(cell, 'DEPARE', geometry, { DRVAL1, DRVAL2 });
  }
}

/** The name of the island that an area of land is, if it is one. */
function islandIn(cell: Cell, { rings }: Area): string | undefined {
  // Land with a longer outline gets no island's name, even if it holds an island's centre. Rings
  // are in columns and rows, so the centre is converted to these before the test. An undefined
  // name is dropped by the Atlas.
  if (rings[0]!.length > 400) return undefined;
  const island = Object.values(ISLANDS).find(({ at: [x, y] }) =>
    ringHolds(rings[0]!, (toLon(x) - cell.west) / cell.step, (toLat(y) - cell.south) / cell.step),
  );
  return island?.name;
}

function lineOf(
  cell: Cell,
  { left, right }: Edge,
  kinds: readonly Ashore[],
): { objectClass: string; properties: Properties } | null {
  if (right === null) return null;
  // Sides are looked up by claim and not by group, so a quay wall is still told from a natural
  // shore. The quay is tested first and wins where both meet.
  const sides = [kinds[left], kinds[right]];
  if (sides.includes('quay')) {
    const wall = { CATSLC: 6, WATLEV: 2, ...sourceOf(cell) };
    return { objectClass: 'SLCONS', properties: wall };
  }
  if (sides.includes('shore')) {
    return { objectClass: 'COALNE', properties: sourceOf(cell) };
  }
  // What is left here with a kind is a dredged or unsounded side, and its border is no contour.
  if (sides.some((side) => side !== undefined)) return null;
  // The contour is the one at which the deeper side begins. With three kinds and contours 0, 5,
  // 10, the sides 4 and 5 give 5 - 3 - 1 = 1, the contour of 5 m.
  const VALDCO = cell.contours[Math.max(left, right) - kinds.length - 1];
  return { objectClass: 'DEPCNT', properties: { VALDCO, SCAMIN: scaleLimit(cell) } };
}

export function sourceOf(cell: Cell): Properties {
  // The slice turns ZV5WX21M into 5WX21.
  return { SORDAT: '20250301', SORIND: `ZV,ZV,graph,Sample ${cell.name.slice(2, 7)}` };
}

/** SCAMIN: the smallest scale at which a feature is worth drawing. */
export function scaleLimit(cell: Cell): number {
  // For a cell drawn at 12 000 this is 83 999.
  return cell.scale * 7 - 1;
}

function insideOf({ cell, columns, rows }: Ground, shape: Outline): Float32Array {
  // Points far from the shape keep a negative value, which never meets the claim from 0. Within
  // about two grid steps around it the real depth is worked out, outside the outline too.
  const inside = new Float32Array(columns * rows).fill(-1e4);
  const margin = 2 * cell.step * 111_132;
  for (let row = 0; row < rows; row++) {
    const y = toY(cell.south + row * cell.step);
    if (y < shape.south - margin || y > shape.north + margin) continue;
    for (let column = 0; column < columns; column++) {
      const x = toX(cell.west + column * cell.step);
      if (x < shape.west - margin || x > shape.east + margin) continue;
      inside[row * columns + column] = depthInside(shape, x, y);
    }
  }
  return inside;
}

function ringsOf(cell: Cell, area: Area): Position[][] {
  return area.rings.map((ring) => ring.map((point) => toPosition(cell, point)));
}

function toPosition(cell: Cell, [column, row]: Point): Position {
  // Columns and rows may be fractions, as edges can run between grid points. Rounding gives the
  // same place the same digits in neighbouring cells.
  return [degrees(cell.west + column * cell.step), degrees(cell.south + row * cell.step)];
}

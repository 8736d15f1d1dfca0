/*
 * Turns the ground of a cell into charted areas and lines. `surveyCell` samples heights and quays
 * on a grid, `chartDepths` has `partition` divide that grid by an ordered list of claims, and the
 * areas and edges that come back are charted by their claim numbers. Because fills and lines come
 * from the same partition, they fit each other. `chartCoverage` needs no survey, only the bounds
 * of the cell.
 */
import type { Position } from 'geojson';
import { type Atlas, codes, degrees, type Properties } from './atlas.ts';
import { type Cell, dominatorAt } from './cells.ts';
import { type Point, toX, toY } from './frame.ts';
import { type Area, type Edge, partition, type Side } from './partition.ts';
import { DREDGED } from './plan.ts';
import { depthInside } from './shapes.ts';
import { groundAt, HIGH_WATER, quayAt } from './terrain.ts';

/** Heights of the ground at the points of a cell's grid. */
export interface Ground {
  cell: Cell;
  columns: number;
  rows: number;
  /**
   * Both arrays run row by row from the south-west corner, eastwards first: the value for a column
   * and row is at row × columns + column.
   */
  heights: Float32Array;
  quays: Float32Array;
}

export function surveyCell(cell: Cell): Ground {
  // Points lie on both borders, hence the one more: 0.2 degrees at a step of 0.01 make 21 columns.
  // Rounding takes care of a division that comes out a hair off.
  const columns = Math.round((cell.east - cell.west) / cell.step) + 1;
  const rows = Math.round((cell.north - cell.south) / cell.step) + 1;
  const heights = new Float32Array(columns * rows);
  const quays = new Float32Array(columns * rows);
  const detail = cell.step * 96_000;
  for (let row = 0, at = 0; row < rows; row++) {
    const y = toY(cell.south + row * cell.step);
    for (let column = 0; column < columns; column++, at++) {
      const x = toX(cell.west + column * cell.step);
      heights[at] = groundAt(x, y, detail, false);
      quays[at] = quayAt(x, y);
    }
  }
  return { cell, columns, rows, heights, quays };
}

const QUAY = 0;
const SHORE = 1;
const FIRST_DREDGED = 2;

/** The whole cell is charted: what lies under its edge belongs to it. */
export function chartCoverage(atlas: Atlas, cell: Cell): void {
  const { west, south, east, north } = cell;
  // The first corner is repeated at the end, as a GeoJSON ring must be closed.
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
  // Picked by purpose, 1 to 6: purpose 1 gets 5 and purpose 6 gets 1.
  const survey = { CATZOC: [5, 4, 4, 3, 2, 1][cell.purpose - 1], SURSTA: '2019', SUREND: '2024' };
  atlas.chart(cell, 'M_QUAL', whole, { ...survey, ...sourceOf(cell) });
}

/** Charts land, depths, contours and shores of a cell, all from one survey, without a gap. */
export function chartDepths(atlas: Atlas, ground: Ground): void {
  const { cell } = ground;
  const dredged = cell.purpose < 4 ? [] : DREDGED;
  // The place in this list is the claim number. `QUAY`, `SHORE`, `FIRST_DREDGED` and `firstDepth`
  // must match it, so a claim put in between shifts the meaning of all that follow.
  const claims = [
    { field: ground.quays, from: 0 },
    { field: ground.heights, from: HIGH_WATER },
    ...dredged.map((area) => ({ field: insideOf(ground, area.shape), from: 0 })),
    ...cell.contours.map((metres) => ({ field: ground.heights, from: -metres })),
  ];
  const firstDepth = FIRST_DREDGED + dredged.length;
  // Quays join the group of the land and are filled with it, while edges keep their own claims, by
  // which `lineOf` tells a wall from a shore.
  const { edges, areas } = partition({
    columns: ground.columns,
    rows: ground.rows,
    claims,
    groups: [...claims, null].map((_, claim) => (claim === QUAY ? SHORE : claim)),
    // Asks at the middle of a grid square, hence the halves.
    zoneOf: (column, row) =>
      dominatorAt(
        cell,
        cell.west + (column + 0.5) * cell.step,
        cell.south + (row + 0.5) * cell.step,
      ),
    stretch: 0.74,
    tolerance: 0.22,
    smallest: [30, 25, 10, 6, 5, 5][cell.purpose - 1]!,
  });

  // With contours of 2, 5 and 10 metres, `firstDepth` + 1 lies between 2 and 5. The group after
  // the last contour, `firstDepth` + 3, starts at 10 and ends at the figure in `DEEPEST`.
  const depthsOf = (claim: number): Properties => ({
    DRVAL1: claim === firstDepth ? -HIGH_WATER : cell.contours[claim - firstDepth - 1]!,
    DRVAL2: cell.contours[claim - firstDepth] ?? DEEPEST[cell.purpose - 1]!,
  });
  for (const area of areas) {
    const marks = { _dominated_by_min: area.zone || undefined };
    const geometry = { type: 'Polygon' as const, coordinates: ringsOf(cell, area) };
    const fill = { ...marks, _terminal_fill: cell.isTerminal };
    if (area.group === SHORE) {
      atlas.chart(cell, 'LNDARE', geometry, marks);
    } else if (area.group < firstDepth) {
      const { metres, name } = dredged[area.group - FIRST_DREDGED]!;
      const quality = { DRVAL1: metres, QUASOU: codes(10), OBJNAM: name };
      atlas.chart(cell, 'DRGARE', geometry, { ...quality, ...sourceOf(cell), ...fill });
    } else {
      atlas.chart(cell, 'DEPARE', geometry, { ...depthsOf(area.group), ...fill });
    }
  }
  for (const edge of edges) {
    const line = lineOf(cell, edge, firstDepth);
    if (!line) continue;
    const coordinates = edge.points.map((point) => toPosition(cell, point));
    atlas.chart(cell, line.objectClass, { type: 'LineString', coordinates }, line.properties);
  }
}

const DEEPEST = [5000, 1000, 200, 100, 50, 20];

function lineOf(
  cell: Cell,
  { left, right }: Edge,
  firstDepth: number,
): { objectClass: string; properties: Properties } | null {
  // An edge with nothing on its right, or with different zones on its sides, gets no line.
  if (!right || left.zone !== right.zone) return null;
  const marks = { _dominated_by_min: left.zone || undefined };
  // Which side is left doesn't matter from here on: the lower claim number is always `upper`.
  const [upper, lower]: [Side, Side] = left.claim < right.claim ? [left, right] : [right, left];
  if (upper.claim === QUAY) {
    const wall = { CATSLC: 6, WATLEV: 2, ...sourceOf(cell), ...marks };
    return { objectClass: 'SLCONS', properties: wall };
  }
  if (upper.claim === SHORE) {
    const shore = { ...sourceOf(cell), ...marks, _terminal_shore: cell.isTerminal };
    return { objectClass: 'COALNE', properties: shore };
  }
  // The rim of a dredged area is no contour. Where it meets the land, the cases above have already
  // made it a wall or a shore.
  if (upper.claim < firstDepth) return null;
  // Between `firstDepth` + 1 and `firstDepth` + 2, contours of 2, 5 and 10 metres give 5. If a
  // steep slope skips a claim, the deeper contour counts.
  const metres = cell.contours[lower.claim - firstDepth - 1]!;
  return {
    objectClass: 'DEPCNT',
    properties: { VALDCO: metres, SCAMIN: scaleLimit(cell, 3), ...marks },
  };
}

export function sourceOf(cell: Cell): Properties {
  return { SORDAT: '20250301', SORIND: `ZV,ZV,graph,Sample ${cell.name.slice(2, 7)}` };
}

/** SCAMIN: the smallest scale at which a feature is worth drawing, as charts round it. */
export function scaleLimit(cell: Cell, times: number): number {
  // A scale of 12,000 taken 3 times is 36,000, which rounds up to 40,000 and gives 39,999.
  return Math.ceil((cell.scale * times) / 10_000) * 10_000 - 1;
}

/**
 * The heights lend only their number here. Each index is turned back into its point: with 10
 * columns, 25 is column 5 of row 2.
 */
function insideOf(ground: Ground, shape: Parameters<typeof depthInside>[0]): Float32Array {
  const { cell, columns } = ground;
  return Float32Array.from(ground.heights, (_, at) => {
    const x = toX(cell.west + (at % columns) * cell.step);
    return depthInside(shape, x, toY(cell.south + Math.floor(at / columns) * cell.step), 200);
  });
}

function ringsOf(cell: Cell, area: Area): Position[][] {
  return area.rings.map((ring) => ring.map((point) => toPosition(cell, point)));
}

function toPosition(cell: Cell, [column, row]: Point): Position {
  return [degrees(cell.west + column * cell.step), degrees(cell.south + row * cell.step)];
}

/*
 * Spreads drawn things over the chart cells. A drawing is cut at the borders of the cells, broken
 * into simple shapes and charted piece by piece in the Atlas, with the scale limit and source of
 * the cell it lands in. The other functions give a cell's extent and a shape's middle.
 */
import type { Position } from 'geojson';
import type { Extent } from '../tiling/charts/coverage.ts';
import { partGeometry } from '../tiling/charts/part-geometry.ts';
import type { Shape } from '../tiling/feature-files.ts';
import type { Atlas, Properties } from './atlas.ts';
import { CELLS, type Cell } from './cells.ts';
import { scaleLimit, sourceOf } from './depths.ts';
import { type Point, toX, toY } from './frame.ts';

/** One charted thing: its class, its shape and what the chart says of it. */
export type Drawing = readonly [
  objectClass: string,
  geometry: Shape,
  properties?: Properties | undefined,
];

/** Charts things in every cell of a purpose and of the finer ones; beyond those, in a coarser cell. */
export function draw(atlas: Atlas, purpose: number, drawings: readonly Drawing[]): void {
  for (const [objectClass, geometry, properties] of drawings) {
    for (const { cell, part } of shareOut(geometry, purpose)) {
      // The drawing's own properties come last and win. Passing SCAMIN as undefined removes the
      // limit, since the Atlas drops undefined values.
      atlas.chart(cell, objectClass, part, {
        SCAMIN: scaleLimit(cell),
        ...sourceOf(cell),
        ...properties,
      });
    }
  }
}

/** The part of a shape that each cell shows. */
export function shareOut(geometry: Shape, purpose: number): { cell: Cell; part: Shape }[] {
  let rest: Shape | null = geometry;
  // Relies on CELLS running from coarse to fine. For purpose 4, the cells of purpose 6, 5 and 4
  // each show their part of the whole shape; the cell of purpose 3 then gets what lies beyond all
  // of them, and purpose 2 what is still left.
  return CELLS.toReversed().flatMap((cell) => {
    const shown = cell.purpose >= purpose ? geometry : rest;
    const part = shown && partGeometry(shown, extentOf(cell)).within;
    // Cut after the choice above, so that a cell does not lose its own part. Once nothing is left,
    // rest stays null.
    rest &&= partGeometry(rest, extentOf(cell)).beyond;
    return part ? simpleShapes(part).map((simple) => ({ cell, part: simple })) : [];
  });
}

/** Charts have no shapes of several pieces. */
export function simpleShapes(shape: Shape): Shape[] {
  if (shape.type === 'MultiPolygon') {
    return shape.coordinates.map((coordinates) => ({ type: 'Polygon', coordinates }));
  }
  if (shape.type === 'MultiLineString') {
    return shape.coordinates.map((coordinates) => ({ type: 'LineString', coordinates }));
  }
  return [shape];
}

export function extentOf({ west, south, east, north }: Cell): Extent {
  const corners = [
    [west, south],
    [east, south],
    [east, north],
    [west, north],
    [west, south],
  ];
  return { rings: [corners], box: [west, south, east, north] };
}

export function middleOf(geometry: Shape): Point {
  const places = positionsOf(geometry);
  const lons = places.map((place) => place[0]!);
  const lats = places.map((place) => place[1]!);
  // The middle of the bounding box, in metres; for a bent shape it may lie outside the shape.
  return [
    toX((Math.min(...lons) + Math.max(...lons)) / 2),
    toY((Math.min(...lats) + Math.max(...lats)) / 2),
  ];
}

function positionsOf(geometry: Shape): Position[] {
  if (geometry.type === 'Point') return [geometry.coordinates];
  if (geometry.type === 'LineString') return geometry.coordinates;
  if (geometry.type === 'Polygon') return geometry.coordinates.flat();
  // Shapes of several pieces must go through simpleShapes first.
  throw new Error(`Unexpected geometry ${geometry.type}`);
}

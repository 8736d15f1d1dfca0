import type { Geometry, Position } from 'geojson';
import { type Atlas, cellAt, type Properties } from './atlas.ts';
import { scaleLimit, sourceOf } from './depths.ts';
import { type Point, toX, toY } from './frame.ts';

/** One charted thing: its class, its shape and what the chart says of it. */
export type Drawing = readonly [
  objectClass: string,
  geometry: Geometry,
  properties?: Properties | undefined,
];

/** Charts things in the cells of one purpose (or the next coarser one) in which their middles lie. */
export function draw(atlas: Atlas, purpose: number, drawings: readonly Drawing[]): void {
  for (const [objectClass, geometry, properties] of drawings) {
    const cell = cellAt(middleOf(geometry), purpose);
    const common = { SCAMIN: scaleLimit(cell, 4), ...sourceOf(cell) };
    atlas.chart(cell, objectClass, geometry, { ...common, ...properties });
  }
}

export function middleOf(geometry: Geometry): Point {
  const places = positionsOf(geometry);
  const lons = places.map((place) => place[0]!);
  const lats = places.map((place) => place[1]!);
  return [
    toX((Math.min(...lons) + Math.max(...lons)) / 2),
    toY((Math.min(...lats) + Math.max(...lats)) / 2),
  ];
}

function positionsOf(geometry: Geometry): Position[] {
  if (geometry.type === 'Point') return [geometry.coordinates];
  if (geometry.type === 'LineString') return geometry.coordinates;
  if (geometry.type === 'Polygon') return geometry.coordinates.flat();
  throw new Error(`Unexpected geometry ${geometry.type}`);
}

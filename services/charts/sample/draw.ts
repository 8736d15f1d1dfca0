import type { Geometry, Position } from 'geojson';
import { type Atlas, cellAt, type Properties } from './atlas.ts';
import { CELLS, type Cell, coveredBy, covers } from './cells.ts';
import { scaleLimit, sourceOf } from './depths.ts';
import { type Point, toX, toY } from './frame.ts';

/** One charted thing: its class, its shape and what the chart says of it. */
export type Drawing = readonly [
  objectClass: string,
  geometry: Geometry,
  properties?: Properties | undefined,
];

/**
 * Charts things from the cells of one purpose on. A point stands in one cell. The land and water of a
 * finer cell would hide a coarser cell's lines and areas, so each cell they pass has them too.
 */
export function draw(atlas: Atlas, purpose: number, drawings: readonly Drawing[]): void {
  for (const [objectClass, geometry, properties] of drawings) {
    const cells = cellsOf(geometry, purpose);
    cells.forEach((cell, i) => {
      const finer = cells[i + 1]?.purpose ?? 0;
      atlas.chart(cell, objectClass, geometry, {
        SCAMIN: scaleLimit(cell, 4),
        ...sourceOf(cell),
        ...properties,
        ...coveredBy(Math.min(finer, HARBOUR)),
      });
    });
  }
}

const HARBOUR = 5;

/** One cell for each scale; harbour and berthing cells open at one zoom, so the finest is enough. */
function cellsOf(geometry: Geometry, purpose: number): Cell[] {
  const places = positionsOf(geometry);
  const standsIn = cellAt(middleOf(geometry), purpose);
  if (geometry.type === 'Point') return [standsIn];
  const passed = CELLS.filter((cell) => cell.purpose >= purpose && passes(places, cell));
  const finest = passed.at(-1);
  if (!finest) return [standsIn];
  const coarser = passed.filter(
    (cell, i) => cell.purpose < HARBOUR && cell.purpose !== passed[i - 1]?.purpose,
  );
  return [...coarser.filter((cell) => cell !== finest), finest];
}

function passes(places: readonly Position[], cell: Cell): boolean {
  return places.some(([lon, lat], i) => {
    const [nextLon, nextLat] = places[i + 1] ?? [lon!, lat!];
    return [0, 0.2, 0.4, 0.6, 0.8].some((t) =>
      covers(cell, lon! + (nextLon! - lon!) * t, lat! + (nextLat! - lat!) * t),
    );
  });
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

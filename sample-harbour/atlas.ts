import type { Position } from 'geojson';
import type { Shape } from '../tiling/feature-files.ts';
import { CELLS, type Cell } from './cells.ts';
import { type Point, toLat, toLon } from './frame.ts';

export type Value = string | number | boolean;
export type Properties = Record<string, Value | undefined>;

export interface SampleFeature {
  class: string;
  geometry: Shape;
  properties: Record<string, Value>;
}

/** S-57 lists travel as one text that holds a list of texts. */
export function codes(...values: readonly (number | string)[]): string {
  return JSON.stringify(values.map(String));
}

/** Collects the features of all cells and names each of them, so that others can refer to it. */
export class Atlas {
  readonly #features = new Map<string, SampleFeature[]>();
  #count = 0;

  /** The next free name, for a feature that others must know before it is charted. */
  reserve(cell: Cell): string {
    this.#count++;
    const cellNumber = CELLS.indexOf(cell) + 1;
    return `1F5A${hex(Math.imul(this.#count, 0x9e3779b1) >>> 0, 8)}${hex(cellNumber, 4)}`;
  }

  /** Charts a feature in a cell and answers its name. */
  chart(
    cell: Cell,
    objectClass: string,
    geometry: Shape,
    properties: Properties = {},
    name = this.reserve(cell),
  ): string {
    this.add(cell.name, objectClass, geometry, { LNAM: name, ...properties, _cell_id: cell.name });
    return name;
  }

  /** Adds a feature as it is to one of the files. */
  add(file: string, objectClass: string, geometry: Shape, properties: Properties): void {
    const known = this.#features.get(file) ?? [];
    const given = Object.entries(properties).filter(([, value]) => value !== undefined);
    known.push({
      class: objectClass,
      geometry,
      properties: Object.fromEntries(given) as Record<string, Value>,
    });
    this.#features.set(file, known);
  }

  files(): ReadonlyMap<string, readonly SampleFeature[]> {
    return this.#features;
  }
}

function hex(value: number, digits: number): string {
  return value.toString(16).toUpperCase().padStart(digits, '0');
}

export function at(point: Point): Shape {
  return { type: 'Point', coordinates: place(point) };
}

export function along(points: readonly Point[]): Shape {
  return { type: 'LineString', coordinates: points.map(place) };
}

/** An area from its corners in metres, in either direction and without the closing corner. */
export function within(corners: readonly Point[]): Shape {
  const ring = corners.map(place);
  let turn = 0;
  ring.forEach(([x, y], i) => {
    const [nextX, nextY] = ring[(i + 1) % ring.length] as [number, number];
    turn += x! * nextY - nextX * y!;
  });
  if (turn < 0) ring.reverse();
  return { type: 'Polygon', coordinates: [[...ring, ring[0]!]] };
}

function place([x, y]: Point): Position {
  return [degrees(toLon(x)), degrees(toLat(y))];
}

/** Seven decimals are a centimetre. */
export function degrees(value: number): number {
  return Math.round(value * 1e7) / 1e7;
}

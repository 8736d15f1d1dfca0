import { isRecord, listOf } from '../../../lib/unknown-values.ts';

/** How the offline service's answers write their values. Readers answer null for a bad one. */

/** West, south, east and north in degrees; never across the date line. */
export type OutlineBox = readonly [west: number, south: number, east: number, north: number];

export type Ring = readonly (readonly [longitude: number, latitude: number])[];

/** The rim first, then the holes. */
export type Polygon = readonly Ring[];

export interface CellCount {
  total: number;
  /** The number of them that the area's border crosses. */
  partial: number;
}

export const filledText = (value: unknown): string | null =>
  typeof value === 'string' && value !== '' ? value : null;

export const isCount = (value: unknown): value is number =>
  Number.isSafeInteger(value) && (value as number) >= 0;

export const countAboveZero = (value: unknown): number | null =>
  isCount(value) && value > 0 ? value : null;

const isWithin = (value: unknown, limit: number): value is number =>
  Number.isFinite(value) && Math.abs(value as number) <= limit;

export function readBbox(value: unknown): OutlineBox | null {
  const [west, south, east, north, ...rest] = listOf(value);
  const isBox =
    rest.length === 0 &&
    isWithin(west, 180) &&
    isWithin(south, 90) &&
    isWithin(east, 180) &&
    isWithin(north, 90) &&
    west <= east &&
    south <= north;
  return isBox ? [west, south, east, north] : null;
}

export function readCells(value: unknown): CellCount | null {
  if (!isRecord(value) || !isCount(value.total)) return null;
  const partial = isCount(value.partial) ? value.partial : 0;
  return partial > value.total ? null : { total: value.total, partial };
}

/** The polygons of an outline; null when a single position is bad. */
export function readPolygons(value: unknown): Polygon[] | null {
  return readAll(value, (polygon) => readAll(polygon, readRing, 1), 0);
}

const readRing = (value: unknown): Ring | null => readAll(value, readPosition, 4);

function readPosition(value: unknown): Ring[number] | null {
  const [longitude, latitude] = listOf(value);
  return isWithin(longitude, 180) && isWithin(latitude, 90) ? [longitude, latitude] : null;
}

function readAll<Entry>(
  value: unknown,
  read: (entry: unknown) => Entry | null,
  atLeast: number,
): Entry[] | null {
  if (!Array.isArray(value) || value.length < atLeast) return null;
  const entries: Entry[] = [];
  for (const each of value) {
    const entry = read(each);
    if (entry === null) return null;
    entries.push(entry);
  }
  return entries;
}

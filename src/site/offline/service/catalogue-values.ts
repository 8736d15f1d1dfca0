import * as v from 'valibot';
import { box, count, record } from '../../../lib/schema.ts';
import { listOf } from '../../../lib/unknown-values.ts';

/** How the offline service's answers write their values. */

export const countAboveZero = v.pipe(count, v.gtValue(0));

/** Never across the date line. */
export const outlineBox = v.pipe(
  box,
  v.check(([west, south, east, north]) => isSpan(west, east, 180) && isSpan(south, north, 90)),
);
export type OutlineBox = v.InferOutput<typeof outlineBox>;

const isSpan = (from: number, to: number, limit: number): boolean =>
  -limit <= from && from <= to && to <= limit;

/** `partial` is the number of them that the area's border crosses. */
export const cellCount = v.pipe(
  record({ total: count, partial: v.fallback(count, 0) }),
  v.check(({ total, partial }) => partial <= total),
);
export type CellCount = v.InferOutput<typeof cellCount>;

export type Ring = readonly (readonly [longitude: number, latitude: number])[];

/** The rim first, then the holes. */
export type Polygon = readonly Ring[];

/**
 * The polygons of an outline; none when a single position is bad. They are read by hand: an outline has
 * a hundred thousand positions.
 */
export const polygons = v.pipe(
  v.unknown(),
  v.rawTransform<unknown, Polygon[]>(({ dataset, addIssue, NEVER }) => {
    const read = readAll(dataset.value, (polygon) => readAll(polygon, readRing, 1), 1);
    if (read) return read;
    addIssue();
    return NEVER;
  }),
);

const readRing = (value: unknown): Ring | null => readAll(value, readPosition, 4);

function readPosition(value: unknown): Ring[number] | null {
  const [longitude, latitude] = listOf(value);
  return isWithin(longitude, 180) && isWithin(latitude, 90) ? [longitude, latitude] : null;
}

const isWithin = (value: unknown, limit: number): value is number =>
  Number.isFinite(value) && Math.abs(value as number) <= limit;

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

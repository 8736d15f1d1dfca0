import { isValidPosition } from '../../instruments/position-fix/live-bearing.ts';
import { haversineMetres, type LatLon, type Position, positionOf } from '../../lib/geodesy.ts';

/** Searching and ordering lists of named things. */

/** Null for a search that looks for nothing. */
export const searchQueryOf = (text: string): string | null => text.trim() || null;

export function nameMatchesQuery(name: string, text: string): boolean {
  const query = searchQueryOf(text);
  return query === null || plain(name).includes(plain(query));
}

/** Not every keyboard has the accents of every coast, and files write them in two ways. */
const plain = (text: string): string =>
  text.normalize('NFD').replace(/\p{M}/gu, '').toLocaleLowerCase();

export const filterByName = <Item extends { name: string }>(
  items: readonly Item[],
  text: string,
): readonly Item[] =>
  searchQueryOf(text) === null ? items : items.filter(({ name }) => nameMatchesQuery(name, text));

export const WAYPOINT_ORDERS = ['recent', 'name', 'nearest'] as const;
export type WaypointOrder = (typeof WAYPOINT_ORDERS)[number];

/** Where the boat was last, and when. */
export interface BoatFix extends Position {
  at: number;
}

/** What ranges are measured from. */
export type RangeOrigin =
  | { kind: 'no-position'; locating: boolean }
  /** The position is off; the last fix from before is used. */
  | { kind: 'held' }
  | { kind: 'ready'; fixAgeMs: number };

export function rangeOriginOf(boat: BoatFix | null, now: number, locating: boolean): RangeOrigin {
  if (!boat || !isValidPosition(boat)) return { kind: 'no-position', locating };
  return locating ? { kind: 'ready', fixAgeMs: Math.max(0, now - boat.at) } : { kind: 'held' };
}

type Mark = LatLon & { id: string; name: string };

export function rangeToMark(at: Mark, boat: Position): number | null {
  const mark = positionOf(at);
  if (!isValidPosition(mark) || !isValidPosition(boat)) return null;
  const metres = haversineMetres(boat, mark);
  return Number.isFinite(metres) ? metres : null;
}

const { compare } = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true });

const byName = (one: Mark, other: Mark): number =>
  compare(one.name, other.name) || (one.id < other.id ? -1 : 1);

export function sortWaypoints<Item extends Mark>(
  marks: readonly Item[],
  order: WaypointOrder,
  boat: Position | null,
): readonly Item[] {
  if (order === 'name') return marks.toSorted(byName);
  if (order === 'recent' || !boat) return marks;
  return marks
    .map((mark) => ({ mark, range: rangeToMark(mark, boat) ?? Number.MAX_VALUE }))
    .sort((one, other) => one.range - other.range || byName(one.mark, other.mark))
    .map(({ mark }) => mark);
}

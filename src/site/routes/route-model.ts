import * as v from 'valibot';
import { eachOf, readerOf, record } from '../../lib/schema.ts';
import { cutText } from '../records/name-rules.ts';
import { SYNCED_MEMBERS } from '../records/synced-record.ts';
import { ROUTE_COLUMNS, ROUTE_MAX_MARKS } from './route-columns.ts';

export const ROUTE_NAME_MAX = 60;

export const ROUTE_CAVEAT =
  'A route is a line you drew. VEVErer has not looked at the water along any of it, and a leg may cross land or shoal water.';

const ROUTE = record({
  ...SYNCED_MEMBERS,
  ...ROUTE_COLUMNS,
  // The account refuses a route with a bad entry; what the device has of one is shown.
  waypointIds: v.pipe(eachOf(v.string()), v.readonly()),
});

/** Marks in the order in which they are to be reached. It holds no positions of its own. */
export type RouteRecord = Readonly<v.InferOutput<typeof ROUTE>>;

export const parseRoute: (value: unknown) => RouteRecord | null = readerOf(ROUTE);

/** The routes that exist, the newest first. */
export const visibleRoutes = (routes: readonly RouteRecord[]): RouteRecord[] =>
  routes
    .filter(({ deletedAt }) => deletedAt === null)
    .sort((one, other) => other.createdAt - one.createdAt);

export const isMarkIndex = (index: number, length: number): boolean =>
  Number.isInteger(index) && index >= 0 && index < length;

type Ids = readonly string[];

/** Null when the route is full. */
export const appendMarkId = (ids: Ids, markId: string): Ids | null =>
  insertMarkId(ids, ids.length, markId);

export function insertMarkId(ids: Ids, index: number, markId: string): Ids | null {
  if (ids.length >= ROUTE_MAX_MARKS) return null;
  return ids.toSpliced(Math.max(0, index), 0, markId.toLowerCase());
}

export function moveMarkId(ids: Ids, from: number, to: number): Ids {
  if (!isMarkIndex(from, ids.length) || !isMarkIndex(to, ids.length)) return ids;
  return ids.toSpliced(from, 1).toSpliced(to, 0, ids[from]!);
}

export const removeMarkAt = (ids: Ids, index: number): Ids =>
  isMarkIndex(index, ids.length) ? ids.toSpliced(index, 1) : ids;

export const withoutMarkId = (ids: Ids, markId: string): Ids =>
  ids.filter((id) => id !== markId.toLowerCase());

/** "Harbour run" becomes "Harbour run B", and that one "Harbour run C". */
export function nextVariantName(
  name: string,
  existing: readonly string[],
  now = Date.now(),
): string {
  const stem = variantStem(name);
  if (stem === '') return name.trim();
  const taken = new Set(existing.map((other) => other.trim().toLocaleLowerCase()));
  for (let number = 2; number <= 1026; number += 1) {
    const suffix = number <= 26 ? String.fromCharCode(64 + number) : String(number);
    const candidate = withVariantSuffix(stem, suffix);
    if (!taken.has(candidate.toLocaleLowerCase())) return candidate;
  }
  return withVariantSuffix(stem, String(now % 100_000));
}

const variantStem = (name: string): string =>
  name
    .trim()
    .replace(/ [A-Z]$/, '')
    .trim();

function withVariantSuffix(stem: string, suffix: string): string {
  const room = ROUTE_NAME_MAX - suffix.length - 1;
  return `${stem.length > room ? cutText(stem, room).trimEnd() : stem} ${suffix}`;
}

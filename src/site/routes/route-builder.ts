import { nameMatchesQuery, searchQueryOf } from '../marks/mark-list.ts';
import { ROUTE_MAX_MARKS } from './route-columns.ts';

/** What building a route on the chart does. Positions count from 0, over all entries of the route. */

export type RouteSearchMatch =
  { kind: 'unfiltered' } | { kind: 'plan-name' } | { kind: 'mark-name'; markName: string };

/** Null for a route that the search leaves out. */
export function routeSearchMatch(
  routeName: string,
  markNames: readonly string[],
  text: string,
): RouteSearchMatch | null {
  if (searchQueryOf(text) === null) return { kind: 'unfiltered' };
  if (nameMatchesQuery(routeName, text)) return { kind: 'plan-name' };
  const markName = markNames.find((name) => nameMatchesQuery(name, text));
  return markName === undefined ? null : { kind: 'mark-name', markName };
}

export type AppendDecision =
  | { kind: 'append'; markId: string }
  | { kind: 'select'; index: number }
  | { kind: 'ignored'; reason: 'route-is-full' };

/** A press on a mark adds it, or walks through the places where the route has it already. */
export function decideAppendMark(
  markId: string,
  entries: readonly string[],
  selected: number | null,
): AppendDecision {
  const places = entries.flatMap((id, index) => (id === markId ? [index] : []));
  const [first] = places;
  if (first !== undefined) {
    const next = selected === null ? -1 : places.indexOf(selected);
    return { kind: 'select', index: places[(next + 1) % places.length] ?? first };
  }
  return entries.length < ROUTE_MAX_MARKS
    ? { kind: 'append', markId }
    : { kind: 'ignored', reason: 'route-is-full' };
}

/** Where in the route each mark stands, as its badge says it: 1·3 */
export function planOrdinals(entries: readonly string[]): ReadonlyMap<string, string> {
  const ordinals = new Map<string, string>();
  for (const [index, id] of entries.entries()) {
    const before = ordinals.get(id);
    ordinals.set(id, before ? `${before}·${index + 1}` : String(index + 1));
  }
  return ordinals;
}

import { distanceAndBearing } from '../../../src/lib/geodesy.ts';
import { byMatch, matchOf, type NameMatch, type NamePattern, patternOf } from './name-match.ts';
import type { ChartedPlace } from './places.ts';

export interface FoundPlace {
  place: ChartedPlace;
  match: NameMatch;
  /** From the point that was searched near to. */
  distanceM: number | null;
  bearingDeg: number | null;
}

/** Everything that answers to a name, best first. */
export function findPlaces(
  places: readonly ChartedPlace[],
  text: string,
  near: readonly [number, number] | null,
): FoundPlace[] {
  const typed = patternOf(text);
  const found = places.flatMap((place) => {
    const matches = patternsOf(place).flatMap((name) => matchOf(typed, name) ?? []);
    const match = matches.sort(byMatch)[0];
    return match ? [{ place, match, ...rangeTo(place, near) }] : [];
  });
  return found.sort(
    (one, other) =>
      byMatch(one.match, other.match) ||
      (one.distanceM ?? 0) - (other.distanceM ?? 0) ||
      (other.place.cell.scale ?? 0) - (one.place.cell.scale ?? 0),
  );
}

const patterns = new WeakMap<ChartedPlace, NamePattern[]>();

function patternsOf(place: ChartedPlace): NamePattern[] {
  const known = patterns.get(place) ?? [place.name ?? '', ...place.aliases].map(patternOf);
  patterns.set(place, known);
  return known;
}

function rangeTo({ lon, lat }: ChartedPlace, near: readonly [number, number] | null) {
  if (!near) return { distanceM: null, bearingDeg: null };
  const range = distanceAndBearing(near[1], near[0], lat, lon);
  return { distanceM: range.distanceMeters, bearingDeg: range.initialBearingDegreesTrue };
}

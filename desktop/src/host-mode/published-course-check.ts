import { isFiniteNumber, isRecord } from '../../../src/lib/unknown-values.ts';
import type { NamedPlace } from '../../../src/site/navigation/leg.ts';
import type { PublishedCourse } from '../../../src/site/navigation/published-course.ts';
import {
  type CourseRoute,
  isCourseName,
  isIndex,
  MOST_POINTS,
} from '../../../src/site/navigation/pushed-route.ts';

/** The course as the chart page publishes it, once it has been read. */
export type Course = Exclude<PublishedCourse, { kind: 'none' }>;

const LONGEST_KEY = 256;

/** "none" when the boat goes nowhere; null for a record that isn't wholly right. */
export function asPublishedCourse(value: unknown): Course | 'none' | null {
  if (!isRecord(value) || value.v !== 1) return null;
  if (value.kind === 'none') return 'none';
  const { kind, key, legStartedAt, pushedId = null, reverse = false, pointIndex } = value;
  const [next, previous] = [asPoint(value.next), asPrevious(value.previous)];
  const isLeg =
    (kind === 'goto' || kind === 'route') &&
    typeof key === 'string' &&
    key.length > 0 &&
    key.length <= LONGEST_KEY &&
    isFiniteNumber(legStartedAt) &&
    legStartedAt > 0 &&
    typeof reverse === 'boolean' &&
    (pushedId === null || (typeof pushedId === 'string' && /^r\d{1,9}$/.test(pushedId)));
  if (!isLeg || !next || previous === undefined) return null;
  const leg = { v: 1, kind, key, legStartedAt, next, previous } as const;
  if (kind === 'goto') {
    const isAlone = value.route === null && pointIndex === null && !reverse && pushedId === null;
    return isAlone ? { ...leg, route: null, pointIndex, reverse, pushedId } : null;
  }
  const route = asRoute(value.route);
  return route && isIndex(pointIndex) && pointIndex < route.points.length
    ? { ...leg, route, pointIndex, reverse, pushedId }
    : null;
}

export function asRoute(value: unknown): CourseRoute | null {
  if (!isRecord(value) || !isCourseName(value.name) || !Array.isArray(value.points)) return null;
  const points = value.points.map(asPoint);
  const isWhole = points.length >= 1 && points.length <= MOST_POINTS;
  return isWhole && points.every((point) => point !== null) ? { name: value.name, points } : null;
}

function asPoint(value: unknown): NamedPlace | null {
  const place = isRecord(value) && isCourseName(value.name) ? asPlace(value) : null;
  return place && { name: (value as NamedPlace).name, ...place };
}

/** Undefined for a record that isn't right; null where the leg has no beginning. */
function asPrevious(value: unknown): Course['previous'] | undefined {
  if (value === null) return null;
  if (!isRecord(value)) return undefined;
  const place = asPlace(value);
  if (place && value.kind === 'fix') return { kind: 'fix', ...place };
  if (place && value.kind === 'mark' && isCourseName(value.name)) {
    return { kind: 'mark', name: value.name, ...place };
  }
  return undefined;
}

export function asPlace(value: unknown): { latitude: number; longitude: number } | null {
  const { latitude, longitude } = isRecord(value) ? value : {};
  return isFiniteNumber(latitude) &&
    isFiniteNumber(longitude) &&
    Math.abs(latitude) <= 90 &&
    Math.abs(longitude) <= 180
    ? { latitude, longitude }
    : null;
}

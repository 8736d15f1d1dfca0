import { isValidPosition } from '../../instruments/position-fix/live-bearing.ts';
import { asRecord, isFiniteNumber, listOf } from '../../lib/unknown-values.ts';
import type { NamedPlace, NavigationLeg } from './leg.ts';

/** A route as it travels between the chart and paired devices. */
export interface CourseRoute {
  name: string;
  points: NamedPlace[];
}

/** A route that a paired device sent, and how far it has come. */
export interface PushedRoute {
  pushedId: string;
  route: CourseRoute;
  reverse: boolean;
  /** The place of the next point, counted in the order of travel. */
  index: number;
}

export const LONGEST_NAME = 64;
export const MOST_POINTS = 100;

/** Null for anything that isn't such a route from its first to its last point. */
export function parsePushedFollow(value: unknown): PushedRoute | null {
  const { pushedId, route: given, pointIndex, reverse } = asRecord(value) ?? {};
  const route = parseHostRoute(given);
  const isNamed = typeof pushedId === 'string' && /^r\d{1,9}$/.test(pushedId);
  if (!isNamed || !route || typeof reverse !== 'boolean' || !isIndex(pointIndex)) return null;
  return pointIndex < route.points.length ? { pushedId, route, reverse, index: pointIndex } : null;
}

export const isIndex = (value: unknown): value is number =>
  Number.isInteger(value) && Number(value) >= 0;

export const isCourseName = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= LONGEST_NAME;

function parseHostRoute(value: unknown): CourseRoute | null {
  const { name, points } = asRecord(value) ?? {};
  const given = listOf(points);
  const read = given.flatMap((point) => readPoint(point) ?? []);
  const isWhole = read.length === given.length && read.length >= 1 && read.length <= MOST_POINTS;
  return isWhole && isCourseName(name) ? { name, points: read } : null;
}

function readPoint(value: unknown): NamedPlace | null {
  const { name, latitude, longitude } = asRecord(value) ?? {};
  if (!isCourseName(name) || !isFiniteNumber(latitude) || !isFiniteNumber(longitude)) return null;
  return isValidPosition({ latitude, longitude }) ? { name, latitude, longitude } : null;
}

export const pushedPointsInOrder = ({ route, reverse }: PushedRoute): readonly NamedPlace[] =>
  reverse ? route.points.toReversed() : route.points;

/** Whether the boat goes to the point that the pushed route has come to. */
export function isPushedLeg(
  leg: NavigationLeg | null,
  pushed: PushedRoute | null,
): pushed is PushedRoute {
  const point = pushed && pushedPointsInOrder(pushed)[pushed.index];
  return (
    point != null &&
    leg?.markId === null &&
    leg.name === point.name &&
    leg.latitude === point.latitude &&
    leg.longitude === point.longitude
  );
}

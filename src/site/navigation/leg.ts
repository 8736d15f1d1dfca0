import type { FixSample } from '../../instruments/position-fix/fix-sample.ts';
import { isValidPosition } from '../../instruments/position-fix/live-bearing.ts';
import type { Position } from '../../lib/geodesy.ts';

/** Where the line to the target begins. */
export interface LegOrigin extends Position {
  startedAt: number;
}

/** What the boat goes to. The target stays where it was when the leg began. */
export interface NavigationLeg extends Position {
  /** Null for a point that was never saved. */
  markId: string | null;
  name: string;
  startedAt: number;
  /** Null until the boat's own position is known. */
  origin: LegOrigin | null;
  /** "mark" for the mark before it on a route. */
  originKind: 'fix' | 'mark';
  originName: string | null;
}

/** A mark as its records have it. */
export interface SavedMark {
  id: string;
  name: string;
  lat: number;
  lon: number;
}

export interface NamedPlace extends Position {
  name: string;
}

type Fix = Pick<FixSample, 'latitude' | 'longitude'>;

export interface LegStart {
  now: number;
  /** The boat's own position, when it is live. */
  fix: Fix | null;
  /** The mark before this one, to measure the line from. */
  from?: NamedPlace | null;
}

export const UNNAMED_POINT = 'POINT';

export const legToMark = ({ id, name, lat, lon }: SavedMark, start: LegStart) =>
  beginLeg({ markId: id, name, latitude: lat, longitude: lon }, start);

export const legToPoint = (
  { latitude, longitude }: Position,
  start: LegStart,
  name: string = UNNAMED_POINT,
) => beginLeg({ markId: null, name, latitude, longitude }, start);

/** Null for a target that is no place. */
function beginLeg(
  target: Pick<NavigationLeg, 'markId' | 'name' | 'latitude' | 'longitude'>,
  { now, fix, from }: LegStart,
): NavigationLeg | null {
  if (!isValidPosition(target)) return null;
  const before = from && isValidPosition(from) ? from : null;
  return {
    ...target,
    startedAt: now,
    origin: originAt(before ?? fix, now),
    ...(before
      ? { originKind: 'mark', originName: before.name }
      : { originKind: 'fix', originName: null }),
  };
}

const originAt = (place: Fix | null, startedAt: number): LegOrigin | null =>
  place && isValidPosition(place)
    ? { latitude: place.latitude, longitude: place.longitude, startedAt }
    : null;

/** Lays the line anew from where the boat is. */
export function redropLeg(leg: NavigationLeg, fix: Fix | null, now: number): NavigationLeg {
  const origin = originAt(fix, now);
  return origin ? { ...leg, origin, originKind: 'fix', originName: null } : leg;
}

/** A leg that began without a position gets its line with the first one. */
export const fillLegOrigin = (leg: NavigationLeg, fix: Fix | null, now: number): NavigationLeg =>
  leg.origin === null ? redropLeg(leg, fix, now) : leg;

/** Stays the same for as long as the leg does, whatever becomes of its line. */
export const legKey = ({ markId, startedAt }: NavigationLeg): string =>
  `${markId ?? 'point'}@${startedAt}`;

/** What the user ends when the navigation is stopped. */
export type StopKind = 'mark' | 'point' | 'route';

export function stopKindOf(leg: NavigationLeg | null, followsRoute: boolean): StopKind {
  if (followsRoute) return 'route';
  return leg && leg.markId === null ? 'point' : 'mark';
}

/** What has become of the mark since the leg began; null when nothing has. */
export type MarkDrift = 'gone' | 'moved' | 'renamed';

export function markDrift(leg: NavigationLeg, marks: readonly SavedMark[]): MarkDrift | null {
  if (leg.markId === null) return null;
  const mark = marks.find(({ id }) => id === leg.markId);
  if (!mark) return 'gone';
  if (mark.lat !== leg.latitude || mark.lon !== leg.longitude) return 'moved';
  return mark.name === leg.name ? null : 'renamed';
}
